/** Library items as rows to choose from. */
import { type ReactNode, useEffect, useState } from 'react';
import { type Generation, messageOf, studioApi } from '../../../../lib/api/index.ts';
import { kindLabel } from '../../../../lib/runs/labels.ts';
import { ErrorLine } from '../../../../lib/ui/error-line.tsx';
import { Modal } from '../../../../lib/ui/modal.tsx';
import { MediaPreview } from '../../../../lib/ui/preview.tsx';
import { Spinner } from '../../../../lib/ui/spinner.tsx';
import { isPictureUrl, isUrl } from '../../rules/nodes.ts';

interface RecentItemsProps {
  modality: string;
  limit: number;
  choose: (items: Generation[]) => Generation[];
  empty: string;
  children: (item: Generation) => ReactNode;
}

export function RecentItems({ modality, limit, choose, empty, children }: RecentItemsProps) {
  const [items, setItems] = useState<Generation[]>();
  const [error, setError] = useState('');
  useEffect(() => {
    studioApi
      .listGenerations({ modality, limit })
      .then(setItems, (failure) => setError(messageOf(failure, '불러오지 못했습니다')));
  }, [modality, limit]);

  if (error) return <ErrorLine text={error} />;
  if (!items) return <Spinner />;
  const shown = choose(items);
  if (shown.length === 0) return <p className="py-4 text-center text-soft">{empty}</p>;
  return (
    <ul>
      {shown.map((item) => (
        <li key={item.id}>{children(item)}</li>
      ))}
    </ul>
  );
}

export const ROW_STYLE = 'btn w-full justify-start gap-2.5 p-1.5 text-left font-normal';

const MARKS: Readonly<Record<string, string>> = { video: '🎬', audio: '🎵', note: '📝' };

export function RowContent({
  item,
  modality,
  letters,
}: {
  item: Generation;
  modality: string;
  letters: number;
}) {
  const [output = ''] = item.outputs;
  const isPicture = modality === 'image' ? isUrl(output) : isPictureUrl(output);
  return (
    <>
      <span className="grid size-11 shrink-0 place-items-center overflow-hidden rounded-md bg-raised text-xl">
        {isPicture ? (
          <MediaPreview className="size-11 object-cover" kind="image" url={output} />
        ) : (
          (MARKS[modality] ?? '💬')
        )}
      </span>
      <span className="min-w-0">
        <span className="line-clamp-2 wrap-anywhere">
          {item.prompt.slice(0, letters) || '(프롬프트 없음)'}
        </span>
        <span className="block truncate text-xs text-soft">
          {item.model_id} · {item.created_at.slice(0, 16).replace('T', ' ')}
        </span>
      </span>
    </>
  );
}

interface LibraryGalleryProps {
  modality: string;
  onPick: (item: Generation) => void;
  onClose: () => void;
}

export function LibraryGallery({ modality, onPick, onClose }: LibraryGalleryProps) {
  const [search, setSearch] = useState('');
  const wanted = search.trim().toLowerCase();
  const title = `라이브러리에서 가져오기 · ${modality === 'note' ? '텍스트' : kindLabel(modality)}`;
  return (
    <Modal label={title} title={title} onClose={onClose} className="h-[85%] w-full max-w-xl gap-3 p-5">
      <input
        className="field"
        placeholder="프롬프트로 검색"
        aria-label="프롬프트로 검색"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <RecentItems
          key={modality}
          modality={modality}
          limit={60}
          choose={(items) => items.filter(({ prompt }) => prompt.toLowerCase().includes(wanted))}
          empty="가져올 세션이 없습니다."
        >
          {(item) => (
            <button
              className={ROW_STYLE}
              type="button"
              onClick={() => {
                onClose();
                onPick(item);
              }}
            >
              <RowContent item={item} modality={modality} letters={90} />
            </button>
          )}
        </RecentItems>
      </div>
    </Modal>
  );
}
