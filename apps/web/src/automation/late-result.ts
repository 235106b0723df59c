import type { Editor } from '../editor/editor.ts';

/** For runs that take minutes: the check it gives fails once the project, or the scene, is no longer the open one. */
export function rememberOpen({ project, scenes }: Editor, what: 'project' | 'scene'): () => void {
  const placeNow = () =>
    `${project.getActiveOrNull()?.metadata.id} ${what === 'scene' && scenes.getActiveSceneOrNull()?.id}`;
  const place = placeNow();
  return () => {
    if (placeNow() !== place) throw new Error('다른 프로젝트나 장면이 열려 있어 넣지 않았어요');
  };
}

export const describeFailure = (error: unknown): string =>
  (error instanceof Error && error.message) || '알 수 없는 오류가 났어요';
