/*
 * Draws the outputs of a call as tiles, either finished with their media and actions or still
 * waiting with a spinner. Both kinds share one box that is sized from the call's params, so a
 * result does not shift the row when it replaces its waiting tile. The buttons hand the item to
 * the state functions; viewing sets `viewed`, which MediaViewer reads.
 */
import type { ReactNode } from 'react';
import { isHttpUrl } from '../../../../lib/base/text.ts';
import { MediaPreview } from '../../../../lib/ui/preview.tsx';
import { Spinner } from '../../../../lib/ui/spinner.tsx';
import type { Params } from '../../rules/models.ts';
import { type ResultItem, ratioStyle } from '../../rules/results.ts';
import { sendResultToCanvas, useBinding } from '../../state/binding.ts';
import { continueEditing, deleteOutput, openAsVideo } from '../../state/results.ts';
import { change } from '../../state/workspace.ts';
import { Sign } from '../sign.tsx';

/** A tile has its shape before its picture arrives, and is never higher than the space above the dock. */
function TileBox({ kind, params, children }: { kind: string; params: Params; children: ReactNode }) {
  const className = 'group relative overflow-hidden rounded-xl border border-line bg-raised';
  // Other kinds, such as sound, have no picture ratio and get a fixed size.
  if (kind !== 'image' && kind !== 'video')
    return <div className={`${className} h-26 w-96 max-w-full`}>{children}</div>;
  // Without a ratio in the params, a video counts as 16:9 and a picture as square.
  const aspectRatio = ratioStyle(params) ?? (kind === 'video' ? 16 / 9 : 1);
  // The height is the container's less 5rem, kept between 8rem and 22rem, and the width is that
  // height times the ratio. A container 20rem high gives 15rem, so a 16:9 tile is about 26.7rem
  // wide. `cqh` measures Stage's scroll area, which is a size container only while docked.
  return (
    <div
      className={`${className} min-w-24`}
      style={{ aspectRatio, width: `calc(clamp(8rem, 100cqh - 5rem, 22rem) * ${aspectRatio})` }}
    >
      {children}
    </div>
  );
}

export const PendingTile = ({ kind, params }: { kind: string; params: Params }) => (
  <TileBox kind={kind} params={params}>
    <Spinner />
  </TileBox>
);

/**
 * The row around these buttons ignores the pointer, so each button has to turn pointer events on
 * again for itself.
 */
function TileButton({
  title,
  onClick,
  children,
}: {
  title: string;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <button
      className="badge pointer-events-auto px-2 py-1 hover:bg-black/85"
      type="button"
      title={title}
      onClick={onClick}
    >
      {children}
    </button>
  );
}

/**
 * Only a picture is wrapped in a button that opens the viewer. A video gets a separate button in
 * ResultTile, so clicks on the player stay with the player.
 */
function Content({ item: { type, url, prompt }, onView }: { item: ResultItem; onView: () => void }) {
  if (type === 'image')
    return (
      <button
        className="block size-full -outline-offset-2"
        type="button"
        title="클릭하면 크게 보기·다운로드"
        onClick={onView}
      >
        <MediaPreview kind={type} url={url} alt={prompt} className="size-full object-contain" />
      </button>
    );
  const className =
    type === 'video' ? 'size-full bg-black' : 'absolute bottom-2 left-2 h-12 w-[calc(100%-1rem)]';
  return <MediaPreview kind={type} url={url} className={className} preload="metadata" />;
}

/**
 * Appears only while a canvas is bound. `sent` holds a single url, so sending another result takes
 * the mark off this one; a marked result can still be sent again.
 */
function SendButton({ url }: { url: string }) {
  const forCanvas = useBinding((state) => state.binding?.canvas);
  const sent = useBinding((state) => state.sent === url);
  if (!forCanvas) return null;
  return (
    <TileButton
      title={sent ? '이 결과가 Canvas 노드에 있습니다 (다시 보내기)' : '이 결과를 Canvas 노드로 보내기'}
      onClick={() => void sendResultToCanvas(url)}
    >
      {sent ? '✓ 보냄' : '🧩 이 결과 보내기'}
    </TileButton>
  );
}

export function ResultTile({ item }: { item: ResultItem }) {
  const { type, url, gid } = item;
  const picture = type === 'image';
  const view = () => change({ viewed: item });
  // The model badge sits at the bottom of a picture but at the top of other kinds, clear of the
  // sound player at the foot. Badge and button row let clicks through to the picture below. The
  // video button needs an http url, so a picture held as a data url does not get it, and deleting
  // needs the `gid` that deleteOutput takes.
  return (
    <TileBox kind={type} params={item.params}>
      <Content item={item} onView={view} />
      <span
        className={`badge pointer-events-none absolute left-2 max-w-[85%] ${picture ? 'bottom-2' : 'top-2'}`}
      >
        {item.model_id}
      </span>
      <div className="on-hover pointer-events-none absolute top-2 right-2 flex max-w-[calc(100%-1rem)] flex-wrap justify-end gap-1">
        {type === 'video' && (
          <TileButton title="크게 보기·다운로드" onClick={view}>
            <Sign of="⛶" /> 크게
          </TileButton>
        )}
        <SendButton url={url} />
        {picture && isHttpUrl(url) && (
          <TileButton title="이 이미지를 시작 프레임으로 비디오 만들기" onClick={() => openAsVideo(item)}>
            🎬 비디오로
          </TileButton>
        )}
        <TileButton
          title={picture ? '이 이미지를 이어서 수정' : '설정 복원해 고쳐서 다시 생성'}
          onClick={() => continueEditing(item)}
        >
          ✏️ 수정
        </TileButton>
        {gid !== undefined && (
          <TileButton title="이 결과물만 삭제" onClick={() => void deleteOutput(gid, url)}>
            ✕
          </TileButton>
        )}
      </div>
    </TileBox>
  );
}
