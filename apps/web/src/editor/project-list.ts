import type { ProjectMetadata } from '../model/project/types.ts';

type SortField = 'createdAt' | 'updatedAt' | 'name' | 'duration';
export type ProjectSortOption = `${SortField}-${'asc' | 'desc'}`;

type Projects = readonly ProjectMetadata[];

/** Equal projects keep their order. */
export function filterAndSortProjects(input: {
  projects: Projects;
  searchQuery: string;
  sortOption: ProjectSortOption;
}): ProjectMetadata[] {
  const query = input.searchQuery.toLowerCase();
  const [field, order] = input.sortOption.split('-') as [SortField, string];
  const direction = order === 'asc' ? 1 : -1;
  return input.projects
    .filter(({ name }) => name.toLowerCase().includes(query))
    .sort(({ [field]: a }, { [field]: b }) => (a < b ? -direction : a > b ? direction : 0));
}

const NUMBERED = /^\((\d+)\)\s+(.+)$/s;

/** "(3) Trip" is the third copy of "Trip". */
function readCopyName(name: string): { base: string; number: number } {
  const [, number, base] = NUMBERED.exec(name) ?? [];
  return base ? { base, number: Number(number) } : { base: name, number: 0 };
}

/** Names for copies of projects, each one further than the highest number that its base name has. */
export function nameCopies({ projects, names }: { projects: Projects; names: readonly string[] }): string[] {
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
