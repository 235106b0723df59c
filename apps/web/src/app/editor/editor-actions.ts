import type { ActionId } from '../../actions/actions.ts';
import { type ActionHandler, invokeAction } from '../../actions/bus.ts';
import type { EditorCore } from '../../editor/core.ts';
import { cancelInteraction } from '../../lib/cancel-registry.ts';
import { clearActiveScope } from '../../lib/selection-scope.ts';
import { getElementsAtTime } from '../../model/elements/queries.ts';
import { findSourceAudioToggle } from '../../model/elements/source-audio.ts';
import type { ElementRef } from '../../model/elements/types.ts';
import { getDisplayTracks } from '../../model/project/scene-tracks.ts';
import { getFrameDuration } from '../../model/time/frame-rate.ts';
import {
  addMediaTime,
  clampMediaTime,
  mediaTimeFromSeconds,
  ZERO_MEDIA_TIME,
} from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { expandSelectionToGroups } from '../../model/timeline/selection.ts';
import { resolveSplitTargets } from '../../model/timeline/split-targets.ts';
import { applyDefaultTransition } from '../../panels/timeline/edit-points/edits.ts';
import { useTimelineStore } from '../../panels/timeline/timeline-store.ts';

/** What each action does. One that finds nothing to act on does nothing. */
export type EditorActions = { readonly [Id in ActionId]?: ActionHandler<Id> };

export const makeEditorActions = (editor: EditorCore): EditorActions => ({
  ...playbackActions(editor),
  ...editingActions(editor),
  ...selectionActions(editor),

  'toggle-bookmark': () => void editor.scenes.toggleBookmark({ time: editor.playback.getCurrentTime() }),
  'apply-default-transition': () => applyDefaultTransition(editor),
  'toggle-snapping': () => useTimelineStore.getState().toggleSnapping(),
  'toggle-ripple-editing': () => useTimelineStore.getState().toggleRippleEditing(),
  undo: () => editor.command.undo(),
  redo: () => editor.command.redo(),
  'remove-media-asset': (args) => {
    if (args) editor.media.removeMediaAsset({ projectId: args.projectId, id: args.assetId });
  },
  'remove-media-assets': (args) => {
    if (args) editor.media.removeMediaAssets({ projectId: args.projectId, ids: args.assetIds });
  },
});

function playbackActions({ playback, timeline, project }: EditorCore): EditorActions {
  const seek = (time: MediaTime) => playback.seek({ time });
  const seekBy = (distance: MediaTime) => {
    const time = addMediaTime({ a: playback.getCurrentTime(), b: distance });
    seek(clampMediaTime({ time, min: ZERO_MEDIA_TIME, max: timeline.getTotalDuration() }));
  };
  const seekBySeconds = (seconds: number) => seekBy(mediaTimeFromSeconds({ seconds }));
  const getFrame = () => getFrameDuration(project.getActive().settings);

  return {
    'toggle-play': () => playback.toggle(),
    'stop-playback': () => {
      if (playback.getIsPlaying()) playback.pause();
      seek(ZERO_MEDIA_TIME);
    },
    'seek-forward': (args) => seekBySeconds(args?.seconds ?? 1),
    'seek-backward': (args) => seekBySeconds(-(args?.seconds ?? 1)),
    'jump-forward': (args) => seekBySeconds(args?.seconds ?? 5),
    'jump-backward': (args) => seekBySeconds(-(args?.seconds ?? 5)),
    'frame-step-forward': () => seekBy(getFrame()),
    'frame-step-backward': () => seekBy(-getFrame()),
    'goto-start': () => seek(ZERO_MEDIA_TIME),
    'goto-end': () => seek(timeline.getTotalDuration()),
  };
}

function editingActions({
  timeline,
  playback,
  scenes,
  selection,
  media,
  clipboard,
}: EditorCore): EditorActions {
  const getSelected = () => selection.getSelectedElements();

  /** Gives the pieces on the right. */
  const split = (retainSide: 'both' | 'left' | 'right'): readonly ElementRef[] => {
    const { tracks } = scenes.getActiveScene();
    const splitTime = playback.getCurrentTime();
    const targets = resolveSplitTargets({
      selected: getSelected(),
      atPlayhead: getElementsAtTime({ tracks, time: splitTime }),
      mainTrackId: tracks.main.id,
    });
    const elements = expandSelectionToGroups({ tracks, selection: targets });
    return elements.length > 0 ? timeline.splitElements({ elements, splitTime, retainSide }) : [];
  };

  return {
    split: () => void split('both'),
    'split-right': () => void split('left'),
    'split-left': () => {
      const [first] = split('right');
      const piece = first && timeline.getElementByRef(first);
      // The gap on the left has closed, and the piece has moved into it.
      if (piece && useTimelineStore.getState().rippleEditingEnabled) playback.seek({ time: piece.startTime });
    },
    'delete-selected': () => {
      const kind = selection.getActiveSelectionKind();
      const points = selection.getSelectedMaskPointSelection();
      if (kind === 'mask-points' && points) timeline.deleteFreeformPathMaskPoints(points);
      if (kind === 'elements') timeline.deleteElements({ elements: getSelected() });
      if (kind !== 'keyframes') return;
      timeline.removeKeyframes({ keyframes: selection.getSelectedKeyframes() });
      selection.clearKeyframeSelection();
    },
    'toggle-source-audio': () => {
      const { tracks } = scenes.getActiveScene();
      const mediaAssets = media.getAssets();
      const found = findSourceAudioToggle({ tracks, selection: getSelected(), mediaAssets });
      if (found) timeline.toggleSourceAudioSeparation(found.target);
    },
    'duplicate-selected': () => {
      if (getSelected().length > 0) timeline.duplicateElements({ elements: getSelected() });
    },
    'toggle-elements-muted-selected': () => timeline.toggleElementsMuted({ elements: getSelected() }),
    'toggle-elements-visibility-selected': () =>
      timeline.toggleElementsVisibility({ elements: getSelected() }),
    'copy-selected': () => void clipboard.copy(),
    'paste-copied': () => void clipboard.paste(),
  };
}

const selectionActions = ({ selection, scenes }: EditorCore): EditorActions => ({
  'select-all': () => {
    const elements = getDisplayTracks(scenes.getActiveScene()).flatMap((track) =>
      track.elements.map(({ id }) => ({ trackId: track.id, elementId: id })),
    );
    selection.setSelectedElements({ elements });
  },
  'cancel-interaction': () => {
    if (!cancelInteraction()) invokeAction('deselect-all');
  },
  'deselect-all': () => {
    if (!clearActiveScope()) selection.clearMostSpecificSelection();
  },
});
