/** The value of an import node, before and after the node is on the canvas. */
import { useState } from 'react';
import type { NodeType, WorkflowNode } from '../../../../lib/api/index.ts';
import { LibraryPicker } from '../../../../lib/library/library-picker.tsx';
import { resultOf } from '../../../../lib/runs/told.ts';
import { MediaPreview } from '../../../../lib/ui/preview.tsx';
import { writeAssetDrag } from '../../rules/drags.ts';
import { IMPORT_EMOJIS, IMPORT_TEXT_LIMIT, importLabel, isBlank } from '../../rules/nodes.ts';
import {
  addImportNode,
  importFile,
  intoComposer,
  intoNode,
  type PutValue,
  putText,
} from '../../state/importing.ts';
import { useCanvas } from '../../state/store.ts';
import { LibraryGallery } from './library-rows.tsx';
import { AddHead, Heading, Hint, TextField } from './parts.tsx';

interface ValueProps {
  type: NodeType;
  value: string;
  put: PutValue;
}

function MediaValue({ type, value, put }: ValueProps) {
  if (!value)
    return (
      <p className="rounded-lg border border-dashed border-line px-3 py-6 text-center text-soft">
        아직 비어 있어요 — 아래에서 고르세요.
      </p>
    );
  return (
    <div className="flex flex-col gap-1">
      <MediaPreview className="max-h-56 w-full rounded-lg object-contain" kind={type} url={value} />
      <button className="btn-small self-end" type="button" onClick={() => put('')}>
        ✕ 비우기
      </button>
    </div>
  );
}

function ValueFields({ type, value, put, rows }: ValueProps & { rows: number }) {
  const [picking, setPicking] = useState(false);
  const close = () => setPicking(false);
  const label = importLabel(type);
  const isText = type === 'text';
  return (
    <>
      {isText ? (
        <TextField
          label="내용"
          rows={rows}
          maxLength={IMPORT_TEXT_LIMIT}
          placeholder="다음 노드로 넘길 글을 적어주세요"
          value={value}
          onChange={put}
        />
      ) : (
        <MediaValue type={type} value={value} put={put} />
      )}
      <div className="flex flex-wrap gap-1.5 *:flex-1 *:px-2 *:whitespace-nowrap">
        <button className="btn-line" type="button" onClick={() => setPicking(true)}>
          ⤵ 라이브러리에서
        </button>
        <button className="btn-line" type="button" onClick={() => importFile(type, put)}>
          {isText ? '💻 파일에서 (.txt)' : '💻 PC 에서 올리기'}
        </button>
      </div>
      {picking && isText && (
        <LibraryGallery modality="note" onPick={(item) => putText(resultOf(item), put)} onClose={close} />
      )}
      {picking && !isText && (
        <LibraryPicker
          modality={type}
          title={`라이브러리에서 ${label} 고르기`}
          empty={`저장된 ${label}이 없어요`}
          onClose={close}
          onPick={(url) => {
            close();
            put(url);
          }}
          onUpload={() => {
            close();
            importFile(type, put);
          }}
        />
      )}
    </>
  );
}

const countOf = (text: string) => `${text.length}/${IMPORT_TEXT_LIMIT}자`;

export function ImportComposer({ type, busy }: { type: NodeType; busy: boolean }) {
  const value = useCanvas((state) => state.addValue);
  const put = intoComposer(type);
  return (
    <fieldset className="flex min-w-0 flex-col gap-3" disabled={busy}>
      <AddHead title={`${IMPORT_EMOJIS[type]} ${importLabel(type)} 가져오기`} />
      <ValueFields type={type} value={value} put={put} rows={8} />
      {type === 'text' && <Hint>{countOf(value)}</Hint>}
      <button
        className="btn-main"
        type="button"
        title="누르면 캔버스 끝에 추가 · 캔버스로 끌면 그 자리에 추가"
        disabled={isBlank(value)}
        draggable={!busy && !isBlank(value)}
        onDragStart={(event) => writeAssetDrag(event.dataTransfer, { type, value })}
        onClick={() => addImportNode(type, value)}
      >
        🧩 캔버스에 추가
      </button>
      <Hint>버튼을 누르면 끝에, 버튼을 캔버스로 끌면 그 자리에 노드가 생깁니다 (크레딧 차감 없음).</Hint>
    </fieldset>
  );
}

export function ImportFields({ node: { id, type, value = '' } }: { node: WorkflowNode }) {
  const isText = type === 'text';
  return (
    <>
      {!isText && <Heading>{importLabel(type)} 파일</Heading>}
      <ValueFields type={type} value={value} put={intoNode(id)} rows={10} />
      <Hint>
        {isText
          ? `${countOf(value)} · 글은 그래프에 그대로 담깁니다(파일로 올리지 않습니다).`
          : '올린 파일은 저장소에 보관되고 그래프에는 주소만 담깁니다(최대 50MB).'}
      </Hint>
    </>
  );
}
