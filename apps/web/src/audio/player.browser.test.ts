import { afterEach, expect, it, vi } from 'vitest';
import { key } from '../../testing/keyframes.ts';
import { soundFile, toneBuffer } from '../../testing/media.ts';
import { buildEmptyTrack, buildMainTrack } from '../model/project/tracks.ts';
import { collectAudioClips } from './clips.ts';
import { mixTimeline } from './mixdown.ts';
import { TimelinePlayer } from './player.ts';
import { soundOfBuffer } from './sound-source.ts';

const SECOND = 120000;
const RATE = 44100;
const STEP = 0.25;

afterEach(() => vi.unstubAllGlobals());

const scale = () => toneBuffer({ frequencies: [200, 400, 600, 800], sampleRate: 32000 });

async function sceneOf(fields: object) {
  const file = await soundFile(scale(), 'scale');
  const clip = { id: 'a', name: 'scale', type: 'audio', sourceType: 'upload', mediaId: 'scale' } as const;
  const span = { startTime: 0, duration: 4 * SECOND, trimStart: 0, trimEnd: 0, params: {} };
  const track = {
    ...buildEmptyTrack({ id: 't', type: 'audio' }),
    elements: [{ ...clip, ...span, ...fields }],
  };
  const mediaAssets = [{ id: 'scale', name: 'scale', type: 'audio', file, url: 'blob:' } as const];
  return { tracks: { overlay: [], main: buildMainTrack(), audio: [track] }, mediaAssets };
}

function playOffline(seconds: number): OfflineAudioContext {
  const context = new OfflineAudioContext(2, seconds * RATE, RATE);
  Object.defineProperty(context, 'state', { value: 'running' });
  vi.stubGlobal('AudioContext', function sameContext() {
    return context;
  });
  return context;
}

/** Plays on a clock that stands still while the player works, and gives what the loudspeakers would. */
async function play({
  scene,
  from,
  seconds,
}: {
  scene: Awaited<ReturnType<typeof sceneOf>>;
  from: number;
  seconds: number;
}) {
  const context = playOffline(seconds);
  const player = new TimelinePlayer({ volume: 1 });
  // Decoded already: this clock would not wait for a worker on a busy machine.
  const clips = collectAudioClips(scene).map((clip) => ({
    ...clip,
    open: async () => soundOfBuffer(scale()),
  }));
  await player.start({ clips, position: () => from });
  const pause = async (time: number): Promise<void> => {
    if (time >= seconds) return;
    await context.suspend(time);
    await new Promise((resolve) => setTimeout(resolve, 120));
    void pause(time + STEP);
    await context.resume();
  };
  void pause(0);
  const heard = await context.startRendering();
  player.stop();
  return heard.getChannelData(0);
}

it.each([
  ['a plain clip', 1.4, {}],
  [
    'a clip with volume keys',
    1.4,
    {
      animations: {
        volume: {
          keys: [key(0, -20), key(4 * SECOND, 0)],
        },
      },
    },
  ],
  ['a faster clip at its own pitch', 0, { duration: 2 * SECOND, retime: { rate: 2, maintainPitch: true } }],
  ['a reversed clip', 1.4, { reversed: true }],
  ['a clip that begins later', 0, { startTime: 0.7 * SECOND }],
])('plays %s as it is exported', async (_name, from, fields) => {
  const scene = await sceneOf(fields);
  const seconds = 1.5;
  const mixed = await mixTimeline({ ...scene, duration: 5 * SECOND });
  const heard = await play({ scene, from, seconds });
  const expected = mixed.buffer?.getChannelData(0).subarray(from * RATE) ?? [];
  // The limiter at the end of the chain delays all sound by a few milliseconds, and lifts it a little.
  const differenceAt = (delay: number) => {
    let [square, product, own] = [0, 0, 0];
    for (let index = 0.1 * RATE; index < heard.length; index++) {
      const [is, should] = [heard[index] as number, expected[index - delay] as number];
      square += should * should;
      product += is * should;
      own += is * is;
    }
    return 1 - product / Math.sqrt(square * own);
  };
  const differences = Array.from({ length: 600 }, (_, delay) => differenceAt(delay));
  expect(Math.min(...differences)).toBeLessThan(1e-4);
});

it('leaves a muted track silent, whatever its volume keys say', async () => {
  const scene = await sceneOf({ animations: { volume: { keys: [key(0, -20), key(SECOND, 0)] } } });
  const audio = scene.tracks.audio.map((track) => ({ ...track, muted: true }));
  const heard = await play({ scene: { ...scene, tracks: { ...scene.tracks, audio } }, from: 0, seconds: 1 });
  expect(heard.every((sample) => sample === 0)).toBe(true);
});

it.each([false, true])('tries a source again that failed the last time (reversed: %s)', async (reversed) => {
  playOffline(1);
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const open = vi.fn(async () => soundOfBuffer(scale())).mockRejectedValueOnce(new Error('offline'));
  const clips = collectAudioClips(await sceneOf({ reversed })).map((clip) => ({ ...clip, open }));
  const player = new TimelinePlayer({ volume: 1 });
  await player.start({ clips, position: () => 0 });
  await vi.waitFor(() => expect(warn).toHaveBeenCalled());
  warn.mockRestore();
  await player.start({ clips, position: () => 0 });
  player.stop();
  expect(open).toHaveBeenCalledTimes(2);
});
