/** Sizes are shares of the frame, so that a swatch looks like the background it stands for. */

/** A soft patch of colour: its radii and its centre, in percent. */
const glow = (color: string, [width, height]: readonly number[], [x, y]: readonly number[]) =>
  `radial-gradient(${width}% ${height}% at ${x}% ${y}%, ${color}, transparent)`;

/**
 * In CSS the first layer lies on top and only the last may be a plain colour, so the base goes at
 * the end. A glow of #7dd3fc with [90, 90] and [0, 0] over white gives 'radial-gradient(90% 90% at
 * 0% 0%, #7dd3fc, transparent), white'.
 */
const stack = (...layers: string[]) => layers.join(', ');

/**
 * Glows fade to transparent, so their stacks end in an opaque colour or linear gradient that fills
 * the rest of the frame. The finished text is what a project stores and what marks the selected
 * swatch; after a change to an entry, even in its spacing, projects with the old text no longer
 * match it.
 */
export const patternCraftGradients: readonly string[] = [
  stack(glow('#c4b5fd', [90, 90], [100, 0]), 'white'),
  stack(glow('#7dd3fc', [90, 90], [0, 0]), 'white'),
  stack(glow('#fde68a', [70, 70], [50, 50]), 'white'),
  'radial-gradient(circle at center, #8FFFB0, transparent), white',
  stack(glow('#f9a8d4', [110, 80], [50, 100]), 'white'),
  stack(glow('#5eead4', [110, 80], [50, 0]), 'white'),
  stack(glow('#fdba74', [70, 80], [15, 85]), glow('#fda4af', [70, 80], [85, 15]), '#fff8f0'),
  stack(glow('#fcd34d', [60, 70], [80, 80]), glow('#fed7aa', [80, 80], [20, 20]), '#fff8f0'),
  stack(glow('#bef264', [70, 90], [10, 50]), glow('#67e8f9', [70, 90], [90, 50]), '#fefdf8'),
  'linear-gradient(120deg, #d5c5ff 0%, #a7f3d0 50%, #f0f0f0 100%)',
  'linear-gradient(135deg, #ffe4e6 0%, #fecdd3 35%, #ddd6fe 100%)',
  'linear-gradient(180deg, #bae6fd 0%, #f0f9ff 55%, #ffedd5 100%)',
  'linear-gradient(45deg, #fef08a 0%, #fdba74 50%, #f9a8d4 100%)',
  stack(
    glow('#a5b4fc', [60, 70], [15, 20]),
    glow('#f0abfc', [60, 70], [85, 30]),
    glow('#99f6e4', [70, 60], [50, 100]),
    'white',
  ),
  stack(
    glow('#fecaca', [60, 70], [20, 80]),
    glow('#bfdbfe', [60, 70], [80, 75]),
    glow('#fef9c3', [70, 60], [50, 10]),
    '#fffdf7',
  ),
  stack(glow('#ffffff', [55, 55], [50, 45]), 'linear-gradient(160deg, #cbd5e1 0%, #e7e5e4 100%)'),
  stack(
    glow('#fff7ed', [60, 60], [50, 100]),
    'linear-gradient(180deg, #a78bfa 0%, #fb7185 60%, #fdba74 100%)',
  ),
  stack(glow('#4338ca', [90, 75], [50, 0]), 'black'),
  stack(glow('#065f46', [70, 55], [50, 50]), 'black'),
  stack(glow('#9f1239', [110, 75], [50, 100]), 'black'),
  stack(glow('#0e7490', [65, 80], [15, 25]), glow('#86198f', [65, 80], [85, 80]), 'black'),
  stack(glow('#b45309', [60, 60], [85, 100]), 'linear-gradient(180deg, #020617 0%, #1e1b4b 100%)'),
];

/**
 * The listed colours carry no positions, so CSS spreads them evenly: three stand at 0, 50 and 100
 * percent from left to right, two at the ends. The radial one is added whole, as the mapping
 * writes linear gradients only. These need no base layer, because their colours are opaque.
 */
export const syntaxUIGradients: readonly string[] = [
  ...[
    '#22d3ee, #0ea5e9, #0284c7',
    '#bfdbfe, #a5f3fc',
    '#e9d5ff, #d8b4fe, #c084fc',
    '#c4b5fd, #a78bfa, #8b5cf6',
    '#93c5fd, #60a5fa, #3b82f6',
    '#6ee7b7, #34d399, #10b981',
    '#d1fae5, #a7f3d0, #6ee7b7',
    '#fca5a5, #f87171, #ef4444',
    '#fde68a, #fbbf24, #f59e0b',
    '#fbcfe8, #f9a8d4, #f472b6',
  ].map((stops) => `linear-gradient(to right, ${stops})`),
  'radial-gradient(circle at bottom left, #ff00ff, #00ffff)',
];
