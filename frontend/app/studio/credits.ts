import { useEffect, useState } from 'react';
import { isFinal, studioApi, type User } from '../../lib/api/index.ts';

const CREDIT_EVENT = 'st:credit';
const RETRY_MS = 10_000;
let isRaised = false;

/**
 * To be called whenever credits may have changed; lists of results reload then too. When a job ends, several say so at
 * once: a single reload follows.
 */
export function raiseCreditEvent(): void {
  if (isRaised) return;
  isRaised = true;
  setTimeout(() => {
    isRaised = false;
    dispatchEvent(new Event(CREDIT_EVENT));
  }, 50);
}

export function useCreditEvent(onChange: () => void): void {
  useEffect(() => {
    addEventListener(CREDIT_EVENT, onChange);
    return () => removeEventListener(CREDIT_EVENT, onChange);
  }, [onChange]);
}

/** The user's credits as a text: unlimited, not yet known, or a number. */
export function useCredits({ role }: User): { unlimited: boolean; text: string } {
  const unlimited = role === 'admin' || role === 'teacher';
  const [balance, setBalance] = useState<number>();
  useEffect(() => {
    if (unlimited) return;
    let newest = 0;
    const load = async () => {
      const run = ++newest;
      const reply = await studioApi.getCreditBalance().catch((error) => {
        if (!isFinal(error)) setTimeout(() => run === newest && load(), RETRY_MS);
      });
      if (reply && run === newest) setBalance(Math.max(0, Number(reply.balance) || 0));
    };
    void load();
    addEventListener(CREDIT_EVENT, load);
    return () => {
      newest = -1;
      removeEventListener(CREDIT_EVENT, load);
    };
  }, [unlimited]);
  if (unlimited) return { unlimited, text: '크레딧 무제한' };
  return { unlimited, text: balance === undefined ? '…' : `${balance.toLocaleString()} 크레딧` };
}
