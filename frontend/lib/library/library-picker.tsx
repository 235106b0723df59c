import { useEffect, useState } from 'react';
import { reasonOf } from '../api/index.ts';
import { Modal } from '../ui/modal.tsx';
import { type Library, labelOf, loadLibrary, type PickerItem, pickerItems } from './library.ts';

export interface LibraryPickerProps {
  onPick: (url: string, item: PickerItem) => void;
  onClose: () => void;
  /** Offers the user's own files beside the library. */
  onUpload?: () => void;
  modality?: string | readonly string[];
  title?: string;
  empty?: string;
  /** Makes notes choosable. */
  onPickText?: (item: PickerItem) => void;
  accept?: (item: PickerItem) => boolean;
}

const MARKS: Readonly<Record<string, string>> = { video: '🎬', audio: '🎵', note: '📝' };

function Picture({ item: { kind, url, name } }: { item: PickerItem }) {
  if (kind === 'image') return <img className="size-full object-cover" src={url} alt={name} loading="lazy" />;
  return (
    <span className="flex min-w-0 flex-col items-center gap-1 px-2 pb-5">
      <span className="text-3xl">{MARKS[kind] ?? '📄'}</span>
      <span className="line-clamp-2 text-xs">{name.slice(0, 24)}</span>
    </span>
  );
}

/** Chooses something from the user's library; the caller closes it. */
export function LibraryPicker({
  onPick,
  onClose,
  onUpload,
  modality = 'image',
  title = '라이브러리에서 선택',
  empty = '생성한 이미지가 없어요',
  onPickText,
  accept,
}: LibraryPickerProps) {
  const [loaded, setLoaded] = useState<Library>();
  const [error, setError] = useState('');
  const [chip, setChip] = useState('');
  const wanted = [modality].flat().join(' ');
  const modalities = wanted.split(' ').filter(Boolean);

  useEffect(() => {
    let gone = false;
    setLoaded(undefined);
    setError('');
    loadLibrary(wanted.split(' ').filter(Boolean)).then(
      (result) => !gone && setLoaded(result),
      (failure) => !gone && setError(reasonOf(failure)),
    );
    return () => {
      gone = true;
    };
  }, [wanted]);

  const several = modalities.length > 1;
  const all = (loaded?.items ?? [])
    .flatMap((item) => pickerItems(item, onPickText !== undefined))
    .filter((item) => accept?.(item) ?? true);
  const chips = several ? modalities : [...new Set(all.map((item) => item.model))];
  const shown = all.filter((item) => !chip || chip === (several ? item.kind : item.model));
  const pick = (item: PickerItem) => (item.url === undefined ? onPickText?.(item) : onPick(item.url, item));

  return (
    <Modal
      label={title}
      title={`🗂️ ${title}`}
      onClose={onClose}
      className="h-[85%] w-full max-w-3xl gap-3 p-5"
    >
      {chips.length > 1 && (
        <div className="flex flex-wrap gap-1">
          {['', ...chips].map((value) => (
            <button
              key={value}
              className="chip"
              type="button"
              aria-pressed={chip === value}
              onClick={() => setChip(value)}
            >
              {value ? (several ? labelOf(value) : value) : '전체'}
            </button>
          ))}
        </div>
      )}
      {loaded !== undefined && loaded.failed > 0 && (
        <p className="text-danger" role="alert">
          일부 종류({loaded.failed}건)를 불러오지 못했어요 — 보이는 것만 표시 중
        </p>
      )}
      <div className="min-h-0 flex-1 overflow-y-auto">
        {error ? (
          <p role="alert">불러오지 못했어요 — {error}</p>
        ) : !loaded ? (
          <p className="text-soft">불러오는 중…</p>
        ) : shown.length > 0 ? (
          <div className="grid grid-cols-[repeat(auto-fill,minmax(8rem,1fr))] gap-2">
            {shown.map((item) => (
              <button
                key={item.key}
                className="relative flex aspect-square items-center justify-center overflow-hidden rounded-lg border border-line bg-raised hover:border-brand"
                type="button"
                aria-label={`${labelOf(item.kind)} ${item.name}`}
                title={item.name}
                onClick={() => pick(item)}
              >
                <Picture item={item} />
                <span className="absolute bottom-1 left-1 max-w-[90%] truncate rounded bg-black/60 px-1.5 py-0.5 text-xs text-white">
                  {item.model}
                </span>
              </button>
            ))}
          </div>
        ) : (
          <p className="text-soft">{several && chip ? `아직 ${labelOf(chip)} 항목이 없어요.` : empty}</p>
        )}
      </div>
      {onUpload && (
        <button className="btn self-start border border-line" type="button" onClick={onUpload}>
          💻 PC에서 업로드
        </button>
      )}
    </Modal>
  );
}
