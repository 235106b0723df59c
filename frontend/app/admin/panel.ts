import { useCallback, useEffect, useRef, useState } from 'react';
import { messageOf } from '../../lib/api/index.ts';

export interface Panel<Data> {
  /** The latest that was loaded; it stays while more is loaded, and when that fails. */
  readonly data: Data | undefined;
  /** Why the last load failed. */
  readonly failure: string;
  /** Why the last change failed, or was not sent. */
  readonly message: string;
  readonly busy: boolean;
  say(message: string): void;
  /** Sends a change and loads anew; tells whether it was made. `otherwise` is for a failure without a text. */
  change(work: () => Promise<unknown>, otherwise: string): Promise<boolean>;
  /** The same for a change whose reply is the new data. */
  replace(work: () => Promise<Data>, otherwise: string): Promise<boolean>;
}

/** How every panel loads, fails and loads again. A new `load` loads anew, and the answer to an older one is dropped. */
export function usePanel<Data>(load: () => Promise<Data>, loadFailed = '로드 실패'): Panel<Data> {
  const [{ data, failure }, setLoaded] = useState<{ data?: Data; failure: string }>({ failure: '' });
  const [message, say] = useState('');
  const [changes, setChanges] = useState(0);
  const latest = useRef({ load, asked: 0 });

  const reload = useCallback(async () => {
    const mine = ++latest.current.asked;
    const answer = await latest.current.load().then(
      (loaded) => ({ data: loaded, failure: '' }),
      (error) => ({ failure: messageOf(error, loadFailed) }),
    );
    if (mine === latest.current.asked) setLoaded((before) => ({ ...before, ...answer }));
  }, [loadFailed]);

  useEffect(() => {
    latest.current.load = load;
    void reload();
  }, [load, reload]);

  async function attempt(work: () => Promise<unknown>, otherwise: string): Promise<boolean> {
    setChanges((count) => count + 1);
    try {
      await work();
      say('');
      return true;
    } catch (error) {
      say(messageOf(error, otherwise));
      return false;
    } finally {
      setChanges((count) => count - 1);
    }
  }

  return {
    data,
    failure,
    message,
    busy: changes > 0,
    say,
    change: (work, otherwise) => attempt(() => work().then(reload), otherwise),
    replace: (work, otherwise) =>
      attempt(async () => setLoaded({ data: await work(), failure: '' }), otherwise),
  };
}
