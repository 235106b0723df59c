/*
 * Offers the models of the workspace store as cards with an example, a price and a short
 * description. A click writes the choice to the store and the cards redraw from there, so no card
 * holds its own selection. The only local state is whether a card's example failed to load.
 */
import { useState } from 'react';
import type { Model } from '../../../../lib/api/index.ts';
import { priceText } from '../../rules/models.ts';
import { change, focusPrompt, selectModel, useWorkspace } from '../../state/workspace.ts';

/**
 * Keyed by model id. A model without an entry still gets a card, only with an empty description.
 */
const MODEL_BLURBS: Readonly<Record<string, string>> = {
  nanobanana: 'Google 기본 이미지 — 빠르고, 참고 이미지 합성·대화형 수정에 강해요',
  nanobanana_pro: 'Google 최상위 — 고해상도·글자 표현·정밀 편집',
  'flux-schnell': '가장 빠르고 저렴 — 아이디어 스케치를 여러 장 뽑을 때',
  'flux-dev': 'FLUX 고품질 — 생성 단계 조절·참고 이미지 지원',
  'flux-kontext-pro': '이미지 편집 특화 — 사진을 넣고 말로 고쳐요',
  'seedream-4': 'ByteDance — 공간 이해와 사실적인 장면에 강해요',
  'recraft-v3': '디자인·일러스트 특화 — 포스터·브랜드 그래픽 스타일',
  'sd-3.5-large': 'Stable Diffusion 3.5 — 다양한 스타일 표현',
  kling: 'Kling — 자연스러운 움직임, 시작·끝 프레임 지원',
  'kling-pro': 'Kling 상위 — 더 높은 화질·디테일',
  veo: 'Google Veo — 시네마틱한 화질',
  grok: 'xAI Grok — 이미지에 움직임을 빠르게',
  seedance: 'ByteDance Seedance — 참고 이미지·프레임 지원이 폭넓어요',
  ltx: 'LTX — 빠르고 저렴한 실험용',
  'minimax-video': 'MiniMax — 인물·캐릭터 움직임 표현',
};

/**
 * When the example cannot be loaded, a glyph takes its place with the same classes, so the card
 * keeps its shape.
 */
function ModelCardMedia({ id, video }: { id: string; video: boolean }) {
  const [missing, setMissing] = useState(false);
  const className = 'aspect-video w-full bg-raised object-cover [@media(max-height:720px)]:aspect-3/1';
  // Encoding keeps an id with a slash in one path segment: "a/b" becomes "a%2Fb.jpg".
  const src = `/model-examples/${encodeURIComponent(id)}.${video ? 'mp4' : 'jpg'}`;
  const onError = () => setMissing(true);
  if (missing)
    return <span className={`${className} grid place-items-center text-3xl`}>{video ? '🎬' : '🖼️'}</span>;
  if (!video) return <img {...{ className, src, onError }} alt="" loading="lazy" draggable={false} />;
  // The clip plays on hover, which browsers do not count as a user gesture, so it must be muted or
  // playing could be refused.
  return (
    <video
      {...{ className, src, onError }}
      muted
      loop
      playsInline
      preload="metadata"
      // Leaving before it has begun refuses the play.
      onPointerEnter={({ currentTarget }) => void currentTarget.play().catch(() => {})}
      onPointerLeave={({ currentTarget }) => {
        // Pausing alone would hold the last frame; going back to 0 makes the next hover start from
        // the beginning.
        currentTarget.pause();
        currentTarget.currentTime = 0;
      }}
    />
  );
}

function ModelCard({ model, video }: { model: Model; video: boolean }) {
  // Comparing inside the selector means that a new choice redraws only the card that gains it and
  // the one that loses it.
  const selected = useWorkspace((state) => state.model?.id === model.id);
  // `selected` keeps its value from this render, so all three steps follow the state before the
  // click even after selectModel has changed the store. A second click on the chosen card clears
  // the model and closes the options, without moving the focus.
  const toggle = () => {
    selectModel(selected ? undefined : model);
    change({ optionsOpen: !selected });
    if (!selected) focusPrompt();
  };
  return (
    <button
      className="card flex w-50 flex-col overflow-hidden text-left transition hover:border-brand/50 hover:shadow-md aria-pressed:border-brand aria-pressed:ring-2 aria-pressed:ring-brand/40"
      type="button"
      aria-pressed={selected}
      onClick={toggle}
    >
      <ModelCardMedia id={model.id} video={video} />
      <span className="flex flex-wrap items-baseline justify-between gap-x-2 px-3 py-2">
        <span className="text-sm font-semibold">{model.name}</span>
        <span className="text-xs text-soft">{priceText(model)}</span>
        <span className="w-full text-xs text-soft">{MODEL_BLURBS[model.id]}</span>
      </span>
    </button>
  );
}

export function Gallery({ video }: { video: boolean }) {
  const models = useWorkspace((state) => state.models);
  if (models.length === 0) return null;
  return (
    <section className="-mt-2 flex flex-col gap-3">
      <h2 className="text-center text-soft">어떤 모델로 만들까요? — 카드를 누르면 그 모델로 시작해요</h2>
      <div className="flex max-h-96 flex-wrap justify-center gap-3 overflow-y-auto p-1">
        {models
          .filter(({ id }) => id !== 'upscale')
          .map((model) => (
            <ModelCard key={model.id} model={model} video={video} />
          ))}
      </div>
    </section>
  );
}
