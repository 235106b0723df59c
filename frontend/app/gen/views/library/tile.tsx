/*
 * Draws one library entry as a draggable card: a square preview with badges, a caption, and a row
 * of actions laid over the date. The tile's modality picks the preview, while its wfId, modality
 * and playability decide which actions are offered. Clicks and buttons call the state functions.
 * Menus and sharing are not carried out here: the handlers only put the tile into the library
 * store as `menu` or `sharing`.
 */
import type { DragEvent, MouseEvent, ReactNode } from 'react';
import { shortDate } from '../../../../lib/base/times.ts';
import { writeGenDrag } from '../../../../lib/library/drag.ts';
import { MediaPreview } from '../../../../lib/ui/preview.tsx';
import { editorLink, isPlayable, isToolFile, type LibraryTile, tileDragData } from '../../rules/tiles.ts';
import { deleteTile, openInCanvas, openTile, useLibrary } from '../../state/library.ts';
import { reuseGeneration } from '../../state/start.ts';
import { Sign } from '../sign.tsx';

function Glyph({ mark, children }: { mark: string; children: ReactNode }) {
  return (
    <div className="flex size-full flex-col items-center justify-center gap-3 p-3">
      <span className="text-4xl">{mark}</span>
      {children}
    </div>
  );
}

/**
 * Goes by the end of the name, ignoring case: "notes.TXT" gets 📃, while a name with neither
 * ending, or an empty one, gets 📕.
 */
const documentMark = (name: string) => (/\.zip$/i.test(name) ? '🗜️' : /\.txt$/i.test(name) ? '📃' : '📕');

/**
 * For a text tile `url` holds the text itself, so its first 600 characters are printed and nothing
 * is loaded. Whatever is not text, audio, image or video ends at the document glyph, with `prompt`
 * standing in as the file name.
 */
function Content({ tile: { modality, url, prompt } }: { tile: LibraryTile }) {
  if (modality === 'text')
    return (
      <p className="h-full overflow-hidden bg-panel px-3 pt-9 text-sm leading-relaxed whitespace-pre-line text-soft wrap-anywhere mask-b-from-70%">
        {url.slice(0, 600)}
      </p>
    );
  if (modality === 'audio')
    return (
      <Glyph mark="🎵">
        <MediaPreview kind={modality} url={url} className="h-9 w-full" />
      </Glyph>
    );
  if (modality === 'image' || modality === 'video')
    return <MediaPreview kind={modality} url={url} className="size-full object-cover" />;
  return (
    <Glyph mark={documentMark(prompt ?? '')}>
      <span className="line-clamp-2 text-center text-sm wrap-anywhere">{prompt || '파일'}</span>
    </Glyph>
  );
}

/**
 * A run without a wfId gives nothing to open in Canvas, so its title says so instead of pointing
 * to 🧩.
 */
function countTitle({ run, wfId, count }: LibraryTile): string {
  if (!run) return `이 묶음에 생성 ${count}건`;
  return wfId
    ? `워크플로우 실행 — 생성 ${count}건 · 🧩 를 누르면 Canvas 에서 열려요`
    : `워크플로우 실행 — 생성 ${count}건 (어떤 워크플로우인지 기록이 없어 Canvas 로는 못 엽니다)`;
}

/**
 * The wfId is tested first because Actions gives such tiles a separate 🧩 button, and the title has
 * to tell the two clicks apart.
 */
function tileTitle(tile: LibraryTile): string {
  if (tile.wfId) return '클릭하면 이 결과의 대화·세션을 엽니다 (🧩 를 누르면 워크플로우 전체)';
  return isToolFile(tile)
    ? '도구로 만든 파일 — 클릭하면 새 탭에서 열립니다'
    : '클릭하면 생성했던 탭으로 이동 (세션 기록 복원)';
}

const ACTION = 'btn-small h-6 min-w-0 basis-7 p-0';

interface ActionProps {
  mark: string;
  title: string;
  label?: string;
  onClick: (event: MouseEvent<HTMLElement>) => void;
}

/**
 * The visible mark is only a symbol, so a screen reader gets `label`, or the title where no label
 * is passed.
 */
const Action = ({ mark, title, label = title, onClick }: ActionProps) => (
  <button className={ACTION} type="button" title={title} aria-label={label} onClick={onClick}>
    {mark}
  </button>
);

/**
 * Browsers make links draggable by themselves. Turning that off leaves a drag begun here to the
 * article around it.
 */
const TabLink = ({ mark, title, href }: { mark: ReactNode; title: string; href: string }) => (
  <a
    className={ACTION}
    href={href}
    target="_blank"
    rel="noreferrer"
    title={title}
    aria-label={title}
    draggable={false}
  >
    {mark}
  </a>
);

