/*
 * Shows the item in `viewed` large, with download and close buttons. The store alone decides
 * whether it is open: tiles set `viewed`, and the modal and the close button both clear it.
 */
import { Modal } from '../../../../lib/ui/modal.tsx';
import { downloadResult } from '../../state/results.ts';
import { change, useWorkspace } from '../../state/workspace.ts';

const close = () => change({ viewed: undefined });

export function MediaViewer() {
  const item = useWorkspace((state) => state.viewed);
  if (!item) return null;
  // `min-h-0` lets a tall picture shrink below its natural height, so the button row keeps its
  // place; `object-contain` then shows it uncropped.
  const className = 'min-h-0 w-full flex-1 bg-black object-contain';
  return (
    <Modal label="생성물 크게 보기" onClose={close} className="size-full max-w-6xl overflow-hidden">
      {item.type === 'video' ? (
        // biome-ignore lint/a11y/useMediaCaption: a generated film comes without captions
        <video className={className} src={item.url} controls autoPlay />
      ) : (
        <img className={className} src={item.url} alt={item.prompt} />
      )}
      <div className="flex items-center gap-2 px-4 py-2.5">
        <span className="flex-1 truncate text-sm text-soft">{item.model_id}</span>
        <button className="btn-main" type="button" onClick={() => void downloadResult(item)}>
          ⬇ 다운로드
        </button>
        <button className="btn-line" type="button" onClick={close}>
          ✕ 닫기 (Esc)
        </button>
      </div>
    </Modal>
  );
}
