import { Expand, Gauge, Music2, Palette, Pipette, Type, WandSparkles } from 'lucide-react';
import type { ComponentType } from 'react';
import { isVisualElement } from '../../model/elements/kinds.ts';
import { findMediaAsset } from '../../model/elements/queries.ts';
import type { ElementType, TrackElement } from '../../model/elements/types.ts';
import { CHROMA_PARAM_KEYS } from '../../model/params/visual-params.ts';
import type { MediaAsset } from '../../model/project/types.ts';
import { FmShapesIcon } from '../../ui/icons.tsx';
import { ColorTab } from './color/color-tab.tsx';
import { EffectsTab } from './effects/effects-tab.tsx';
import { StandaloneEffectTab } from './effects/standalone-effect-tab.tsx';
import { ElementParamsTab } from './element-params-tab.tsx';
import { GraphicTab } from './graphic-tab.tsx';
import { MasksTab } from './masks/masks-tab.tsx';
import type { PropertiesTabId } from './properties-store.ts';
import { SpeedTab } from './speed-tab.tsx';
import { UniformScaleRow } from './uniform-scale-row.tsx';

interface TabProps {
  element: TrackElement;
  trackId: string;
}

interface TabKind {
  readonly label: string;
  readonly icon: ComponentType<{ className?: string }>;
  readonly Content: ComponentType<TabProps>;
}

export interface PropertiesTab extends TabKind {
  readonly id: PropertiesTabId;
}

export interface PropertiesConfig {
  readonly defaultTab: PropertiesTabId;
  readonly tabs: readonly PropertiesTab[];
}

const TEXT_KEYS = [
  ...['content', 'fontFamily', 'fontSize', 'color', 'textAlign', 'fontWeight', 'fontStyle'],
  ...['textDecoration', 'letterSpacing', 'lineHeight'],
  ...['background.enabled', 'background.color', 'background.cornerRadius', 'background.paddingX'],
  ...['background.paddingY', 'background.offsetX', 'background.offsetY'],
  ...['stroke.enabled', 'stroke.color', 'stroke.width'],
  ...['shadow.enabled', 'shadow.color', 'shadow.opacity', 'shadow.angle', 'shadow.distance', 'shadow.blur'],
];
const TRANSFORM_KEYS = [
  ...['transform.positionX', 'transform.positionY', 'transform.scaleX', 'transform.scaleY'],
  ...['transform.rotate', 'transform.flipX', 'transform.flipY'],
  ...['crop.top', 'crop.bottom', 'crop.left', 'crop.right'],
];
const BLENDING_KEYS = ['opacity', 'blendMode'];
const AUDIO_KEYS = ['volume', 'muted'];

const TABS: Readonly<Record<PropertiesTabId, TabKind>> = {
  text: {
    label: '텍스트',
    icon: Type,
    Content: (props) => (
      <ElementParamsTab {...props} paramKeys={TEXT_KEYS} sectionKey="text" title="텍스트" />
    ),
  },
  transform: {
    label: '기본',
    icon: Expand,
    Content: (props) => (
      <>
        <ElementParamsTab
          {...props}
          paramKeys={TRANSFORM_KEYS}
          sectionKey="transform"
          title="기본"
          before={<UniformScaleRow element={props.element} />}
        />
        <ElementParamsTab
          {...props}
          paramKeys={BLENDING_KEYS}
          sectionKey="blending"
          title="불투명도 · 혼합"
        />
      </>
    ),
  },
  audio: {
    label: '오디오',
    icon: Music2,
    Content: (props) => (
      <ElementParamsTab {...props} paramKeys={AUDIO_KEYS} sectionKey="audio" title="오디오" />
    ),
  },
  speed: { label: '속도', icon: Gauge, Content: SpeedTab },
  effects: {
    label: '효과',
    icon: WandSparkles,
    Content: ({ element, trackId }) =>
      element.type === 'effect' ? (
        <StandaloneEffectTab {...{ element, trackId }} />
      ) : (
        isVisualElement(element) && <EffectsTab {...{ element, trackId }} />
      ),
  },
  color: { label: '색보정', icon: Palette, Content: ColorTab },
  chroma: {
    label: '크로마키',
    icon: Pipette,
    Content: (props) => (
      <ElementParamsTab {...props} paramKeys={CHROMA_PARAM_KEYS} sectionKey="chroma" title="크로마키" />
    ),
  },
  masks: { label: '마스크', icon: FmShapesIcon, Content: MasksTab },
  graphic: {
    label: '도형',
    icon: FmShapesIcon,
    Content: ({ element, trackId }) => element.type === 'graphic' && <GraphicTab {...{ element, trackId }} />,
  },
};

/** In the order of the tab bar; a type opens on the first that is listed as its default. */
const TABS_OF: Readonly<Record<ElementType, readonly PropertiesTabId[]>> = {
  text: ['text', 'transform', 'effects'],
  video: ['transform', 'audio', 'speed', 'effects', 'color', 'chroma', 'masks'],
  image: ['transform', 'effects', 'color', 'chroma', 'masks'],
  sticker: ['transform', 'effects'],
  graphic: ['graphic', 'transform', 'effects', 'masks'],
  audio: ['audio', 'speed'],
  effect: ['effects'],
};

/** The transform tab of a film or picture is named after it. */
const TRANSFORM_LABELS: Readonly<Partial<Record<ElementType, string>>> = { video: '동영상', image: '사진' };

export function getPropertiesConfig(input: {
  element: TrackElement;
  mediaAssets: readonly MediaAsset[];
}): PropertiesConfig {
  const { type } = input.element;
  const isSilent = type === 'video' && findMediaAsset(input)?.hasAudio === false;
  const ids = TABS_OF[type].filter((id) => !(id === 'audio' && isSilent));
  const labels: Partial<Record<PropertiesTabId, string>> = { transform: TRANSFORM_LABELS[type] };
  return {
    defaultTab: ids[0] as PropertiesTabId,
    tabs: ids.map((id) => ({ id, ...TABS[id], label: labels[id] ?? TABS[id].label })),
  };
}
