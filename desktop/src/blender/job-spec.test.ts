/*
 * Pins down how a posted request becomes a job's settings. The cases for safeName cover names no
 * file may bear, while those for validateSpec go through check, which completes a valid request
 * for an uploaded model and lets each case replace parts of it. Accepted requests are compared
 * with the settings read from them, refused ones with the message the user gets.
 */
import { expect, test } from 'vitest';
import { safeName, validateSpec } from './job-spec.ts';

/**
 * The spread is shallow: a case that gives `export` or `transform` replaces that whole group, so
 * `export: {}` also takes the format away.
 */
const check = (settings: object) =>
  validateSpec({ main: 'chair.fbx', export: { format: 'glb' }, ...settings }, ['chair.fbx', 'wood.png']);

// The last name has 121 characters: 117 letters and ".png".
test.each([
  'con.obj',
  'LPT0.png',
  'Nul',
  'con .obj',
  'a.',
  '.hidden.png',
  'a:b.png',
  '../a.png',
  `${'a'.repeat(117)}.png`,
])('no file may be called %s', (name) => expect(safeName(name)).toBe(''));

// NFD splits each Hangul syllable into its letters, so without composing, the two texts would
// differ though they look alike.
test('a name is composed, however the system wrote it', () => {
  expect(safeName('모델.GLB'.normalize('NFD'))).toBe('모델.GLB');
});

// A rotation of 45 is not among the choices and becomes 0, and the text 'true' does not switch a
// step on.
test('what is left out has its default, and what is unknown is dropped', () => {
  expect(
    check({ script: 'import os', transform: { rotate_x: 45, code: 1 }, uv: { enabled: 'true' } }),
  ).toEqual({
    main: 'chair.fbx',
    transform: { scale: 1, rotate_x: 0, rotate_z: 0, origin: 'keep' },
    textures: { max_size: 0 },
    remesh: { enabled: false, mode: 'quad', target_faces: 20_000, voxel_detail: 256 },
    uv: { enabled: false, angle_limit: 66, margin: 0.01 },
    bake: { enabled: false, size: 2048, normal: true, device: 'auto' },
    export: { format: 'glb', name: 'chair' },
  });
});

// In the case with 79 letters, the stem has 81 characters; cutting it to 80 leaves a blank at the
// end, which is then trimmed.
test.each([
  [{ transform: { scale: '2.5', rotate_z: '270' } }, { transform: { scale: 2.5, rotate_z: 270 } }],
  [
    { remesh: { enabled: true, target_faces: 1234.6 } },
    { remesh: { target_faces: 1235 }, uv: { enabled: true } },
  ],
  [{ export: { format: 'obj', name: 'chair.final.glb' } }, { export: { name: 'chair.final' } }],
  [{ export: { format: 'obj', name: 'a'.repeat(100) } }, { export: { name: 'a'.repeat(80) } }],
  [{ export: { format: 'obj', name: ' 의자 . .obj' } }, { export: { name: '의자' } }],
  [{ export: { format: 'obj', name: `${'a'.repeat(79)} b.obj` } }, { export: { name: 'a'.repeat(79) } }],
  [{ export: { format: 'obj', name: '../up' } }, { export: { name: 'chair' } }],
])('%j is read as %j', (settings, read) => expect(check(settings)).toMatchObject(read));

// toThrow looks for the text within the message, so the beginning of a longer one is enough.
test.each([
  [{ main: 'other.glb' }, '모델 파일을 먼저 올려 주세요'],
  [{ main: 'wood.png' }, '모델 파일은 glb · gltf · fbx · obj · stl 이어야 합니다'],
  [{ transform: { scale: 0 } }, '크기 배율 값은 0.0001~10000 사이여야 합니다'],
  [{ uv: { margin: 'wide' } }, 'UV 여백 값은 0~0.1 사이여야 합니다'],
  [{ export: {} }, '내보낼 형식을 골라 주세요'],
  [{ bake: { enabled: true } }, '텍스처 굽기는 리메시나 UV 펼치기와 함께만 할 수 있어요'],
])('%j is refused', (settings, reason) => expect(() => check(settings)).toThrow(reason));
