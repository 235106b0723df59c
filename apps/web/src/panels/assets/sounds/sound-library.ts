/** Where sound effects come from: five with the editor, the others from the service's search. */
import { withBasePath } from '../../../lib/base-path.ts';
import type { SavedSound } from '../../../storage/saved-sounds.ts';

/** What the editor uses of a sound; the service tells more. */
export type SoundEffect = Omit<SavedSound, 'savedAt'>;

function bundled(id: number, file: string, name: string, duration: number, tags: string[]): SoundEffect {
  const url = withBasePath(`/sounds/${file}`);
  return {
    id,
    name,
    duration,
    tags,
    previewUrl: url,
    downloadUrl: url,
    username: 'TAVO LABS',
    license: 'CC0 1.0',
  };
}

export const BUNDLED_SOUNDS: readonly SoundEffect[] = [
  bundled(-1, 'applause.mp3', '박수 (공연장)', 7.99, ['박수', 'applause']),
  bundled(-2, 'mouse-click.mp3', '마우스 클릭', 0.57, ['클릭', 'click']),
  bundled(-3, 'braam.mp3', '브람 (영화 임팩트)', 10, ['임팩트', 'braam', 'trailer']),
  bundled(-4, 'jingle-1.mp3', '징글 1', 7, ['징글', 'jingle', 'intro']),
  bundled(-5, 'jingle-2.mp3', '징글 2', 19, ['징글', 'jingle', 'intro']),
];

export interface SoundPage {
  readonly results: readonly SoundEffect[];
  readonly hasNextPage: boolean;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** An entry without an id could be neither saved nor told from the others. */
function readSound(entry: Readonly<Record<string, unknown>> | null): SoundEffect[] {
  if (typeof entry?.id !== 'number') return [];
  const { id, name, username, previewUrl, downloadUrl, duration, tags, license } = entry;
  return [
    {
      id,
      name: textOf(name),
      username: textOf(username),
      previewUrl: textOf(previewUrl),
      downloadUrl: textOf(downloadUrl),
      duration: typeof duration === 'number' ? duration : 0,
      tags: Array.isArray(tags) ? tags.map(textOf) : [],
      license: textOf(license),
    },
  ];
}

/** Null when the request fails in any way. */
export async function fetchSounds(query: Readonly<Record<string, string>>): Promise<SoundPage | null> {
  try {
    const response = await fetch(`/api/sounds/search?${new URLSearchParams(query)}`);
    if (!response.ok) return null;
    const { results, next } = await response.json();
    return Array.isArray(results)
      ? { results: results.flatMap(readSound), hasNextPage: Boolean(next) }
      : null;
  } catch {
    return null;
  }
}
