import type { Editor } from './editor.ts';

/** For work that takes a while: gives the test whether the project, or the scene, is still the open one. */
export function rememberOpen(
  { project, scenes }: Pick<Editor, 'project' | 'scenes'>,
  what: 'project' | 'scene',
): () => boolean {
  // A scene's id alone won't do: the copy of a project has the same scenes.
  const placeNow = () =>
    `${project.getActiveOrNull()?.metadata.id} ${what === 'scene' && scenes.getActiveSceneOrNull()?.id}`;
  const place = placeNow();
  return () => placeNow() === place;
}
