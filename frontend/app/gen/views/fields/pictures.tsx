import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { messageOf } from '../../../../lib/api/index.ts';
import { chooseFiles, isPicture } from '../../../../lib/base/files.ts';
import { urlFromDrop } from '../../rules/attachments.ts';
import { textList } from '../../rules/models.ts';
import { attachMediaDocument, attachMediaText, documentFailure } from '../../state/attach.ts';
import { readImageAsDataUrl, readPickedFile, UNREADABLE } from '../../state/reading.ts';
import { AttachPicker } from '../attach-picker.tsx';
import { AttachedPicture } from '../attached.tsx';
import type { FieldProps } from './field.ts';

const FILE_TYPES = 'image/*,.txt,.md,.pdf,text/plain,application/pdf';

interface IntakeProps {
  /** The text of the button that adds a picture; none when there is no room for one. */
  invitation: string;
  multiple?: boolean;
  onPicture: (url: string) => void;
  onFiles: (files: [File, ...File[]]) => Promise<void>;
  children: ReactNode;
}

/** Takes pictures from the library, from the computer or by a drop. Texts that come this way join the prompt. */
function Intake({ invitation, multiple = false, onPicture, onFiles, children }: IntakeProps) {
  const [picking, setPicking] = useState(false);
  const [error, setError] = useState('');

  const take = async ([first, ...others]: File[]) => {
    if (!first) return;
    setError('');
    await onFiles([first, ...others]).catch((failure) => setError(messageOf(failure, UNREADABLE)));
  };
  const onDrop = (event: DragEvent) => {
    event.preventDefault();
    const files = [...event.dataTransfer.files];
    const link = urlFromDrop(event.dataTransfer);
    if (files.length > 0) void take(files);
    else if (link) onPicture(link);
  };

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button inside does the same by keyboard */}
      {/* biome-ignore lint/a11y/noNoninteractiveElementInteractions: as above */}
      <div className="flex flex-wrap gap-2" onDrop={onDrop}>
        {children}
        {invitation && (
          <button
            className="btn size-16 rounded-xl border border-dashed border-soft/50 p-0 text-sm text-soft"
            type="button"
            title="라이브러리에서 선택하거나 드래그·업로드"
            onClick={() => setPicking(true)}
          >
            {invitation}
          </button>
        )}
      </div>
      {error && (
        <p className="text-sm text-danger" role="alert">
          {error}
        </p>
      )}
      {picking && (
        <AttachPicker
          onPicture={onPicture}
          texts={{
            onNote: attachMediaText,
            onDocument: (url, name) =>
              void attachMediaDocument(url, name).catch((failure) => setError(documentFailure(failure))),
          }}
          onUpload={() => void chooseFiles(FILE_TYPES, { multiple }).then(take)}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  );
}

export function ImagePicker({ value, set }: FieldProps) {
  return (
    <Intake
      invitation={value ? '' : '＋ 이미지'}
      onPicture={set}
      onFiles={([file]) => readPickedFile(file, set, attachMediaText)}
    >
      {Boolean(value) && <AttachedPicture url={String(value)} onRemove={() => set('')} />}
    </Intake>
  );
}

export function ImagesPicker({ control: { max = 9 }, value, set, tags }: FieldProps) {
  const urls = textList(value);
  // Files take a while to read, in which the list may change.
  const current = useRef(urls);
  current.current = urls;
  const append = (...added: string[]) => set([...current.current, ...added].slice(0, max));

  const onFiles = async (files: File[]) => {
    const pictures = files.filter(isPicture).slice(0, Math.max(0, max - urls.length));
    append(...(await Promise.all(pictures.map(readImageAsDataUrl))));
    const other = files.find((file) => !isPicture(file));
    if (other) await readPickedFile(other, append, attachMediaText);
  };
  return (
    <Intake invitation={urls.length < max ? '＋' : ''} multiple onPicture={append} onFiles={onFiles}>
      {urls.map((url, index) => (
        <AttachedPicture
          // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be there twice
          key={index}
          url={url}
          tag={tags?.[index]}
          onRemove={() => set(urls.toSpliced(index, 1))}
        />
      ))}
    </Intake>
  );
}
