import { toast } from 'sonner';
import type { Editor } from '../editor/editor.ts';
import { rememberOpen } from '../editor/remember-open.ts';
import { holdPage } from '../lib/hold-page.ts';
import { isEqual } from '../lib/is-equal.ts';
import { canElementHaveAudio } from '../model/elements/kinds.ts';
import { findMediaAsset } from '../model/elements/queries.ts';
import type { RetimableElement, TrackElement, VideoElement } from '../model/elements/types.ts';
import { getDisplayTracks } from '../model/project/scene-tracks.ts';
import type { MediaAsset } from '../model/project/types.ts';
import { type ClipJob, useToolRuns } from './tool-runs.ts';

export interface ClipToolInput {
  readonly editor: Editor;
  readonly element: TrackElement;
  readonly mediaFile: File | undefined;
}

export const isFilm = (element: TrackElement): element is VideoElement =>
  element.type === 'video' && Boolean(element.mediaId);

export type ClipSource = Pick<MediaAsset, 'file' | 'firstTimestamp'>;

/** The clip's file as decoders need it; none when it is gone. */
export function sourceOf({ editor, element, mediaFile }: ClipToolInput): ClipSource | undefined {
  const asset = findMediaAsset({ element, mediaAssets: editor.media.getAssets() });
  return mediaFile && { file: mediaFile, firstTimestamp: asset?.firstTimestamp };
}

interface PlacedClip {
  readonly trackId: string;
  readonly element: RetimableElement;
}

/**
 * Runs a tool that first measures a clip and then edits by what it found. The user works on meanwhile, so `apply`
 * gets the clip as it is then, and only if the findings still hold for it.
 */
export async function runClipJob<Findings>(
  input: ClipToolInput & {
    job: ClipJob;
    /** Null when it has told the user why there is nothing. */
    measure(source: ClipSource | undefined): Promise<Findings | null>;
    apply(findings: Findings, clip: PlacedClip): void;
  },
): Promise<void> {
  const { job, editor, element, measure, apply } = input;
  if (!canElementHaveAudio(element)) return;
  if (useToolRuns.getState().job) return void toast.info('하던 작업이 끝난 뒤에 다시 눌러 주세요');
  const isSameProject = rememberOpen(editor, 'project');
  useToolRuns.setState({ job });
  try {
    const findings = await holdPage(() => measure(sourceOf(input)));
    if (findings === null) return;
    const clip = isSameProject() && findUnchanged(editor, element);
    if (clip) apply(findings, clip);
    else toast.error('클립이 바뀌었어요 — 다시 해 보세요');
  } finally {
    useToolRuns.setState({ job: null });
  }
}

const whatIsPlayed = (clip: RetimableElement) => [
  ...[clip.duration, clip.trimStart, clip.trimEnd, clip.retime?.rate ?? 1, clip.reversed ?? false],
  clip.type === 'video' && clip.freezeSourceTime,
];

function findUnchanged({ scenes }: Editor, before: RetimableElement): PlacedClip | null {
  const scene = scenes.getActiveSceneOrNull();
  for (const track of scene ? getDisplayTracks(scene) : []) {
    const element = track.elements.find(({ id }) => id === before.id);
    if (element && canElementHaveAudio(element) && isEqual(whatIsPlayed(element), whatIsPlayed(before))) {
      return { trackId: track.id, element };
    }
  }
  return null;
}
