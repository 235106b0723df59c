import { expect, test } from 'vitest';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import { buildAudioGainAutomation } from './gain.ts';

test('a sound that fades out never rises again, however long it lasts', () => {
  const element = { params: {}, duration: 0 };
  for (let frames = 1; frames < 100; frames++) {
    const toLocalTime = frames / 60;
    const fade = { start: 0, end: Math.round(toLocalTime * TICKS_PER_SECOND), curve: (at: number) => 1 - at };
    const gainRamp = { clipStart: 0, segments: [fade] };
    const gains = buildAudioGainAutomation({ element, fromLocalTime: 0, toLocalTime, gainRamp }).map(
      ({ gain }) => gain,
    );
    expect(gains).toEqual(gains.toSorted((a, b) => b - a));
  }
});
