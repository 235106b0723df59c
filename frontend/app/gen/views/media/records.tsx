// biome-ignore-all lint/suspicious/noArrayIndexKey: reference pictures and pending tiles are known by position
import { memo } from 'react';
import { isHttpUrl } from '../../../../lib/base/text.ts';
import { isOmitted, textList } from '../../rules/models.ts';
import { newPart } from '../../rules/prompt.ts';
import { type ResultRecord, resultItems } from '../../rules/results.ts';
import { deleteCurrentSession, restoreSettings } from '../../state/results.ts';
import { useWorkspace } from '../../state/workspace.ts';
import { PendingTile, ResultTile } from './result-tile.tsx';

/**
 * Shared by finished and pending records, so a prompt looks alike in both. Its line breaks are
 * kept, and it is cut after three lines.
 */
const CAPTION = 'line-clamp-3 whitespace-pre-line wrap-anywhere';

/** A call's tiles share one row, so that all of them are seen at once. */
const TILE_ROW = 'flex items-start gap-3 overflow-x-auto';

/**
 * Draws the reference pictures of a record, numbered from 1 in the order they are shown.
 */
function References({ urls }: { urls: string[] }) {
  // Urls of other kinds are dropped before numbering. An omitted picture is kept and drawn as a
  // glyph, so it still takes its number: with the first of two omitted, the second is still 2번.
  return urls
    .filter((url) => isOmitted(url) || url.startsWith('data:image/') || isHttpUrl(url))
    .map((url, index) => (
      <span
        key={index}
        className="flex shrink-0 items-center gap-1 text-xs text-soft"
        title={`참고 이미지 ${index + 1}번`}
      >
        {isOmitted(url) ? (
          <span className="grid size-7 place-items-center rounded-md bg-raised">🖼</span>
        ) : (
          <img className="size-7 rounded-md object-cover" src={url} alt="" loading="lazy" />
        )}
        {index + 1}번
      </span>
    ));
}

/**
 * `memo` skips records whose props are unchanged when a new result arrives. For that reason
 * `previous` is passed as plain prompt text, which compares by value. The caption shows only what
 * newPart finds new against that text, while a click restores the settings from the whole record.
 */
const Record = memo(function Record({ record, previous }: { record: ResultRecord; previous: string }) {
  return (
    <article className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center gap-x-3">
        <button
          className="btn -ml-2 items-baseline px-2 py-1 text-left font-normal"
          type="button"
          title="클릭하면 이 프롬프트·설정을 복원해 수정할 수 있어요"
          onClick={() => restoreSettings(record)}
        >
          <span className={CAPTION}>{newPart(record.prompt ?? '', previous)}</span>
          <span className="text-soft">✎</span>
        </button>
        <References urls={textList(record.params?.ref_images)} />
      </div>
      <div className={TILE_ROW}>
        {resultItems(record).map((item) => (
          <ResultTile key={item.url} item={item} />
        ))}
      </div>
    </article>
  );
});

/**
 * Stands in for the running call with as many waiting tiles as it asked for. A missing, zero or
 * unreadable count gives 1 tile, 4 gives 4, and 40 is held at 16. The tiles take their shape from
 * the current tab and the call's params.
 */
function PendingRecord() {
  const tab = useWorkspace((state) => state.tab);
  const pending = useWorkspace((state) => state.pending);
  if (!pending) return null;
  return (
    <article className="flex flex-col gap-2" aria-busy="true">
      <p className={`${CAPTION} my-1 text-soft`}>{pending.caption || '생성 중…'}</p>
      <div className={TILE_ROW}>
        {Array.from({ length: Math.min(Number(pending.params.count) || 1, 16) }, (_, index) => (
          <PendingTile key={index} kind={tab} params={pending.params} />
        ))}
      </div>
    </article>
  );
}

/**
 * The order of `results` matters: each prompt is compared with the one just before it, and the
 * pending call follows the last record. A record without an id is keyed by its first output, so
 * that key has to differ between records.
 */
export function SessionRecords({ results }: { results: readonly ResultRecord[] }) {
  // Without a session there is nothing to delete, so the button is left out.
  const hasSession = useWorkspace((state) => state.session !== '');
  return (
    <>
      <div className="-mb-2 flex items-center justify-between border-b border-line pb-1">
        <h2 className="text-sm font-semibold text-soft">이번 세션 기록</h2>
        {hasSession && (
          <button
            className="btn-small"
            type="button"
            title="이 세션의 기록을 모두 삭제"
            onClick={() => void deleteCurrentSession()}
          >
            🗑 세션 삭제
          </button>
        )}
      </div>
      {results.map((record, index) => (
        <Record
          key={record.id ?? record.outputs[0]}
          record={record}
          previous={results[index - 1]?.prompt ?? ''}
        />
      ))}
      <PendingRecord />
    </>
  );
}
