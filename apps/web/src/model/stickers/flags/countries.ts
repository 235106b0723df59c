/** Loaded only when flags are searched or listed. */
import { countries, languages, type TCountryCode } from 'countries-list';
import { COUNTRIES_BY_REGION } from './country-table.ts';

/**
 * Taken from the table's keys, so a region added there must also get an entry in ALIASES before
 * the code compiles.
 */
type RegionId = keyof typeof COUNTRIES_BY_REGION;

export interface Country {
  /**
   * Two letters for a country, or longer for a part of one, as in "GB-ENG".
   */
  readonly code: string;
  readonly name: string;
  /** English names in lower case. */
  readonly languages: readonly string[];
  readonly flag_colors: readonly string[];
  readonly region: string;
}

/**
 * These get an empty list of languages, whatever the library says of them.
 */
const UNINHABITED = ['AQ', 'BV', 'GS', 'HM'];

/** The nations of the United Kingdom speak as it does; the European Union has no entry of its own. */
function listLanguages(code: string): string[] {
  // The first two letters find the entry, so "GB-ENG" takes the languages of "GB". A code without
  // an entry gives undefined, and in the end an empty list.
  const country = UNINHABITED.includes(code) ? undefined : countries[code.slice(0, 2) as TCountryCode];
  return country?.languages.map((language) => languages[language].name.toLowerCase()) ?? [];
}

/** "GB-ENG" stands before "GB". */
const orderOf = ({ code }: Country) => `${code}~`;

/**
 * Flattens the table by region into one list sorted by code. The "~" that orderOf adds comes after
 * "-" in character order, so "GB-ENG~" sorts before "GB~"; bare codes would sort the other way
 * round. Search results keep this order, since they are filtered from the list.
 */
const COUNTRIES: readonly Country[] = Object.entries(COUNTRIES_BY_REGION)
  .flatMap(([region, rows]) =>
    rows.map(([code, name, colors]) => ({
      code,
      name,
      languages: listLanguages(code),
      flag_colors: colors ? colors.split(' ') : [],
      region,
    })),
  )
  .sort((a, b) => (orderOf(a) < orderOf(b) ? -1 : 1));

/**
 * Other names for a region, which must be in lower case because the query is lowered before it is
 * compared.
 */
const ALIASES: Readonly<Record<RegionId, readonly string[]>> = {
  'Western Europe': ['west europe'],
  'Eastern Europe': ['east europe'],
  'Northern Europe': ['north europe'],
  'Southern Europe': ['south europe'],
  'South Asia': ['southern asia'],
  'Southeast Asia': ['south east asia'],
  'East Asia': ['eastern asia', 'far east'],
  'Central Asia': [],
  'Middle East': ['west asia'],
  'North Africa': ['northern africa'],
  'Sub-Saharan Africa': ['subsaharan africa'],
  'North America': ['northern america'],
  'South America': ['southern america', 'latin america'],
  'Central America': ['central am'],
  Caribbean: ['caribbean islands'],
  Oceania: ['pacific', 'pacific islands'],
  Antarctica: [],
  'Atlantic Ocean': ['atlantic'],
  'North Atlantic': [],
};

const REGIONS = Object.entries(ALIASES).map(([id, aliases]) => ({ id, aliases }));

/**
 * Words that stand for several regions at once. They are looked up before single regions, so
 * "asia" gives four of them; the Middle East is not among these.
 */
const REGION_GROUPS = new Map<string, readonly RegionId[]>([
  ['europe', ['Western Europe', 'Eastern Europe', 'Northern Europe', 'Southern Europe']],
  ['asia', ['South Asia', 'Southeast Asia', 'East Asia', 'Central Asia']],
  ['africa', ['Sub-Saharan Africa', 'North Africa']],
  ['america', ['North America', 'South America', 'Central America', 'Caribbean']],
]);

/** The countries of the region that the query names, else those whose name or code holds it. */
export function findCountries(query: string): readonly Country[] {
  const wanted = query.trim().toLowerCase();
  // A region must be named in full: "far east" gives East Asia, but "far" names none and is looked
  // for in names and codes.
  const regions: readonly string[] =
    REGION_GROUPS.get(wanted) ??
    REGIONS.filter(({ id, aliases }) => id.toLowerCase() === wanted || aliases.includes(wanted)).map(
      ({ id }) => id,
    );
  if (regions.length > 0) return COUNTRIES.filter(({ region }) => regions.includes(region));
  // A blank query ends up here and matches every country, since any text includes the empty
  // string. That is how the full list is made.
  return COUNTRIES.filter(({ name, code }) =>
    [name, code].some((text) => text.toLowerCase().includes(wanted)),
  );
}
