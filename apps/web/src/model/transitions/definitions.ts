import { clamp01 } from '../../lib/numbers.ts';
import type { TransitionCurve, TransitionDefinition, TransitionRole } from './types.ts';

/** The squares of both gains sum to 1, so the sound keeps its loudness through the cut. */
const equalPower = {
  outgoingGain: (p: number) => Math.cos((clamp01(p) * Math.PI) / 2),
  incomingGain: (p: number) => Math.sin((clamp01(p) * Math.PI) / 2),
};

const one: TransitionCurve = () => 1;
const fadeIn = { outgoingOpacity: one, incomingOpacity: clamp01, covers: true };
const cut = { outgoingOpacity: one, incomingOpacity: one };

/** Out in the first half, in in the second. */
const throughColour = {
  outgoing: (p: number) => clamp01(1 - 2 * p),
  incoming: (p: number) => clamp01(2 * p - 1),
};

function slide(direction: 'left' | 'right' | 'up' | 'down', name: string): TransitionDefinition {
  const sign = direction === 'left' || direction === 'up' ? 1 : -1;
  const horizontal = direction === 'left' || direction === 'right';
  return {
    type: `slide-${direction}`,
    name,
    keywords: ['slide', '슬라이드', '밀기', name],
    ...cut,
    ...equalPower,
    offset: ({ progress, role }) => {
      const p = clamp01(progress);
      const distance = role === 'incoming' ? sign * (1 - p) : -sign * p;
      return horizontal ? { x: distance, y: 0 } : { x: 0, y: distance };
    },
  };
}

function wipe(type: string, name: string, rotation: 0 | 90, from: -0.5 | 0.5): TransitionDefinition {
  return {
    type,
    name,
    keywords: ['wipe', '와이프', '쓸기', name],
    ...cut,
    covers: true,
    ...equalPower,
    wipe: ({ progress, role }) => {
      if (role === 'outgoing') return undefined;
      const position = from - 2 * from * clamp01(progress);
      const centre = rotation === 0 ? { centerX: position, centerY: 0 } : { centerX: 0, centerY: position };
      return { ...centre, rotation, inverted: from < 0 };
    },
  };
}

function whiteness(progress: number, role: TransitionRole) {
  const p = clamp01(progress);
  const amount = clamp01(role === 'outgoing' ? 2 * p : 2 - 2 * p);
  return amount > 0 ? { color: '#ffffff', amount } : undefined;
}

export const dissolveTransition: TransitionDefinition = {
  type: 'dissolve',
  name: '서서히 섞이기 (디졸브)',
  keywords: ['dissolve', 'crossfade', '디졸브', '교차', '페이드'],
  ...fadeIn,
  ...equalPower,
};

const DEFINITIONS: readonly TransitionDefinition[] = [
  dissolveTransition,
  {
    type: 'fade-to-black',
    name: '검게 됐다 나오기',
    keywords: ['fade', 'black', '페이드', '블랙', '암전'],
    outgoingOpacity: throughColour.outgoing,
    incomingOpacity: throughColour.incoming,
    outgoingGain: throughColour.outgoing,
    incomingGain: throughColour.incoming,
  },
  {
    type: 'blur-dissolve',
    name: '흐려지며 섞이기',
    keywords: ['blur', 'dissolve', '블러', '흐림', '디졸브'],
    ...fadeIn,
    ...equalPower,
    blur: ({ progress, role }) => (role === 'outgoing' ? clamp01(progress) : 1 - clamp01(progress)),
  },
  {
    type: 'film-dissolve',
    name: '필름처럼 섞이기',
    keywords: ['film', 'dissolve', '필름', '디졸브'],
    ...fadeIn,
    incomingOpacity: (p) => clamp01(p) ** (1 / 1.8),
    ...equalPower,
  },
  {
    type: 'additive-dissolve',
    name: '밝아지며 섞이기',
    keywords: ['additive', 'dissolve', '가산', '번쩍', '디졸브'],
    outgoingOpacity: (p) => 1 - clamp01(p),
    incomingOpacity: clamp01,
    ...equalPower,
    blendMode: ({ role }) => (role === 'incoming' ? 'plus-lighter' : undefined),
  },
  {
    type: 'dip-to-white',
    name: '하얗게 됐다 나오기',
    keywords: ['dip', 'white', 'flash', '화이트', '흰색', '디졸브'],
    outgoingOpacity: (p) => (p < 0.5 ? 1 : 0),
    incomingOpacity: (p) => (p < 0.5 ? 0 : 1),
    outgoingGain: throughColour.outgoing,
    incomingGain: throughColour.incoming,
    dip: ({ progress, role }) => whiteness(progress, role),
  },
  slide('left', '왼쪽으로 밀기'),
  slide('right', '오른쪽으로 밀기'),
  slide('up', '위로 밀기'),
  slide('down', '아래로 밀기'),
  {
    type: 'zoom',
    name: '확대하며 넘기기',
    keywords: ['zoom', '줌', '확대'],
    ...fadeIn,
    ...equalPower,
    scale: ({ progress, role }) => (role === 'incoming' ? 0.7 + 0.3 * clamp01(progress) : 1),
  },
  wipe('wipe-left-right', '닦아내기 (왼→오)', 0, -0.5),
  wipe('wipe-right-left', '닦아내기 (오→왼)', 0, 0.5),
  wipe('wipe-top-bottom', '닦아내기 (위→아래)', 90, -0.5),
  wipe('wipe-bottom-top', '닦아내기 (아래→위)', 90, 0.5),
];

const byType = new Map(DEFINITIONS.map((definition) => [definition.type, definition]));

export const getTransitionDefinition = ({ type }: { type: string }) => byType.get(type);
export const listTransitionDefinitions = (): TransitionDefinition[] => [...DEFINITIONS];
