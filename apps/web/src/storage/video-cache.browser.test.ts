/*
 * Runs `VideoCache` against real decoders in a browser, on generated films whose pictures carry
 * their frame number. Most tests ask for a time and compare the number read from the picture with
 * the frame due then; others look at the counts of decoders and the bytes kept. One film is shared
 * by many tests, while each test gets a fresh cache.
 */
import { afterEach, beforeAll, describe, expect, it } from 'vitest';
import { filmFile, readNumber, repack, soundFile, toneBuffer } from '../../testing/media.ts';
import { VideoCache } from './video-cache.ts';

let film: File;
let cache = new VideoCache();
const FPS = 25;

beforeAll(async () => {
  // 150 frames at 25 a second last 6 seconds and are numbered 0 to 149.
  film = await filmFile({ frames: 150, fps: FPS, keyFrameInterval: 1 });
});

afterEach(() => {
  cache.clearAll();
  // Also undoes the smaller limit that one test sets.
  cache = new VideoCache();
});

/**
 * All reads go out under one requester, so they share a decoder and its position. `cache` is
 * looked up at each call, because it is replaced between tests.
 */
const readerOf =
  (file = film) =>
  async (time: number) => {
    const frame = await cache.getFrameAt({ mediaId: 'film', file, time, requesterId: 'clip' });
    return frame && readNumber(frame.canvas);
  };

