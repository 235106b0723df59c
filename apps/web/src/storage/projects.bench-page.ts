import { buildElementFromMedia } from '../model/elements/builders.ts';
import type { VideoElement } from '../model/elements/types.ts';
import { buildNewProject } from '../model/project/project.ts';
import type { Project } from '../model/project/types.ts';
import { CURRENT_PROJECT_VERSION } from './migrations/index.ts';
import { storageService } from './storage-service.ts';

function filmWith(clips: number): Project {
  const project = buildNewProject({ name: `${clips} clips`, version: CURRENT_PROJECT_VERSION });
  const elements = Array.from({ length: clips }, (_, index) => {
    const media = { mediaId: 'film', mediaType: 'video', name: 'film' } as const;
    const clip = buildElementFromMedia({ ...media, duration: 1000, startTime: index * 1000 });
    return { ...clip, id: String(index) } as VideoElement;
  });
  const scenes = project.scenes.map((scene) => ({
    ...scene,
    tracks: { ...scene.tracks, main: { ...scene.tracks.main, elements } },
  }));
  return { ...project, scenes };
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export default async function run(): Promise<Record<'list' | 'open' | 'save', number>> {
  const large = filmWith(2000);
  for (let index = 0; index < 50; index++) await storageService.saveProject({ project: filmWith(200) });
  const save = await timeOf(() => storageService.saveProject({ project: large }));
  const list = await timeOf(storageService.loadAllProjectsMetadata);
  const open = await timeOf(() => storageService.loadProject({ id: large.metadata.id }));
  return { list, open, save };
}
