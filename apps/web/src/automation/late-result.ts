import type { Editor } from '../editor/editor.ts';
import { rememberOpen } from '../editor/remember-open.ts';
import { messageOf } from '../lib/message-of.ts';

/** For runs that take minutes: the check it gives fails once the project, or the scene, is no longer the open one. */
export function guardOpen(editor: Editor, what: 'project' | 'scene'): () => void {
  const isStillOpen = rememberOpen(editor, what);
  return () => {
    if (!isStillOpen()) throw new Error('다른 프로젝트나 장면이 열려 있어 넣지 않았어요');
  };
}

export const describeFailure = (error: unknown): string => messageOf(error, '알 수 없는 오류가 났어요');
