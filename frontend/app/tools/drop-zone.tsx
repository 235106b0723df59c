import { useEffect, useState } from 'react';
import { labelOf } from '../../lib/library/library.ts';
import { LibraryPicker } from '../../lib/library/library-picker.tsx';
import { MediaPreview } from '../../lib/ui/preview.tsx';
import { useDropTarget } from './drop-target.ts';
import { acceptedModalities, formatFileSize, kindOfName, pendingName } from './rules.ts';
import { chooseFromComputer, clearFiles, importAddress, useTools } from './state.ts';
import type { ConvertTool } from './tools.ts';

function FilePreview({ name, address }: { name: string; address: string }) {
  const kind = kindOfName(name);
  return (
    <span className="flex shrink-0 items-center" title={name}>
      {kind === 'file' ? (
        <span className="max-w-40 truncate rounded-lg bg-raised px-2.5 py-1.5 text-sm">
          📄 <i className="pr-0.5">{name}</i>
        </span>
      ) : (
        <MediaPreview
          kind={kind}
          url={address}
          alt={name}
          preload="metadata"
          muted={kind === 'video'}
          className={kind === 'audio' ? 'h-10' : 'h-20 max-w-60 rounded-lg object-contain'}
        />
      )}
    </span>
  );
}

function ChosenFiles({ files }: { files: readonly File[] }) {
  const [previews, setPreviews] = useState<{ name: string; address: string }[]>([]);
  useEffect(() => {
    const made = files.map((file) => ({ name: file.name, address: URL.createObjectURL(file) }));
    setPreviews(made);
    return () => {
      for (const { address } of made) URL.revokeObjectURL(address);
    };
  }, [files]);
  return (
    <div className="flex max-w-full gap-2 overflow-x-auto empty:hidden">
      {previews.map((preview) => (
        <FilePreview key={preview.address} {...preview} />
      ))}
    </div>
  );
}

function Picker({ tool, onClose }: { tool: ConvertTool; onClose: () => void }) {
  const modalities = acceptedModalities(tool.accept);
  return (
    <LibraryPicker
      modality={modalities}
      title="라이브러리에서 가져오기"
      empty={`이 도구가 받는 ${modalities.map(labelOf).join('·')}이(가) 없어요`}
      onClose={onClose}
      onPick={(address) => {
        onClose();
        void importAddress(address);
      }}
      onUpload={() => {
        onClose();
        void chooseFromComputer(tool);
      }}
    />
  );
}

function Intake({ tool }: { tool: ConvertTool }) {
  const files = useTools((state) => state.files);
  const [picking, setPicking] = useState(false);
  const names = files.map(({ name }) => name).join(', ');
  const size = formatFileSize(files.reduce((sum, file) => sum + file.size, 0));
  return (
    <>
      <p className="max-w-full truncate font-semibold">
        <span className="mr-2 text-brand" aria-hidden="true">
          ⬇
        </span>
        {files.length === 0
          ? '파일을 여기에 끌어다 놓으세요'
          : `📎 ${files.length === 1 ? names : `${files.length}개 파일`} · ${size}`}
      </p>
      <ChosenFiles files={files} />
      <div className="flex flex-wrap justify-center gap-2">
        <button className="btn-line" type="button" onClick={() => chooseFromComputer(tool)}>
          💻 내 PC에서 고르기
        </button>
        <button className="btn-line" type="button" onClick={() => setPicking(true)}>
          🗂️ 라이브러리에서 가져오기
        </button>
        {files.length > 0 && (
          <button className="btn" type="button" onClick={clearFiles}>
            비우기
          </button>
        )}
      </div>
      <p className="max-w-full truncate text-xs text-soft">
        {files.length > 1
          ? names.slice(0, 90)
          : `라이브러리 창에서 생성물을 끌어와도 됩니다${tool.multiple ? ' · 여러 개 가능' : ''}`}
      </p>
      {picking && <Picker tool={tool} onClose={() => setPicking(false)} />}
    </>
  );
}

export function DropZone() {
  const tool = useTools((state) => state.tool);
  const pending = useTools((state) => state.pending);
  return (
    <section
      className={`flex min-h-32 flex-col items-center justify-center gap-2 rounded-xl border-2 border-dashed p-3 text-center transition-colors ${tool ? 'border-brand/40 bg-panel data-over:border-brand data-over:bg-brand/10' : 'border-line text-soft'}`}
      aria-label="파일 놓는 곳"
      {...useDropTarget()}
    >
      {tool ? (
        <Intake tool={tool} />
      ) : (
        <p>
          {pending
            ? `📎 ${pendingName(pending)} — 위에서 도구를 고르면 담깁니다`
            : '위에서 도구를 먼저 고르세요'}
        </p>
      )}
      {!tool && pending && <FilePreview name={pendingName(pending)} address={pending} />}
    </section>
  );
}
