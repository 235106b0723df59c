/** Web fonts of the page. Until a family is there, its text is drawn in the generic sans-serif font. */
import { withBasePath } from '../../lib/base-path.ts';
import { inTime } from '../../lib/in-time.ts';
import { quoteFontFamily, type TextLayoutParams } from './layout.ts';

/** Never downloaded. */
export const SYSTEM_FONTS: ReadonlySet<string> = new Set([
  'Arial',
  'Helvetica',
  'Times New Roman',
  'Courier New',
  'Verdana',
  'Georgia',
  'monospace',
  'sans-serif',
  'serif',
]);

interface RecommendedFont {
  readonly family: string;
  /** Shown beside the family. */
  readonly note: string;
  readonly weights: readonly number[];
  /** They come with the editor; those of other fonts come from the stylesheet service. */
  readonly stylesheets: () => Promise<{ default: string }>[];
}

/**
 * One file per range of characters and weight. Variable fonts won't do, nor what was made from them: the strokes of
 * their letters overlap, and an outline would run through them. So Noto Sans KR stays at the version before.
 */
export const RECOMMENDED_FONTS: readonly RecommendedFont[] = [
  {
    family: 'Pretendard',
    note: '본문·자막 기본',
    weights: [400, 500, 700],
    stylesheets: () => [import('pretendard/dist/web/static/pretendard-dynamic-subset.css?inline')],
  },
  {
    family: 'Noto Sans KR',
    note: '본문',
    weights: [400, 700],
    stylesheets: () => [
      import('@fontsource/noto-sans-kr/400.css?inline'),
      import('@fontsource/noto-sans-kr/700.css?inline'),
    ],
  },
  {
    family: 'Nanum Gothic',
    note: '본문',
    weights: [400, 700],
    stylesheets: () => [
      import('@fontsource/nanum-gothic/400.css?inline'),
      import('@fontsource/nanum-gothic/700.css?inline'),
    ],
  },
  {
    family: 'Nanum Myeongjo',
    note: '명조·내레이션',
    weights: [400, 700],
    stylesheets: () => [
      import('@fontsource/nanum-myeongjo/400.css?inline'),
      import('@fontsource/nanum-myeongjo/700.css?inline'),
    ],
  },
  {
    family: 'Black Han Sans',
    note: '두꺼운 제목',
    weights: [400],
    stylesheets: () => [import('@fontsource/black-han-sans/400.css?inline')],
  },
];

export const recommendedFont = ({ family }: { family: string }): RecommendedFont | undefined =>
  RECOMMENDED_FONTS.find((font) => font.family === family);

export function pickerFontNames({ current }: { current?: string } = {}): string[] {
  const names = RECOMMENDED_FONTS.map(({ family }) => family);
  return current && !names.includes(current) ? [...names, current] : names;
}

/** A font that takes longer is left for later: nobody waits for a network that doesn't answer. */
const PATIENCE_MS = 5000;

/** Whether it ended well, and in time. */
const endsWell = (work: Promise<unknown>): Promise<boolean> =>
  inTime(
    work.then(
      () => true,
      () => false,
    ),
    { milliseconds: PATIENCE_MS, otherwise: false },
  );

/** The service's stylesheet for a family; it is asked like "…/css2?family=Noto+Sans+KR:wght@400;700&display=swap". */
function serviceAddress(family: string, weights: readonly number[]): string | null {
  const service: string | undefined = import.meta.env.TAVO_PUBLIC_FONT_SERVICE;
  if (!service) return null;
  const name = family.split(' ').map(encodeURIComponent).join('+');
  return `${service.replace(/\/$/, '')}/css2?family=${name}:wght@${weights.join(';')}&display=swap`;
}

const stylesheets = new Map<string, Promise<void>>();

