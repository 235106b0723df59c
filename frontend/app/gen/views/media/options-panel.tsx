/*
 * Shows the detailed options of the selected model, with the cost and the generate button below
 * them. The store supplies model, controls and values; optionControls splits the controls into
 * pictures and others, and each field writes its value back through setParams. The audio tab can
 * also attach a text or document here, by way of a picker that is open only while `picking` is
 * set.
 */
import { type ReactNode, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import type { ModelControl } from '../../../../lib/api/index.ts';
import { chooseFiles } from '../../../../lib/base/files.ts';
import { optionControls } from '../../rules/models.ts';
import {
  attachMediaDocument,
  attachMediaText,
  attachMediaTextFile,
  documentFailure,
} from '../../state/attach.ts';
import { submitGeneration } from '../../state/generate.ts';
import { referenceTags, setParams, showError, useWorkspace } from '../../state/workspace.ts';
import { AttachPicker } from '../attach-picker.tsx';
import { Price, useCall } from '../composer/composer.tsx';
import { ErrorLine } from '../error-line.tsx';
import { OptionField } from '../fields/option-field.tsx';

/**
 * Lists both endings and MIME types, since a file chooser may recognise a file by only one of
 * them.
 */
const DOCUMENT_TYPES = '.txt,.md,.pdf,text/plain,text/markdown,application/pdf';

/**
 * The picker leads three ways: a saved note, a stored document by its url, or a file from the
 * computer. If no file was chosen, the `file &&` test keeps anything from being attached.
 */
function DocumentButton() {
  const [picking, setPicking] = useState(false);
  return (
    <>
      <button
        className="btn-line col-span-full text-sm"
        type="button"
        title="라이브러리(저장한 글·문서)나 PC 에서 골라 붙입니다"
        onClick={() => setPicking(true)}
      >
        ＋ 글·문서 (txt·PDF)
      </button>
      {picking && (
        <AttachPicker
          title="글·문서 첨부"
          empty="첨부할 글·문서가 없어요 (저장한 글·txt·PDF)"
          texts={{
            onNote: attachMediaText,
            // A rejected attachment is worded by documentFailure and shown, where it would
            // otherwise be an unhandled rejection.
            onDocument: (url, name) =>
              void attachMediaDocument(url, name).catch((error) => showError(documentFailure(error))),
          }}
          onUpload={() =>
            void chooseFiles(DOCUMENT_TYPES).then(([file]) => file && attachMediaTextFile(file))
          }
          onClose={() => setPicking(false)}
        />
      )}
    </>
  );
}

/**
 * The first column is narrow and fixed at two fields a row. The other takes the remaining width
 * and fits as many fields of at least 7.5rem as it can: 30rem with 1rem gaps holds three
 * (24.5rem), since a fourth would need 33rem.
 */
function Column({ title, first, children }: { title: string; first?: boolean; children: ReactNode }) {
  return (
    <section className={`flex min-w-0 flex-col gap-2 ${first ? 'w-52' : 'grow basis-96'}`}>
      <h3 className="text-xs font-semibold text-soft">{title}</h3>
      <div
        className={`grid gap-x-4 gap-y-2 ${first ? 'grid-cols-2' : 'grid-cols-[repeat(auto-fit,minmax(7.5rem,1fr))]'}`}
      >
        {children}
      </div>
    </section>
  );
}

function ActionRow() {
  const { busy, possible, doing, elapsed, typicalWait, price } = useCall();
  // Without an estimate the cost reads "?". The mark for an approximate value needs `exact` to be
  // false itself, so a missing estimate does not get it.
  const estimate = useWorkspace((state) => state.estimate);
  return (
    <div className="flex flex-col gap-1.5 border-t border-line px-4 py-2">
      <div className="flex items-center justify-between gap-3">
        <p className="text-sm text-soft">
          예상 비용 · {estimate?.credits ?? '?'} 크레딧{estimate?.exact === false && '(약)'}
        </p>
        <button
          className="btn-main py-1 tabular-nums"
          type="button"
          title={price ? `이 생성에 ${price} 차감됩니다` : undefined}
          disabled={!possible}
          onClick={() => void submitGeneration()}
        >
          {busy ? `${doing}… ${elapsed}` : '생성'} {!busy && <Price className="text-sm font-normal" />}
        </button>
      </div>
      {busy && (
        <p className="text-xs text-soft">
          {typicalWait}입니다 · 창을 닫거나 새로고침해도 계속 만들어져 라이브러리에 저장됩니다
        </p>
      )}
      <ErrorLine />
    </div>
  );
}

/** The options of the selected model, when it has any and they are open; else only the error line. */
export function OptionsPanel() {
  // The selector builds a new object on each call. The shallow comparison keeps that from counting
  // as a change while the five values stay the same.
  const settings = useWorkspace(
    useShallow(({ tab, controls, model, params, optionsOpen }) => ({
      tab,
      controls,
      model,
      params,
      optionsOpen,
    })),
  );
  const { tab, model, params, optionsOpen } = settings;
  const { pictures, others } = optionControls(settings);
  // Audio opens even without controls, because it still has the document button to offer. The
  // early return must draw the error line itself, since ActionRow, which otherwise holds it, is
  // not drawn then.
  if (!optionsOpen || (pictures.length + others.length === 0 && tab !== 'audio')) return <ErrorLine />;

  // Each field passes on only its own key. Only `ref_images` gets tags, which are worked out from
  // all the current params.
  const field = (control: ModelControl) => (
    <OptionField
      key={control.key}
      control={control}
      value={params[control.key]}
      set={(value) => setParams({ [control.key]: value })}
      durations={model?.duration_snap}
      tags={control.key === 'ref_images' ? referenceTags(params) : undefined}
    />
  );
  // Only the inner box scrolls, so the cost and the generate button stay in view below a long
  // list. Picture controls take the first column when there are some; the document button fills it
  // only on the audio tab without them.
  return (
    <section className="card flex min-h-0 flex-col" aria-label="상세 옵션">
      <div className="min-h-0 overflow-y-auto px-4 py-3">
        <h2 className="mb-2 text-sm font-semibold">{model?.name ?? '-'} 상세 생성 옵션</h2>
        <div className="flex flex-wrap gap-x-5 gap-y-3">
          {pictures.length > 0 ? (
            <Column title="참고 자료 및 프레임" first>
              {pictures.map(field)}
            </Column>
          ) : (
            tab === 'audio' && (
              <Column title="참고 자료" first>
                <DocumentButton />
              </Column>
            )
          )}
          <Column title="구성 및 매개변수">
            {others.length > 0 ? others.map(field) : <p className="text-sm text-soft">추가 옵션 없음</p>}
          </Column>
        </div>
      </div>
      <ActionRow />
    </section>
  );
}
