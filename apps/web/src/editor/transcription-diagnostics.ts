import { timelineHasAudio } from '../audio/clips.ts';
import type { DiagnosticsManager } from './managers/diagnostics-manager.ts';

export const TRANSCRIPTION_DIAGNOSTICS_SCOPE = 'transcription';

export const registerTranscriptionDiagnostics = (input: { diagnostics: DiagnosticsManager }): void =>
  input.diagnostics.register({
    id: 'transcription.no_audio',
    scope: TRANSCRIPTION_DIAGNOSTICS_SCOPE,
    severity: 'caution',
    message: 'No audio detected. Add a clip with audio to the timeline first.',
    check: ({ scenes, media }) => {
      const tracks = scenes.getActiveSceneOrNull()?.tracks;
      return tracks !== undefined && !timelineHasAudio({ tracks, mediaAssets: media.getAssets() });
    },
  });