function Actions({ tile, name }: { tile: LibraryTile; name: string }) {
  // Selecting a boolean redraws the row only when the first folder appears or the last one goes,
  // not on each folder change.
  const hasFolders = useLibrary(({ folders }) => folders.length > 0);
  // Opens the tile's menu straight at its folders, 6 px below the button: a bottom edge at 300
  // gives y = 306. These are viewport coordinates, like the pointer position used in
  // onContextMenu, and the opener is the article in both cases.
  const openFolders = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    const { left: x, bottom } = currentTarget.getBoundingClientRect();
    const opener = currentTarget.closest('article') ?? currentTarget;
    useLibrary.setState({ menu: { tile, x, y: bottom + 6, opener, submenu: 'folders' } });
  };
  return (
    <div className="on-hover absolute inset-0 flex bg-page">
      {tile.wfId ? (
        <>
          <Action
            mark="🧩"
            title="Canvas 에서 열기"
            label={`워크플로우 전체를 Canvas 에서 열기: ${name}`}
            onClick={() => openInCanvas(tile)}
          />
          <Action
            mark="↻"
            title="이 결과만 다시 생성 (프롬프트·설정 복원)"
            onClick={() => void reuseGeneration(tile)}
          />
        </>
      ) : (
        <Action
          mark="↗"
          title="이 작업 이어서 열기"
          label={`이어서 열기: ${name}`}
          onClick={() => openTile(tile)}
        />
      )}
      {tile.modality !== 'text' && (
        <TabLink mark={<Sign of="⧉" />} title="원본 파일 새 탭에서 보기" href={tile.url} />
      )}
      {isPlayable(tile) && (
        <>
          <Action mark="📤" title="메시지로 공유" onClick={() => useLibrary.setState({ sharing: tile })} />
          <TabLink mark="✂️" title="편집기에서 열기" href={editorLink(tile)} />
        </>
      )}
      {hasFolders && <Action mark="📁" title="폴더로 이동" onClick={openFolders} />}
      <span className="grow" />
      <Action mark="✕" title="삭제" onClick={() => void deleteTile(tile)} />
    </div>
  );
}

export function Tile({ tile }: { tile: LibraryTile }) {
  const { prompt, model_id, run, count } = tile;
  // `||` also passes over an empty prompt, which `??` would keep and so leave the card without an
  // accessible name.
  const name = (prompt || model_id || '생성물').slice(0, 60);
  // A text tile's `url` is content, not an address, so it is not offered as a link; a marker type
  // is set in its place. The tile's own drag data is written for both kinds.
  const onDragStart = ({ dataTransfer }: DragEvent) => {
    if (tile.modality === 'text') dataTransfer.setData('application/x-zumble-nodesk', '1');
    else for (const type of ['text/uri-list', 'text/plain']) dataTransfer.setData(type, tile.url);
    writeGenDrag(dataTransfer, tileDragData(tile));
  };
  // Clicks on the buttons, links and players inside the card bubble up to the article. Without
  // this test, pressing ✕ would delete the tile and open it as well. `closest` also catches a
  // click on an element nested in a button, such as a drawn sign.
  const onClick = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('video, audio, a, button, select, input')) openTile(tile);
  };
  // Replaces the browser's own menu. The whole `menu` object is set anew, so a `submenu` left by
  // the folder button does not carry over.
  const onContextMenu = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault();
    useLibrary.setState({ menu: { tile, x: event.clientX, y: event.clientY, opener: event.currentTarget } });
  };
  return (
    <article
      {...{ onDragStart, onClick, onContextMenu }}
      className="group flex min-w-0 cursor-pointer flex-col"
      aria-label={name}
      title={tileTitle(tile)}
      draggable
    >
      <div className="relative aspect-square overflow-hidden rounded-xl border border-line bg-raised transition-colors group-hover:border-brand/50">
        <Content tile={tile} />
        <div className="absolute inset-x-2 top-2 flex justify-between gap-1">
          <span className="badge">{model_id === 'prompt_note' ? '📝 프롬프트' : model_id}</span>
          {(run || count > 1) && (
            <span className="badge shrink-0" title={countTitle(tile)}>
              {run ? `🧩 ${count}` : count}
            </span>
          )}
        </div>
      </div>
      <p className="mt-1.5 truncate px-1 text-sm" title={prompt}>
        {prompt?.slice(0, 200) || '(프롬프트 없음)'}
      </p>
      <div className="relative h-6 px-1 text-xs text-soft">
        <time dateTime={tile.created_at}>{shortDate(tile.created_at)}</time>
        <Actions tile={tile} name={name} />
      </div>
    </article>
  );
}
