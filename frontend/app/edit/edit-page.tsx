import { useEffect, useRef, useState } from 'react';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import { LEAVE_EVENT } from '../../lib/host/editor.ts';
import { tellHost } from '../../lib/host/messages.ts';
import type { PickerItem } from '../../lib/library/library.ts';
import { LibraryPicker } from '../../lib/library/library-picker.tsx';

const KINDS = ['image', 'video', 'audio'];

/** The editor, with the medium that the page's own address brings along. */
function firstAddress(): string {
  const query = new URLSearchParams(location.search);
  const url = query.get('src');
  return url ? `/editor/import?${new URLSearchParams({ url, name: query.get('prompt') ?? '' })}` : '/editor';
}

/** Frames the editor and hands it what the user chooses from the library. */
function Editor() {
  const [address] = useState(firstAddress);
  const frame = useRef<HTMLIFrameElement>(null);
  const [picking, setPicking] = useState(false);
  const tell = (message: object) => frame.current?.contentWindow?.postMessage(message, location.origin);

  useEffect(() => {
    const rest = ({ detail }: CustomEventInit) => {
      frame.current?.contentDocument?.defaultView?.dispatchEvent(new CustomEvent(LEAVE_EVENT, { detail }));
      // An older application's doesn't know this event: it would play on.
      tell({ type: 'tavo:cmd', name: 'pause' });
    };
    addEventListener(LEAVE_EVENT, rest);
    return () => removeEventListener(LEAVE_EVENT, rest);
  });

  useEffect(() => {
    // What was asked for is on its way: a reload must not bring it in again.
    tellHost({ type: 'qd:place' });
    const onMessage = (event: MessageEvent) => {
      const editor = frame.current?.contentWindow;
      if (!editor || event.source !== editor || event.origin !== location.origin) return;
      if (event.data?.type === 'tavo:pick') setPicking(true);
    };
    addEventListener('message', onMessage);
    return () => removeEventListener('message', onMessage);
  }, []);

  const send = (chosen: string, { name }: PickerItem) => {
    const url = new URL(chosen, location.origin).href;
    tell({ type: 'tavo:import', url, name });
    setPicking(false);
  };

  return (
    <>
      <iframe
        ref={frame}
        className="unzoomed block h-full w-full border-0"
        src={address}
        title="Edit"
        allow="fullscreen; clipboard-read; clipboard-write"
      />
      {picking && (
        <LibraryPicker
          modality={KINDS}
          empty="아직 생성물이 없어요"
          onPick={send}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  );
}

export function EditPage() {
  useEffect(() => {
    document.title = 'TAVO LABS Edit';
  }, []);
  return <SignedIn>{() => <Editor />}</SignedIn>;
}
