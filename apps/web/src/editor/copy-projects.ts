import { generateUUID } from '../lib/uuid.ts';
import type { Project, ProjectMetadata } from '../model/project/types.ts';
import type { EditorServices } from './services.ts';

type Storage = EditorServices['storage'];

const NUMBERED = /^\((\d+)\)\s+(.+)$/s;

/** "(3) Trip" is the third copy of "Trip". */
function readCopyName(name: string): { base: string; number: number } {
  const [, number, base] = NUMBERED.exec(name) ?? [];
  return base ? { base, number: Number(number) } : { base: name, number: 0 };
}

/** Names for copies of projects, each one further than the highest number that its base name has. */
export function nameCopies({
  projects,
  names,
}: {
  projects: readonly ProjectMetadata[];
  names: readonly string[];
}): string[] {
  const highest = new Map<string, number>();
  for (const { name } of projects) {
    const { base, number } = readCopyName(name);
    highest.set(base, Math.max(number, highest.get(base) ?? 0));
  }
  return names.map((name) => {
    const { base } = readCopyName(name);
    const number = (highest.get(base) ?? 0) + 1;
    highest.set(base, number);
    return `(${number}) ${base}`;
  });
}

/** Copies stored projects with their media. A copy is listed only when it is whole; after a failure none is left. */
export async function copyProjects(input: {
  storage: Storage;
  sources: readonly Project[];
  /** The projects that the copies' names must differ from. */
  projects: readonly ProjectMetadata[];
}): Promise<Project[]> {
  const { storage, sources, projects } = input;
  const names = nameCopies({ projects, names: sources.map(({ metadata }) => metadata.name) });
  const now = new Date();
  const copies = sources.map(
    (source, index): Project => ({
      ...source,
      metadata: {
        ...source.metadata,
        id: generateUUID(),
        name: names[index] ?? source.metadata.name,
        createdAt: now,
        updatedAt: now,
      },
    }),
  );
  const results = await Promise.allSettled(
    copies.map(async (copy, index) => {
      await copyMedia(storage, sources[index]?.metadata.id ?? '', copy.metadata.id);
      await storage.saveProject({ project: copy });
    }),
  );
  const failure = results.find((result) => result.status === 'rejected');
  if (!failure) return copies;
  await Promise.allSettled(
    copies.flatMap(({ metadata: { id } }) => [
      storage.deleteProject({ id }),
      storage.deleteProjectMedia({ projectId: id }),
    ]),
  );
  throw failure.reason;
}

async function copyMedia(storage: Storage, from: string, to: string): Promise<void> {
  const assets = await storage.loadAllMediaAssets({ projectId: from });
  try {
    await Promise.all(assets.map((mediaAsset) => storage.saveMediaAsset({ projectId: to, mediaAsset })));
  } finally {
    for (const { url } of assets) URL.revokeObjectURL(url);
  }
}