/** Ends when the stylesheet is there or has failed; either way the family is not asked for again. */
function attachStylesheet(family: string, weights: readonly number[]): Promise<void> {
  const known = stylesheets.get(family);
  if (known) return known;
  const own = recommendedFont({ family })?.stylesheets();
  const address = serviceAddress(family, weights);
  const attached = own
    ? Promise.all(own).then((sheets) => {
        const textContent = sheets.map((sheet) => sheet.default).join('\n');
        document.head.append(Object.assign(document.createElement('style'), { textContent }));
      })
    : new Promise<void>((resolve) => {
        if (!address) return resolve();
        const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: address });
        link.onload = () => resolve();
        link.onerror = () => resolve();
        document.head.append(link);
      });
  stylesheets.set(family, attached);
  return attached;
}

const loadedFamilies = new Set<string>();

/** Never fails: tells whether the family can be used now. */
export async function loadFullFont(input: { family: string; weights?: readonly number[] }): Promise<boolean> {
  const { family, weights = [400, 700] } = input;
  if (loadedFamilies.has(family)) return true;
  if (typeof document === 'undefined') return false;
  const faces = attachStylesheet(family, weights).then(() =>
    Promise.all(weights.map((weight) => document.fonts.load(`${weight} 16px ${quoteFontFamily(family)}`))),
  );
  const isLoaded = await endsWell(faces);
  if (isLoaded) loadedFamilies.add(family);
  return isLoaded;
}

/** Ends when every family is there or has been given up; never fails. */
export async function loadFonts({ families }: { families: readonly string[] }): Promise<void> {
  const wanted = families.filter((family) => !SYSTEM_FONTS.has(family));
  await Promise.all(wanted.map((family) => loadFullFont({ family })));
}

const faceOf = ({ fontFamily, fontStyle = 'normal', fontWeight = 'normal' }: TextLayoutParams) =>
  `${fontStyle} ${fontWeight} 16px ${quoteFontFamily(fontFamily)}`;

/** Whether a text would be drawn in its own font now. */
export const isTextFontReady = ({ text }: { text: TextLayoutParams }): boolean =>
  document.fonts.check(faceOf(text), text.content);

const texts = new Map<string, Promise<unknown>>();
const slowFaces = new Set<string>();

/**
 * Waits for the files that hold a text's characters, once for each text and face. Fonts come in ranges of characters,
 * and a canvas does not wait for them: it would draw the first frames in the fallback font.
 */
export async function loadTextFont({ text }: { text: TextLayoutParams }): Promise<void> {
  const { content, fontFamily: family } = text;
  if (SYSTEM_FONTS.has(family) || typeof document === 'undefined') return;
  const face = faceOf(text);
  const key = `${face} ${content}`;
  const loading =
    texts.get(key) ??
    endsWell(attachStylesheet(family, [400, 700]).then(() => document.fonts.load(face, content))).then(
      (isLoaded) => {
        if (!isLoaded) slowFaces.add(face);
      },
    );
  texts.set(key, loading);
  // A face that let one text wait in vain does not hold up the next: typing would stall at every key.
  if (!slowFaces.has(face)) await loading;
}

interface FontAtlas {
  /** By family; "ch" is the number of the picture that shows it. */
  readonly fonts: Readonly<Record<string, { readonly ch: number }>>;
}

let atlas: Promise<FontAtlas | undefined> | undefined;

/** Fetches the pictures of font names ahead of time; gives nothing when the atlas can't be had. */
export function loadFontAtlas(): Promise<FontAtlas | undefined> {
  atlas ??= fetchFontAtlas().catch(() => undefined);
  return atlas;
}

async function fetchFontAtlas(): Promise<FontAtlas | undefined> {
  const response = await fetch(withBasePath('/fonts/font-atlas.json'));
  if (!response.ok) return undefined;
  const loaded: FontAtlas = await response.json();
  const chunks = Math.max(-1, ...Object.values(loaded.fonts).map(({ ch }) => ch));
  for (let index = 0; index <= chunks; index++) {
    new Image().src = withBasePath(`/fonts/font-chunk-${index}.avif`);
  }
  return loaded;
}
