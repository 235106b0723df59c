import { memo, useState } from 'react';
import { type MessageAttachment, messageOf, type RoomMessage, studioApi } from '../../lib/api/index.ts';
import { whileSending } from '../../lib/host/sending.ts';
import { MediaPreview } from '../../lib/ui/preview.tsx';
import { Avatar } from './avatar.tsx';
import { formatMessageTime } from './rules.ts';

function SaveButton({ messageId }: { messageId: number }) {
  const [{ label, disabled }, show] = useState({ label: '보관함에 저장', disabled: false });
  function save() {
    show({ label: '저장 중…', disabled: true });
    whileSending(() => studioApi.saveMessageAttachment(messageId)).then(
      () => show({ label: '저장됨 ✓', disabled: true }),
      (error) => show({ label: messageOf(error, '저장 실패'), disabled: false }),
    );
  }
  return (
    <button className="btn-line text-sm" type="button" disabled={disabled} onClick={save}>
      {label}
    </button>
  );
}

function AttachmentView({ attachment, saveAs }: { attachment: MessageAttachment; saveAs?: number }) {
  const { modality, outputs, prompt, model_id } = attachment;
  const kind = modality === 'video' || modality === 'audio' ? modality : 'image';
  return (
    <div className="mt-2 mb-1 flex w-72 max-w-full flex-col gap-2">
      {outputs
        .filter((url) => typeof url === 'string')
        .map((url) => (
          <MediaPreview
            key={url}
            kind={kind}
            url={url}
            alt={prompt}
            preload="metadata"
            className={kind === 'audio' ? 'w-full' : 'max-h-72 w-full rounded-xl bg-black/10 object-contain'}
          />
        ))}
      {prompt && (
        <p className="line-clamp-4 text-sm" title={prompt}>
          {prompt}
        </p>
      )}
      <div className="flex items-center justify-between gap-2">
        <span className="text-xs opacity-75">{model_id}</span>
        {saveAs !== undefined && <SaveButton messageId={saveAs} />}
      </div>
    </div>
  );
}

interface MessageProps {
  message: RoomMessage;
  own: boolean;
  /** The message before it is of someone else. */
  first: boolean;
}

export const Message = memo(({ message, own, first }: MessageProps) => {
  const { msg_id, sender_id, sender_nickname, body, created_at, attachment } = message;
  const introduced = first && !own;
  return (
    <li
      className={`flex gap-2 [contain-intrinsic-block-size:auto_2.5rem] [content-visibility:auto] ${first ? 'pt-3' : 'pt-1'}`}
    >
      {introduced && <Avatar of={sender_id} />}
      <div className={`min-w-0 flex-1 ${own || first ? '' : 'pl-12'}`}>
        {introduced && <p className="mb-1 text-sm text-soft">{sender_nickname || sender_id}</p>}
        <div className={`flex items-end gap-1.5 ${own ? 'flex-row-reverse' : ''}`}>
          <div
            className={`max-w-3/4 rounded-2xl px-3 py-1.5 wrap-anywhere whitespace-pre-wrap ${own ? 'bg-brand text-on-brand' : 'border border-line bg-panel'}`}
          >
            {body}
            {attachment?.type === 'generation' && (
              <AttachmentView attachment={attachment} saveAs={own ? undefined : msg_id} />
            )}
          </div>
          <time className="text-xs text-soft" dateTime={created_at}>
            {formatMessageTime(created_at)}
          </time>
        </div>
      </div>
    </li>
  );
});
