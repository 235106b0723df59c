import type { TextAttachment } from '../rules/attachments.ts';

export function AttachedText({ text, onRemove }: { text: TextAttachment; onRemove: () => void }) {
  return (
    <div className="flex max-w-full shrink-0 items-center gap-1 self-start rounded-xl border border-line bg-panel py-1 pr-1 pl-3 text-sm">
      <span className="truncate">📄 {text.name}</span>
      {text.truncated && <span className="shrink-0 text-soft"> (5000자로 잘림)</span>}
      <button className="btn-small" type="button" title="첨부 제거" onClick={onRemove}>
        ✕
      </button>
    </div>
  );
}

interface AttachedPictureProps {
  url: string;
  tag?: string | undefined;
  onRemove: () => void;
}

export function AttachedPicture({ url, tag, onRemove }: AttachedPictureProps) {
  return (
    <div className="relative size-16 shrink-0 overflow-hidden rounded-xl border border-line bg-raised">
      <img className="size-full object-cover" src={url} alt="첨부한 이미지" draggable={false} />
      {tag && <span className="badge absolute inset-x-0 bottom-0 rounded-none px-0 text-center">@{tag}</span>}
      <button
        className="absolute top-0.5 right-0.5 size-5 rounded-full bg-black/60 text-xs text-white -outline-offset-1 hover:bg-black"
        type="button"
        aria-label="첨부 제거"
        onClick={onRemove}
      >
        ✕
      </button>
    </div>
  );
}
