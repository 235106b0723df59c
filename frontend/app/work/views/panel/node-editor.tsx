import { useState } from 'react';
import type { WorkflowNode } from '../../../../lib/api/index.ts';
import { referenceTo, valueAt } from '../../../../lib/runs/references.ts';
import { inputSlots } from '../../rules/models.ts';
import { COLLECTOR_LIMIT, idsOf, isImport, nodeEmoji, nodeLabel } from '../../rules/nodes.ts';
import { deleteNode, updateNode } from '../../state/editing.ts';
import { importResult } from '../../state/importing.ts';
import { set, useCanvas } from '../../state/store.ts';
import { GeneratingFields } from './generating-fields.tsx';
import { ImportFields } from './import-fields.tsx';
import { LibraryGallery } from './library-rows.tsx';
import { NodeChatPanel } from './node-chat-panel.tsx';
import { Heading, Hint } from './parts.tsx';

type NodeProps = { node: WorkflowNode };

export function NodeEditor({ node, busy }: NodeProps & { busy: boolean }) {
  const result = useCanvas((state) => valueAt(state.outputs, node.id));
  const hasChat = node.type === 'text' && !node.source && result !== '';
  return (
    <>
      <fieldset className="flex min-w-0 flex-col gap-3" disabled={busy}>
        <EditorHead node={node} />
        <SlotsSwitch node={node} />
        {node.source === 'youtube' && <CollectorFields node={node} />}
        {isImport(node) && <ImportFields node={node} />}
        {!node.source && <GeneratingFields node={node} hasChat={hasChat} />}
      </fieldset>
      {hasChat && <NodeChatPanel node={node} busy={busy} />}
      {result && !hasChat && (
        <div className="flex flex-col gap-1">
          <Heading>이 노드의 결과</Heading>
          <p className="rounded-lg bg-raised p-2 text-xs whitespace-pre-wrap wrap-anywhere">
            {result.slice(0, 400)}
          </p>
        </div>
      )}
      {!node.source && <GeneratingHelp node={node} busy={busy} />}
      {isImport(node) && (
        <Hint>
          가져오기 노드는 만들지 않습니다 — 크레딧이 들지 않고 실행도 없습니다. 여기 담은 내용이 그대로 다음
          노드로 넘어갑니다. 다른 노드에서 쓰려면 <code>{referenceTo(node.id)}</code> 를 넣으세요.
        </Hint>
      )}
    </>
  );
}

function EditorHead({ node }: NodeProps) {
  const { from } = node;
  return (
    <div className="flex items-center gap-2">
      <h2 className="shrink-0 font-semibold">
        {nodeEmoji(node)} {nodeLabel(node)} 노드
      </h2>
      {from && (
        <span
          className="truncate rounded-full bg-raised px-2 py-0.5 text-xs text-soft"
          title={`워크플로우 ${from.wf} 의 ${from.node} 노드에서 가져왔습니다`}
        >
          ⤵ {from.name || from.wf} 의 {from.node}
        </span>
      )}
      <button
        className="btn-small ml-auto shrink-0 text-danger"
        type="button"
        title="이 노드를 지웁니다 — Delete 키로도 됩니다 (다른 노드의 참조도 함께 정리)"
        onClick={() => deleteNode(node.id)}
      >
        삭제 <kbd className="rounded border border-line px-1 text-xs text-soft">Del</kbd>
      </button>
    </div>
  );
}

function SlotsSwitch({ node }: NodeProps) {
  const hasSlots = useCanvas((state) => inputSlots(node, state.models).length > 1);
  const advancedOff = useCanvas((state) => state.advancedOff);
  if (!hasSlots) return null;
  const others = advancedOff.filter((id) => id !== node.id);
  return (
    <label className="flex items-baseline gap-2">
      <input
        className="translate-y-0.5"
        type="checkbox"
        checked={!advancedOff.includes(node.id)}
        onChange={(event) => set({ advancedOff: event.target.checked ? others : [...others, node.id] })}
      />
      <span>
        고급 입력 표시 <span className="text-xs text-soft">— 받을 수 있는 입력을 포트로 펼쳐 직접 연결</span>
      </span>
    </label>
  );
}

function CollectorFields({ node: { id, value = '' } }: NodeProps) {
  return (
    <>
      <label className="flex flex-col gap-1">
        <span className="text-xs font-semibold text-soft">유튜브 영상 URL 또는 검색어</span>
        <input
          className="field"
          placeholder="https://www.youtube.com/watch?v=… 또는 검색어"
          value={value}
          onChange={(event) => updateNode(id, { value: event.target.value.slice(0, COLLECTOR_LIMIT) })}
        />
      </label>
      <Hint>
        이 영상의 댓글·조회수·좋아요를 모아 다음 노드로 넘깁니다 (크레딧 없음). 다른 노드에서{' '}
        <code>{referenceTo(id)}</code> 로 참조하세요.
      </Hint>
    </>
  );
}

function GeneratingHelp({ node, busy }: NodeProps & { busy: boolean }) {
  const [picking, setPicking] = useState(false);
  const references = useCanvas(({ nodes }) => {
    const ids = idsOf(nodes);
    return ids.slice(0, ids.indexOf(node.id)).map(referenceTo).join(' ');
  });
  const params = Object.entries(node.params ?? {});
  return (
    <>
      <button
        className="btn-line"
        type="button"
        title="라이브러리의 기존 세션을 이 노드의 결과로 가져옵니다 (크레딧 차감 없음)"
        disabled={busy}
        onClick={() => setPicking(true)}
      >
        ⤵ 라이브러리에서 가져오기
      </button>
      {picking && (
        <LibraryGallery
          modality={node.type}
          onPick={(item) => importResult(node.id, item)}
          onClose={() => setPicking(false)}
        />
      )}
      <Hint>
        <b>▷ 실행</b>은 여기서 바로 돌려 결과를 노드에 채웁니다(크레딧이 차감됩니다). 노드를 <b>더블클릭</b>
        하면 창으로 열립니다 — 창에서 옵션을 조정해 실행하고 <b>결과를 Canvas 로</b> 를 누르면 여기 노드에
        표시됩니다.
        <br />
        다른 노드의 결과를 쓰려면 <code>{referenceTo('노드id')}</code> 를 넣으세요.
        {references ? ' 지금 쓸 수 있는 참조: ' : ' 첫 노드라 참조할 앞선 노드가 없습니다.'}
        <code>{references}</code>
      </Hint>
      {params.length > 0 && (
        <div className="flex flex-col gap-1">
          <Heading>파라미터</Heading>
          {params.map(([key, value]) => (
            <p key={key} className="flex justify-between gap-3 text-xs">
              <span className="shrink-0 text-soft">{key}</span>
              <span className="wrap-anywhere">{String(value)}</span>
            </p>
          ))}
        </div>
      )}
    </>
  );
}
