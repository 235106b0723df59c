/*
 * Checks the effects registry, the helpers that tell effect ids apart, and the passes that a blur
 * resolves to. The defaults are registered once while the module loads, because the lookups below
 * read that shared registry. The pass cases go through a small helper that varies only type, size
 * and intensity.
 */
import { describe, expect, it } from 'vitest';
import { isPresetEffectType, presetIdFromEffectType } from './catalog-ids.ts';
import { isTavoClipEffect } from './clip-effects.ts';
import {
  buildDefaultEffectInstance,
  effectsRegistry,
  registerDefaultEffects,
  resolveEffectPasses,
} from './registry.ts';

registerDefaultEffects();

const passesOf = (type: string, width: number, height: number, intensity: number | string) =>
  resolveEffectPasses({ definition: effectsRegistry.get(type), effectParams: { intensity }, width, height });

describe('the effects registry', () => {
  // The second registration must change nothing, since keys already present are skipped. Order
  // counts as well: the blur first, then the clip effects as their table lists them.
  it('lists blur and the twelve clip effects, however often they are registered', () => {
    const before = effectsRegistry.getAll();
    registerDefaultEffects();
    expect(effectsRegistry.getAll()).toEqual(before);
    expect(before.map(({ type }) => type)).toEqual(
      'blur tavo-invert tavo-grayscale tavo-sepia tavo-tint tavo-posterize tavo-color-pass tavo-mirror tavo-rounded tavo-rgb-split tavo-strobe tavo-magnify tavo-glow'.split(
        ' ',
      ),
    );
  });

  it('builds instances with their defaults', () => {
    const tint = buildDefaultEffectInstance({ effectType: 'tavo-tint' });
    expect(tint).toMatchObject({
      enabled: true,
      params: { black: '#1b1f5a', white: '#ffd9a0', amount: 100 },
    });
    // Equal parameters do not make equal instances: each call draws a new id.
    expect(tint.id).not.toBe(buildDefaultEffectInstance({ effectType: 'tavo-tint' }).id);
    expect(() => buildDefaultEffectInstance({ effectType: 'none' })).toThrow('Unknown effect: none');
  });

  it('tells the kinds of effect ids apart', () => {
    expect(
      ['tavo-glow', 'blur', 'anim:fade-in'].map((effectType) => isTavoClipEffect({ effectType })),
    ).toEqual([true, false, false]);
    expect(isPresetEffectType({ effectType: 'blur' })).toBe(false);
    expect(presetIdFromEffectType({ effectType: 'anim:fade-in' })).toBe('fade-in');
  });
});

describe('blur passes', () => {
  // At 3840 × 2160, intensity 100 gives a sigma of 100 / 5 × 3840 / 1920 = 40, which still fits
  // one pair, with a step of 40 / 10 = 4. At 7680 × 4320 sigma is 80, so (80 / 40)² = 4 pairs are
  // made, each of 80 / √4 = 40. The text '20' is converted to a number first.
  it.each([
    [1920, 1080, 15, 1, 3, 1],
    [1920, 1080, '20', 1, 4, 1],
    [3840, 2160, 100, 1, 40, 4],
    [7680, 4320, 100, 4, 40, 4],
  ])('%d × %d at %s: %d pairs of sigma %d', (width, height, intensity, pairs, u_sigma, u_step) => {
    const passes = passesOf('blur', width, height, intensity);
    expect(passes).toHaveLength(2 * pairs);
    expect(passes.slice(0, 2)).toEqual([
      { shader: 'gaussian-blur', uniforms: { u_sigma, u_step, u_direction: [1, 0] } },
      { shader: 'gaussian-blur', uniforms: { u_sigma, u_step, u_direction: [0, 1] } },
    ]);
  });

  // Intensity 0 gives a sigma of 0, below the 0.001 floor. 'strong' becomes NaN, which fails the
  // same `>=` comparison and so ends in an empty list too.
  it.each([0, 'strong'])('are left out at %s', (intensity) => {
    expect(passesOf('blur', 1920, 1080, intensity)).toEqual([]);
  });

  it('are left out for effects drawn on a 2D canvas', () => {
    expect(passesOf('tavo-sepia', 1920, 1080, 15)).toEqual([]);
  });
});
