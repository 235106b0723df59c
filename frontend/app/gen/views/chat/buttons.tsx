import { useEffect, useState } from 'react';
import { studioApi } from '../../../../lib/api/index.ts';
import { whileSending } from '../../../../lib/host/sending.ts';
import { Sign } from '../sign.tsx';

/** A mark that goes out by itself. */
function useFlash(milliseconds: number): [boolean, () => void] {
  const [on, setOn] = useState(false);
  useEffect(() => {
    if (!on) return;
    const timer = setTimeout(() => setOn(false), milliseconds);
    return () => clearTimeout(timer);
  }, [on, milliseconds]);
  return [on, () => setOn(true)];
}

/** Whether it worked. The clipboard's interface is missing where the page isn't served securely. */
async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    const before = document.activeElement;
    const area = Object.assign(document.createElement('textarea'), {
      value: text,
      className: 'sr-only fixed top-0',
    });
    document.body.append(area);
    area.select();
    const copied = document.execCommand('copy');
    area.remove();
    if (before instanceof HTMLElement) before.focus();
    return copied;
  }
}

export function CopyButton({ text, label }: { text: string; label?: string }) {
  const [copied, flash] = useFlash(1200);
  return (
    <button
      className="btn-small"
      type="button"
      title="클립보드에 복사"
      onClick={async () => (await copyText(text)) && flash()}
    >
      {copied ? '✓' : <Sign of="⧉" />} {label && (copied ? '복사됨' : label)}
    </button>
  );
}

export function SaveNoteButton({ text }: { text: string }) {
  const [state, setState] = useState<'saving' | 'saved'>();
  const [failed, flash] = useFlash(1600);
  const save = async () => {
    setState('saving');
    try {
      await whileSending(() => studioApi.saveNote(text));
      setState('saved');
    } catch {
      setState(undefined);
      flash();
    }
  };
  return (
    <button
      className="btn-small"
      type="button"
      title="이 내용만 라이브러리에 저장"
      disabled={state !== undefined}
      onClick={() => void save()}
    >
      {state === 'saved' ? '✓ 저장됨' : failed ? '저장 실패' : '🗂 저장'}
    </button>
  );
}
