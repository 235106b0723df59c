import { useEffect } from 'react';
import type { Editor } from '../../../editor/editor.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { type EditPointRef, findEditPoint, isSameEditPoint } from '../../../model/timeline/edit-points.ts';
import { useTimelineStore } from '../timeline-store.ts';
import { findMark } from './marks.ts';

export function selectEditPoint({ selection }: Editor, { trackId, elementId, kind }: EditPointRef): void {
  useTimelineStore.getState().setSelectedEditPoint({ trackId, elementId, kind });
  selection.setSelectedElements({ elements: [] });
}

/** Lets go of the selected point at a press elsewhere, and when its cut or edge is gone: keys would act on it unseen. */
export function useEditPointRelease(): void {
  const { scenes } = useEditor();
  const point = useTimelineStore((state) => state.selectedEditPoint);
  useEffect(() => {
    if (!point) return;
    const release = () => useTimelineStore.getState().setSelectedEditPoint(null);
    const check = () => {
      const tracks = scenes.getActiveSceneOrNull()?.tracks;
      if (!tracks || !findEditPoint({ tracks, point })) release();
    };
    const onPress = ({ target }: Event) => {
      const mark = findMark(target);
      const isOwn = mark?.kind === 'marker' && isSameEditPoint(mark.point, point);
      if (!isOwn && !(target instanceof Element && target.closest('[role="menu"]'))) release();
    };
    check();
    const stop = scenes.subscribe(check);
    window.addEventListener('pointerdown', onPress, true);
    return () => {
      stop();
      window.removeEventListener('pointerdown', onPress, true);
    };
  }, [scenes, point]);
}
