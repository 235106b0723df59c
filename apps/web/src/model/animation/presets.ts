/** Ready-made movements: entrances, exits, and loops that spread over the whole clip. */
import type { PropertyPath } from './types.ts';

export type PresetKind = 'in' | 'out' | 'loop';

export type PresetValue = number | { readonly ofCanvasWidth: number } | { readonly ofCanvasHeight: number };

export interface AnimationPreset {
  readonly id: string;
  readonly name: string;
  readonly kind: PresetKind;
  /** A key's place in this list is part of its stored id. `at` is a share of the preset's span. */
  readonly keyframes: readonly {
    readonly propertyPath: PropertyPath;
    readonly at: number;
    readonly value: PresetValue;
  }[];
}

/** How long an entrance or exit from the effects library lasts. */
export const PRESET_SECONDS = 0.5;

type Pose = Readonly<Record<PropertyPath, PresetValue>>;

const scale = (factor: number): Pose => ({ 'transform.scaleX': factor, 'transform.scaleY': factor });
const zoom = (factor: number, opacity: number): Pose => ({ ...scale(factor), opacity });
const turn = (degrees: number): Pose => ({ 'transform.rotate': degrees });
const spin = (degrees: number, factor: number): Pose => ({ ...turn(degrees), ...scale(factor) });
const x = (share: number): Pose => ({ 'transform.positionX': share && { ofCanvasWidth: share } });
const y = (share: number): Pose => ({ 'transform.positionY': share && { ofCanvasHeight: share } });

/** The poses follow each other at equal distances. */
const preset = (id: string, name: string, kind: PresetKind, poses: readonly Pose[]): AnimationPreset => ({
  id,
  name,
  kind,
  keyframes: poses.flatMap((pose, index) =>
    Object.entries(pose).map(([propertyPath, value]) => ({
      propertyPath,
      at: index / (poses.length - 1),
      value,
    })),
  ),
});

export const ANIMATION_PRESETS: readonly AnimationPreset[] = [
  preset('fade-in', '페이드 인', 'in', [{ opacity: 0 }, { opacity: 1 }]),
  preset('zoom-in', '확대 등장', 'in', [zoom(0.6, 0), zoom(1, 1)]),
  preset('shrink-in', '축소 등장', 'in', [zoom(1.4, 0), zoom(1, 1)]),
  preset('slide-in-left', '왼쪽에서', 'in', [x(-0.5), x(0)]),
  preset('slide-in-right', '오른쪽에서', 'in', [x(0.5), x(0)]),
  preset('slide-in-top', '위에서', 'in', [y(-0.5), y(0)]),
  preset('slide-in-bottom', '아래에서', 'in', [y(0.5), y(0)]),
  preset('spin-in', '회전 등장', 'in', [spin(-180, 0.6), spin(0, 1)]),
  preset('fade-out', '페이드 아웃', 'out', [{ opacity: 1 }, { opacity: 0 }]),
  preset('zoom-out', '확대 퇴장', 'out', [zoom(1, 1), zoom(1.4, 0)]),
  preset('shrink-out', '축소 퇴장', 'out', [zoom(1, 1), zoom(0.6, 0)]),
  preset('slide-out-left', '왼쪽으로', 'out', [x(0), x(-0.5)]),
  preset('slide-out-right', '오른쪽으로', 'out', [x(0), x(0.5)]),
  preset('slide-out-top', '위로', 'out', [y(0), y(-0.5)]),
  preset('slide-out-bottom', '아래로', 'out', [y(0), y(0.5)]),
  preset('spin-out', '회전 퇴장', 'out', [spin(0, 1), spin(180, 0.6)]),
  preset('pulse', '두근두근', 'loop', [1, 1.08, 1, 1.08, 1].map(scale)),
  preset('shake', '흔들기', 'loop', [0, 3, 0, -3, 0].map(turn)),
  preset('ticker-crawl', '흐르기 (오른쪽→왼쪽)', 'loop', [x(0.9), x(-0.9)]),
  preset('credits-roll', '올라가기 (크레딧)', 'loop', [y(0.7), y(-0.7)]),
];

export const getPreset = ({ id }: { id: string }): AnimationPreset | undefined =>
  ANIMATION_PRESETS.find((one) => one.id === id);