describe('the frame cache', () => {
  it('reads a small film that names no colours as players do', async () => {
    const draw = (context: OffscreenCanvasRenderingContext2D) => {
      context.fillStyle = 'rgb(0 187 0)';
      context.fillRect(0, 0, 2000, 2000);
    };
    const greenOf = async (height: number) => {
      const file = await repack(await filmFile({ frames: 1, codec: 'vp8', height, draw }), {});
      const frame = await cache.getFrameAt({ mediaId: 'film', file, time: 0 });
      // Takes the green channel of a single pixel; a missing frame counts as 0.
      return frame?.canvas.getContext('2d')?.getImageData(9, 9, 1, 1).data[1] ?? 0;
    };
    // The same numbers in both files: as BT.601 they are a brighter green.
    expect((await greenOf(718)) - (await greenOf(720))).toBeGreaterThan(20);
  });

  it('shows each frame from its start until the next one begins, forwards, in jumps and past the end', async () => {
    const read = readerOf();
    // Holds single steps, a repeat, jumps ahead and back, a return to the start and the last
    // frame.
    const frames = [0, 1, 2, 3, 3, 10, 11, 140, 20, 21, 0, 149];
    for (const frame of frames) {
      expect(await read(frame / FPS)).toBe(frame);
      // Frame 3 begins at 0.12 s and frame 4 at 0.16 s, so 0.156 s must still show frame 3.
      expect(await read((frame + 0.9) / FPS)).toBe(frame);
    }
    // Far beyond the 6 seconds, and asked twice, so that the second read starts with the reader
    // already at the end.
    expect(await read(60)).toBe(149);
    expect(await read(60)).toBe(149);
  });

  it.each(['avc', 'vp8'] as const)(
    'reads %s backwards from kept frames, with jumps and steps ahead',
    async (codec) => {
      const file = await filmFile({ frames: 150, fps: 30, codec, keyFrameInterval: 3 });
      const downwards = Array.from({ length: 150 }, (_, step) => 149 - step);
      // Goes from 149 down to 0 with each frame asked for twice, then jumps about and steps ahead,
      // all while the reader says that it goes backwards.
      const frames = [...downwards.flatMap((frame) => [frame, frame]), 0, 100, 101, 102, 97, 20, 15, 140];
      const shown = [];
      for (const frame of frames) {
        const found = await cache.getFrameAt({ mediaId: 'film', file, time: frame / 30, isBackwards: true });
        shown.push(found?.videoFrame && readNumber(found.videoFrame));
        // Also after a jump ahead, from where it will play backwards.
        if (frame === 100) expect(cache.getRewindBytes()).toBeGreaterThan(0);
      }
      expect(shown).toEqual(frames);
    },
  );

  it('keeps all who read backwards within one limit', async () => {
    // Far below the default of 280e6, so that the readers have to share scarce room.
    const rewindBytes = 3e6;
    cache = new VideoCache({ rewindBytes });
    const readers = ['a', 'b', 'c'];
    // Frame 59 is read by `a` alone, 58 by `a` and `b`, and from 57 on by all three, so each share
    // shrinks while frames are already kept.
    for (let frame = 59; frame > 20; frame--) {
      // They join one after the other.
      for (const requesterId of readers.slice(0, 60 - frame)) {
        const found = await cache.getFrameAt({
          mediaId: 'film',
          file: film,
          time: frame / FPS,
          requesterId,
          isBackwards: true,
        });
        expect(found?.timestamp).toBeCloseTo(frame / FPS);
        expect(cache.getRewindBytes()).toBeLessThanOrEqual(rewindBytes);
      }
    }
  });

  it('finds every frame of a film whose times are whole milliseconds', async () => {
    const file = await filmFile({ frames: 30, fps: 30, codec: 'vp8' });
    const read = readerOf(file);
    // Frame 2 is asked for at 0.0667 s, but in whole milliseconds it begins at 0.067 s, slightly
    // later; it must be found all the same.
    for (let frame = 0; frame < 30; frame++) expect(await read(frame / 30)).toBe(frame);
  });

  it('stays on a frame through a gap', async () => {
    const file = await filmFile({ frames: 4, timestamps: [0, 0.1, 2.5, 2.6] });
    const read = readerOf(file);
    // 0.5 s and 2.4 s both lie between the starts at 0.1 s and 2.5 s, so frame 1 stays.
    expect([await read(0.05), await read(0.5), await read(2.4), await read(2.5)]).toEqual([0, 1, 1, 2]);
  });

  it('decodes only the first and the last of many waiting requests', async () => {
    const read = readerOf();
    // The requests for 3 s and 4 s are overtaken while they wait and get the first picture, frame
    // 0. The last is decoded: 5 s at 25 a second is frame 125.
    expect(await Promise.all([read(0), read(3), read(4), read(5)])).toEqual([0, 0, 0, 125]);
  });

  it('gives each reader frames of its own, which stay until the next but one', async () => {
    const frameOf = (requesterId: string, frame: number) =>
      cache.getFrameAt({ mediaId: 'film', file: film, time: frame / FPS, requesterId });
    const [a, b] = await Promise.all([frameOf('a', 10), frameOf('b', 60)]);
    await Promise.all([frameOf('a', 11), frameOf('b', 61)]);
    // Read only after both readers have moved on by one frame: the earlier pictures must still be
    // intact then.
    const numbers = [a, b].map((frame) => frame?.videoFrame && readNumber(frame.videoFrame));
    expect(numbers).toEqual([10, 60]);
    expect(cache.getStats()).toEqual({ totalSinks: 2, activeSinks: 2, cachedFrames: 2 });
    cache.clearVideo({ mediaId: 'film' });
    expect(cache.getStats().totalSinks).toBe(0);
    // Clearing a film doesn't bar it: the next request opens it anew, and 1 s is frame 25.
    expect(await readerOf()(1)).toBe(25);
  });

  it('lets decoders rest that a dragged playhead has left, and the frames of both are right', async () => {
    const frameOf = async (clip: number) => {
      const time = (clip * 5) / FPS;
      const frame = await cache.getFrameAt({
        mediaId: 'film',
        file: film,
        time,
        requesterId: `clip ${clip}`,
      });
      return frame?.videoFrame && readNumber(frame.videoFrame);
    };
    const clips = Array.from({ length: 20 }, (_, clip) => clip);
    const numbers = clips.map((clip) => clip * 5);
    // All 20 wait at the same time, and a decoder that is awaited isn't put to rest, so all stay
    // active.
    expect(await Promise.all(clips.map(frameOf))).toEqual(numbers);
    expect(cache.getStats().activeSinks).toBe(20);
    // Longer than the 500 ms after which a decoder counts as left.
    await new Promise((resolve) => setTimeout(resolve, 600));
    expect(await frameOf(20)).toBe(100);
    // The request for a new clip keeps 15 of the 20 decoders and adds its own, which makes 16.
    expect(cache.getStats().activeSinks).toBe(16);
    // Lanes at rest must start decoding again and find their frames.
    expect(await Promise.all(clips.map(frameOf))).toEqual(numbers);
  });

  it('moves on to the copy of a film that takes the place of the imported file', async () => {
    // Same bytes but another object; the cache compares files by identity, so it opens this one
    // anew.
    const copy = new File([film], 'copy');
    expect(await readerOf(film)(1)).toBe(25);
    expect(await readerOf(copy)(2)).toBe(50);
    // The reader of the replaced file is closed, not kept beside the new one.
    expect(cache.getStats().totalSinks).toBe(1);
  });

  it('says why a file shows nothing, each time it is asked', async () => {
    const file = await soundFile(toneBuffer({ frequencies: [440] }));
    const read = readerOf(file);
    await expect(read(0)).rejects.toThrow('No video track found');
    // A failed opening is forgotten, so the second request tries again and meets the same error.
    await expect(read(0)).rejects.toThrow('No video track found');
  });
});
