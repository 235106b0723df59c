import { MediaPreview } from '../../lib/ui/preview.tsx';
import { clearResults, download, type ToolResultEntry, useTools } from './state.ts';

const reveal = (card: HTMLElement | null) =>
  void card?.scrollIntoView({ block: 'nearest', inline: 'nearest' });

function ResultCard({ result }: { result: ToolResultEntry }) {
  const { name, note, url, kind } = result;
  return (
    <li ref={reveal} className="card flex scroll-mt-12 scroll-mb-3 items-center gap-3 p-2">
      <div className="flex h-24 w-52 shrink-0 items-center justify-center overflow-hidden rounded-xl bg-raised text-3xl">
        {kind === 'file' ? (
          '📄'
        ) : (
          <MediaPreview
            kind={kind}
            url={url}
            alt={name}
            preload="metadata"
            className={kind === 'audio' ? 'w-full' : 'size-full object-contain'}
          />
        )}
      </div>
      <div className="flex min-w-0 flex-col items-start gap-1">
        <p className="max-w-full truncate font-semibold" title={name}>
          {name}
        </p>
        <p className="text-xs text-soft">{note && `${note} · `}라이브러리에도 저장됨</p>
        <button className="btn-line" type="button" onClick={() => download(result)}>
          내려받기
        </button>
      </div>
    </li>
  );
}

export function Results() {
  const results = useTools((state) => state.results);
  if (results.length === 0) return null;
  return (
    <section className="mt-2">
      <div className="mb-1 flex items-center justify-between">
        <h2 className="font-semibold">결과 {results.length}개</h2>
        <button className="btn-small" type="button" onClick={clearResults}>
          지우기
        </button>
      </div>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(26rem,100%),1fr))] gap-2">
        {results.map((result) => (
          <ResultCard key={result.url} result={result} />
        ))}
      </ul>
    </section>
  );
}
