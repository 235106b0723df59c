import { LibraryPicker, type LibraryPickerProps } from '../../../lib/library/library-picker.tsx';
import { isReadableDocumentUrl } from '../rules/attachments.ts';
import type { TextRoute } from '../state/reading.ts';

interface AttachPickerProps extends Pick<LibraryPickerProps, 'title' | 'empty' | 'onClose'> {
  /** With it, pictures are offered. */
  onPicture?: ((url: string) => void) | undefined;
  /** With them, notes and documents are offered. */
  texts?: { onNote: TextRoute; onDocument: (url: string, name: string) => void } | undefined;
  onUpload: () => void;
}

/** The library as a source of attachments. It closes with every choice. */
export function AttachPicker({ onPicture, texts, onUpload, ...picker }: AttachPickerProps) {
  const closing = (choose: () => void) => {
    picker.onClose();
    choose();
  };
  return (
    <LibraryPicker
      {...picker}
      modality={[...(onPicture ? ['image'] : []), ...(texts ? ['note', 'document'] : [])]}
      accept={({ kind, url = '' }) => kind !== 'document' || isReadableDocumentUrl(url)}
      onPick={(url, { kind, name }) =>
        closing(() => (kind === 'document' ? texts?.onDocument(url, name) : onPicture?.(url)))
      }
      onPickText={({ text = '', name }) => closing(() => texts?.onNote(text, name.slice(0, 40)))}
      onUpload={() => closing(onUpload)}
    />
  );
}
