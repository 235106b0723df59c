/** All that can be put on a clip, as cards in sections. */
import type { AnimationPreset } from '../animation/presets.ts';
import { maskEffectType } from '../masks/catalog.ts';
import type { MaskType } from '../masks/types.ts';
import { CATALOG_GROUP_TITLES, presetEffectType } from './catalog-ids.ts';
import { effectFolderOf } from './folders.ts';

export interface EffectsPanelItem {
  readonly kind: 'preset' | 'effect' | 'mask' | 'transition';
  /** What the commands that apply it understand. */
  readonly id: string;
  readonly name: string;
  /**
   * Searched together with the name, so a card can be found by words it does not show.
   */
  readonly keywords: readonly string[];
}

interface EffectsPanelSection {
  readonly key: string;
  readonly title: string;
  readonly items: readonly EffectsPanelItem[];
}

type Tree = readonly EffectsPanelSection[];

interface Entry<Type = string> {
  readonly type: Type;
  readonly name: string;
  readonly keywords?: readonly string[];
}

/** Edge fades and text templates apply these. */
const UNLISTED_PRESETS = ['fade-in', 'fade-out', 'ticker-crawl', 'credits-roll'];

/** In the order of their cards. */
const TRANSITION_FOLDERS = [/dissolve|^fade-to-black$|^dip-/, /^slide/, /^zoom/, /^wipe/, /^/];

/** Entries of one folder keep their order. */
const byFolder = <Item, Folder>(
  items: readonly Item[],
  folders: readonly Folder[],
  folderOf: (item: Item) => Folder | undefined,
) => folders.flatMap((folder) => items.filter((item) => folderOf(item) === folder));

/**
 * Takes the kind first so that the result can be handed straight to `map`. Missing keywords become
 * an empty list, which the search can spread without a check.
 */
const cardOf =
  (kind: EffectsPanelItem['kind']) =>
  ({ type, name, keywords = [] }: Entry): EffectsPanelItem => ({ kind, id: type, name, keywords });

/**
 * The group title goes before a name that does not contain it yet, as in `등장 · …` for an entrance.
 * The card's id carries the preset prefix, while the keywords keep the bare preset id.
 */
function presetCard({ id, name, kind }: AnimationPreset): EffectsPanelItem {
  const label = CATALOG_GROUP_TITLES[kind];
  return {
    kind: 'preset',
    id: presetEffectType({ presetId: id }),
    name: name.includes(label) ? name : `${label} · ${name}`,
    keywords: [kind, id, label],
  };
}

/**
 * The words for a mask in both languages are added to each card, so searching for either one
 * brings up the whole section.
 */
const maskCard = ({ type, name, keywords = [] }: Entry<MaskType>): EffectsPanelItem => ({
  kind: 'mask',
  id: maskEffectType({ maskType: type }),
  name,
  keywords: ['마스크', 'mask', type, ...keywords],
});

const hasCards = ({ items }: EffectsPanelSection) => items.length > 0;

export function buildEffectsPanelTree(input: {
  presets: readonly AnimationPreset[];
  effects: readonly Entry[];
  masks?: readonly Entry<MaskType>[];
  transitions: readonly Entry[];
}): Tree {
  const listed = input.presets.filter(({ id }) => !UNLISTED_PRESETS.includes(id));
  // `byFolder` drops items whose folder is not in the list it gets, so a preset of a kind other
  // than these three has no card.
  const presets = byFolder(listed, ['in', 'out', 'loop'], ({ kind }) => kind);
  // Cards follow the order of the arguments: with 'style' before 'distort', the blur comes ahead
  // of the magnifier wherever the two stand in the input.
  const effectsOf = (...folders: ReturnType<typeof effectFolderOf>[]) =>
    byFolder(input.effects, folders, ({ type }) => effectFolderOf({ effectType: type })).map(
      cardOf('effect'),
    );
  // The first pattern that matches is the folder, and `byFolder` compares folders by identity, so
  // both must use the same regex objects. The last pattern, `/^/`, matches any type and catches
  // the rest; moved further up it would swallow the groups after it.
  const transitions = byFolder(input.transitions, TRANSITION_FOLDERS, ({ type }) =>
    TRANSITION_FOLDERS.find((folder) => folder.test(type)),
  );
  return [
    { key: 'presets', title: '움직임 효과', items: presets.map(presetCard) },
    { key: 'filters', title: '색감', items: effectsOf('color') },
    { key: 'styles', title: '화면 효과', items: effectsOf('style', 'distort', 'time', 'other') },
    { key: 'transitions', title: '장면 전환', items: transitions.map(cardOf('transition')) },
    { key: 'masks', title: '마스크', items: input.masks?.map(maskCard) ?? [] },
  ].filter(hasCards);
}

/**
 * A blank query returns the same tree object. Otherwise a card stays when the query occurs
 * anywhere in its name or one keyword, whatever the case, and sections left without cards
 * disappear.
 */
export function filterEffectsPanelTree({ tree, query }: { tree: Tree; query: string }): Tree {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return tree;
  const matches = ({ name, keywords }: EffectsPanelItem) =>
    [name, ...keywords].some((word) => word.toLowerCase().includes(wanted));
  return tree.map((section) => ({ ...section, items: section.items.filter(matches) })).filter(hasCards);
}

export const countLeaves = ({ tree }: { tree: Tree }): number =>
  tree.reduce((sum, { items }) => sum + items.length, 0);
