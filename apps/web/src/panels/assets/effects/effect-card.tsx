/*
 * Shows one card of the effects library as a small button that can be clicked or dragged. A click
 * puts the card on the selection through applyCard, and a drag carries the data from dragDataOf to
 * the timeline. The picture depends on the kind of card: a gradient, a rendered sample, a mask
 * icon or the first letters of its name.
 */
import { useEditor } from '../../../editor/use-editor.ts';
import { MOSAIC_EFFECT_TYPE } from '../../../model/effects/folders.ts';
import type { EffectsPanelItem } from '../../../model/effects/panel-tree.ts';
import { maskTypeFromEffectType } from '../../../model/masks/catalog.ts';
import { getMaskDefinition } from '../../../model/masks/registry.ts';
import { useTimelineDrag } from '../draggable-item.tsx';
import { applyCard, dragDataOf } from './cards.ts';
import { EffectPreviewCanvas } from './effect-preview-canvas.tsx';

const HINT = '클립을 고르고 누르면 걸려요 (클립 위로 끌어도 돼요)';
const HINTS: Readonly<Record<EffectsPanelItem['kind'], string>> = {
  preset: HINT,
  effect: HINT,
  mask: '클립을 고르고 누르면 걸려요. 모양은 오른쪽 마스크 탭에서',
  transition: '클립을 고르고 누르면 다음 클립 사이에 들어가요 (클립 끝에 끌어도 돼요)',
};

/**
 * The middle of the gradient is black for fade-to-black and transparent for any other type, so
 * those share one look.
 */
const TransitionThumbnail = ({ type }: { type: string }) => (
  <span
    className="h-[32px] w-full rounded-sm border"
    style={{
      background: `linear-gradient(to right, var(--muted-foreground), ${type === 'fade-to-black' ? 'black' : 'transparent'}, var(--primary))`,
    }}
  />
);

const BADGE = 'grid size-full place-items-center bg-muted font-medium text-muted-foreground text-sm';

function CardPicture({ kind, id, name }: EffectsPanelItem) {
  if (kind === 'transition') return <TransitionThumbnail type={id} />;
  // The mosaic is added to the library beside the registered effects and not taken from the
  // registry, so it isn't sent to the preview renderer. It goes on to the badge below.
  if (kind === 'effect' && id !== MOSAIC_EFFECT_TYPE) return <EffectPreviewCanvas effectType={id} />;
  const maskType = maskTypeFromEffectType({ effectType: id });
  // Drops a leading group word and keeps two characters, as the badge has little room: "등장 · 확대"
  // becomes "확대", and "모자이크" becomes "모자".
  if (!maskType) return <span className={BADGE}>{name.replace(/^(등장|퇴장|반복) · /, '').slice(0, 2)}</span>;
  const { icon: Icon, strokeWidth } = getMaskDefinition(maskType).icon;
  return (
    <span className={BADGE}>
      <Icon className="size-6" strokeWidth={strokeWidth} />
    </span>
  );
}

export function EffectCard({ card }: { card: EffectsPanelItem }) {
  const editor = useEditor();
  // Without a ghost the browser draws the dragged button itself, which is small enough to follow
  // the pointer whole.
  const { dragProps } = useTimelineDrag({ dragData: dragDataOf(card), hasGhost: false });
  // Splitting by a pattern with a capturing group keeps the bracketed text as the part at index 1:
  // "밀기 (위→아래)" gives "밀기 ", "(위→아래)" and an empty rest. A name without brackets stays one part at
  // index 0 and may wrap freely.
  return (
    <button
      type="button"
      title={`${card.name} — ${HINTS[card.kind]}`}
      className="flex min-w-0 cursor-pointer flex-col items-center gap-1 rounded-md py-1 outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
      onClick={() => applyCard(editor, card)}
      {...dragProps}
    >
      <span aria-hidden="true" className="flex size-[48px] items-center overflow-hidden rounded-md">
        <CardPicture {...card} />
      </span>
      <span className="max-w-full text-balance text-[12px] leading-4">
        {/* A line would also break beside the arrow of "(위→아래)". */}
        {card.name.split(/(\(.*\))/).map((part, index) =>
          index === 1 ? (
            <span key={part} className="whitespace-nowrap">
              {part}
            </span>
          ) : (
            part
          ),
        )}
      </span>
    </button>
  );
}
