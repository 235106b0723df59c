import type { ProjectMetadata } from '../model/project/types.ts';

type SortField = 'createdAt' | 'updatedAt' | 'name' | 'duration';
export type ProjectSortOption = `${SortField}-${'asc' | 'desc'}`;

/** Equal projects keep their order. */
export function filterAndSortProjects(input: {
  projects: readonly ProjectMetadata[];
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
