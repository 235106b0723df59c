import { useCallback, useEffect, useRef, useState } from 'react';
import { doubtOf, messageOf } from '../../lib/api/index.ts';

export interface Panel<Data> {
  /** The latest that was loaded; it stays while more is loaded, and when that fails. */
  readonly data: Data | undefined;
  /** Why the last load failed. */
  readonly failure: string;
  /** Why the last change failed, or was not sent. */
  readonly message: string;
  /** A change is under way, or was sent and the data are not known anew since: the same could be done twice. */
  readonly busy: boolean;
  reload(): Promise<void>;
  say(message: string): void;
  /** Sends a change and loads anew; tells whether it was made. `otherwise` is for a failure without a text. */
  change(work: () => Promise<unknown>, otherwise: string): Promise<boolean>;
  /** The same for a change whose reply is the new data. */
  replace(work: () => Promise<Data>, otherwise: string): Promise<boolean>;
}

interface Known<Data> {
  readonly data?: Data;
  readonly failure: string;
  /** A change was sent since they were loaded. */
  readonly isOld?: boolean;
}

/** How every panel loads, fails and loads again. A new `load` loads anew, and the answer to an older one is dropped. */
export function usePanel<Data>(load: () => Promise<Data>, loadFailed = '로드 실패'): Panel<Data> {
  const [{ data, failure, isOld = false }, setLoaded] = useState<Known<Data>>({ failure: '' });
  const [message, say] = useState('');
  const [changes, setChanges] = useState(0);
  const latest = useRef({ load, asked: 0 });

  const reload = useCallback(async () => {
    const mine = ++latest.current.asked;
    const answer = await latest.current.load().then(
      (loaded) => ({ data: loaded, failure: '', isOld: false }),
      (error) => ({ failure: messageOf(error, loadFailed) }),
    );
    if (mine === latest.current.asked) setLoaded((before) => ({ ...before, ...answer }));
  }, [loadFailed]);

  useEffect(() => {
    latest.current.load = load;
    void reload();
  }, [load, reload]);

  async function change<Reply>(
    work: () => Promise<Reply>,
    otherwise: string,
    show: (reply: Reply) => unknown = reload,
  ): Promise<boolean> {
    setChanges((count) => count + 1);
    setLoaded((before) => ({ ...before, isOld: true }));
    try {
      await show(await work());
      say('');
      return true;
    } catch (error) {
      say(messageOf(error, otherwise) + doubtOf(error));
      await reload();
      return false;
    } finally {
      setChanges((count) => count - 1);
    }
  }

  return {
    data,
    failure,
    message,
    busy: changes > 0 || isOld,
    reload,
    say,
    change: (work, otherwise) => change(work, otherwise),
    replace: (work, otherwise) => change(work, otherwise, (reply) => setLoaded({ data: reply, failure: '' })),
  };
}

/** What becomes of a field whose text was sent: what was typed since stays. */
export const cleared =
  <Text>(sent: Text, blank: Text) =>
  (now: Text) =>
    now === sent ? blank : now;
