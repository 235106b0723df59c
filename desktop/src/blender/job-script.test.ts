/** The job script in the real Blender. Each job takes seconds, so each shows several things. */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import sharp from 'sharp';
import { describe, test } from 'vitest';
import { findProgram } from '../../../tools/chromium.mjs';
import { newFolder, writeTree } from '../testing.ts';
import { BOX_OBJ, type Files, startEngine } from './testing.ts';

const blender = findProgram('blender');
const run = async (files: Files, settings?: object) =>
  (await startEngine({ env: { TAVO_BLENDER_EXE: blender } })).run(files, settings);

const ORANGE = [200, 100, 50];
const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: `rgb(${ORANGE})` } });
const orange = await picture(4, 4).png().toBuffer();

/** The colour that most of a picture has, black aside. */
async function mainColour(file: Uint8Array | undefined): Promise<number[]> {
  const pixels = await sharp(file).removeAlpha().raw().toBuffer();
  const counts = new Map<number, number>([[0, -Infinity]]);
  for (let at = 0; at < pixels.length; at += 3) {
    const colour = pixels.readUIntBE(at, 3);
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  const [[main = 0] = []] = [...counts].sort(([, a], [, b]) => b - a);
  return [main >> 16, (main >> 8) & 255, main & 255];
}
const distance = (a: number[], b: number[]) =>
  Math.max(...a.map((value, at) => Math.abs(value - (b[at] ?? 0))));

/** One triangle of size 1, with whatever else the test needs. */
function gltf(more: object, uri?: string): string {
  const numbers = [0, 0, 0, 1, 0, 0, 0, 1, 0, /* times */ 0, 1, /* scales */ 1, 1, 1, 1, 1, 1];
  const data = Buffer.from(Float32Array.from(numbers).buffer);
  const floats = { bufferView: 0, componentType: 5126 };
  return JSON.stringify({
    asset: { version: '2.0' },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    materials: [{}],
    buffers: [
      {
        byteLength: data.length,
        uri: uri ?? `data:application/octet-stream;base64,${data.toString('base64')}`,
      },
    ],
    bufferViews: [{ buffer: 0, byteLength: data.length }],
    accessors: [
      { ...floats, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] },
      { ...floats, byteOffset: 36, count: 2, type: 'SCALAR', min: [0], max: [1] },
      { ...floats, byteOffset: 44, count: 2, type: 'VEC3' },
    ],
    ...more,
  });
}

const textured = (uri: string) => ({
  images: [{ uri }],
  textures: [{ source: 0 }],
  materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
});

const texturedObj = (...libraries: string[]) =>
  `${libraries.map((name) => `mtllib ${name}\n`).join('')}v 0 0 0\nv 1 0 0\nv 0 1 0\nv 1 1 1\n` +
  'vt 0.25 0.25\nvt 0.5 0.25\nvt 0.25 0.5\nusemtl one\nf 1/1 2/2 3/3\nusemtl two\nf 2/1 4/2 3/3\n';

const outside = writeTree(newFolder(), {
  'private.png': orange,
  'private.bin': Buffer.alloc(68, 1),
  'private.mtl': 'newmtl two\nNs 123\n',
});

/** Blender, for whom the job's folder lies on a disk that has just room for the model. */
const onSmallDisk = join(
  writeTree(newFolder(), {
    blender: `#!/bin/sh
PATH=$(dirname '${blender}'):$PATH # for the Python that it takes for its own
[ -d in ] || exec '${blender}' "$@"
exec unshare -rm sh -c '
  mount -t tmpfs -o size=200k none /mnt && cp -r in out job.json /mnt && mount --bind /mnt "$PWD" && cd "$PWD" && exec "$@"
' sh '${blender}' "$@"`,
  }),
  'blender',
);
const mayMount = spawnSync('unshare', ['-rm', 'mount', '-t', 'tmpfs', 'none', '/mnt']).status === 0;

describe.runIf(blender).concurrent('the job script', () => {
  test('scales, turns and grounds a model', async ({ expect }) => {
    const transform = { scale: '2', rotate_x: '90', origin: 'bottom_center' };
    const job = await run({ 'box.obj': BOX_OBJ }, { transform, export: { format: 'stl' } });
    expect(job.result).toMatchObject({ files: ['box.stl'], stats: { dims: [2, 4, 6], after: { tris: 12 } } });
    expect(job.lines).toContain('info: 크기 ×2 · X 90° · Z 0° · 원점 bottom_center');
    const stl = await job.out();
    const heights = Array.from({ length: 12 }, (_, face) => stl.readFloatLE(84 + face * 50 + 20));
    expect([stl.length, Math.min(...heights), Math.max(...heights)]).toEqual([
      684,
      expect.closeTo(0),
      expect.closeTo(6),
    ]);
  });

  test('scales a keyed model by a parent above its keys, and refuses to unwrap it', async ({ expect }) => {
    const channels = [{ sampler: 0, target: { node: 0, path: 'scale' } }];
    const files = { 'a.gltf': gltf({ animations: [{ channels, samplers: [{ input: 1, output: 2 }] }] }) };
    const glb = await (await run(files, { transform: { scale: 2 } })).out();
    const { nodes, scenes, animations } = JSON.parse(String(glb.subarray(20, 20 + glb.readUInt32LE(12))));
    expect(nodes[scenes[0].nodes[0]]).toMatchObject({
      scale: [2, 2, 2],
      children: [animations[0].channels[0].target.node],
    });
    expect((await run(files, { uv: { enabled: true } })).error).toContain('뼈대·애니메이션이 있는 모델은');
  });

  test('finds textures by name, takes nothing from outside the job, and keeps the UVs that they need', async ({
    expect,
  }) => {
    const job = await run(
      {
        'a.obj': texturedObj('materials/a.mtl', `../../../../../../../../..${outside}/private.mtl`),
        'a.mtl': `newmtl one\nmap_Kd D:\\art\\WOOD.png\nmap_Ks ${join(outside, 'private.png')}\n`,
        'wood.png': orange,
      },
      { uv: { enabled: true }, export: { format: 'obj' } },
    );
    expect(job.result?.files).toEqual(['a.obj', 'a.mtl', 'wood.png']);
    expect(job.lines).toContain('warn: 찾지 못한 텍스처 1개: private.png');
    expect(String(await job.out('a.mtl'))).not.toMatch(/Ns 12[23]|private/);
    expect(String(await job.out())).toContain('vt 0.500000 0.250000');
  });

  // Without ";base64," the importer takes the second for a path.
  test.for(['', 'data:'])('opens no "%s…" file outside the job', async (scheme, { expect }) => {
    const address = (name: string) => encodeURI(`${scheme}/../../../../../../../../../..${outside}/${name}`);
    const buffer = await run({ 'a.gltf': gltf({}, address('private.bin')) });
    expect(buffer.error).toMatch(/^a\.gltf 을\(를\) 불러오지 못했어요 — 함께 쓰는 \.bin/);
    const image = await run(
      { 'a.gltf': gltf(textured(address('private.png'))) },
      { export: { format: 'obj' } },
    );
    expect(image.result?.files).toEqual(['a.obj', 'a.mtl']);
    expect(image.lines).toContain('warn: 찾지 못한 텍스처 1개: private.png');
  });

  test('finds files whose Korean names were written on a Mac, and gets past a broken texture', async ({
    expect,
  }) => {
    const name = (extension: string) => `가구.${extension}`.normalize('NFD');
    const scene = JSON.parse(gltf({}));
    const buffer = Buffer.from(scene.buffers[0].uri.split(',')[1], 'base64');
    expect((await run({ 'a.gltf': gltf({}, name('bin')), [name('bin')]: buffer })).state).toBe('done');
    const material = 'newmtl one\nNs 123\nmap_Kd empty.png\n';
    const job = await run(
      { 'a.obj': texturedObj(name('mtl')), [name('mtl')]: material, 'empty.png': '' },
      { textures: { max_size: 512 }, export: { format: 'obj' } },
    );
    expect(job.lines).toContain('warn: 텍스처 empty.png 를 읽지 못해 줄이지 않았어요');
    expect(String(await job.out('a.mtl'))).toContain('Ns 123');
  });

  test('finds files whose Korean names are written as on Windows, or begin with a blank', async ({
    expect,
  }) => {
    const wood = '\xb3\xaa\xb9\xab'; // 나무 in the code page of Korean Windows
    const [knife, key] = ['\xc4\xae', '\xc5\xb0']; // 칼 and 키, which could be UTF-8 as well
    const job = await run(
      {
        'a.obj': Buffer.from(texturedObj(` ${wood}.mtl`, `${knife}.mtl`).replace('one', wood), 'latin1'),
        ' 나무.mtl': Buffer.from(`newmtl ${wood}\nmap_Kd D:\\${wood}\\${wood}.png\n`, 'latin1'),
        '나무.png': orange,
        '칼.mtl': Buffer.from(`newmtl two\nmap_Kd ${key}.png\n`, 'latin1'),
        '키.png': orange,
      },
      { export: { format: 'obj' } },
    );
    expect(job.result?.files).toEqual(['a.obj', 'a.mtl', '나무.png', '키.png']);
    expect(String(await job.out('a.mtl'))).toContain('newmtl 나무');
  });

  test.runIf(mayMount).for(['obj', 'stl', 'glb'])(
    'fails in words when a disk is too full for its %s file',
    async (format, { expect }) => {
      const triangle = (x: number) => `v ${x} 0 0\nv ${x} 1 0\nv ${x} 0 1\nf -1 -2 -3\n`;
      const model = Array.from({ length: 3000 }, (_, x) => triangle(x)).join('');
      const { run } = await startEngine({ env: { TAVO_BLENDER_EXE: onSmallDisk } });
      expect((await run({ 'a.obj': model }, { export: { format } })).error).toContain('디스크 공간이 부족해');
    },
  );

  test('keeps shape, place and texture of a skewed part through FBX', async ({ expect }) => {
    const embedded = textured(`data:image/png;base64,${orange.toString('base64')}`);
    const turned = { mesh: 0, rotation: [0, 0, Math.sin(Math.PI / 8), Math.cos(Math.PI / 8)] };
    const nodes = [{ scale: [3, 1, 1], children: [1] }, turned, { name: 'in no scene' }];
    const model = gltf({ ...embedded, nodes, scene: 0 });
    const fbx = await run(
      { 'a.gltf': model },
      { transform: { scale: 4, rotate_z: 90 }, export: { format: 'fbx' } },
    );
    expect(fbx.result).toMatchObject({ stats: { dims: [0, 16.9706, 2.8284] } });
    const obj = await run({ 'a.fbx': await fbx.out() }, { uv: { enabled: true }, export: { format: 'obj' } });
    expect(obj.result).toMatchObject({ stats: { dims: [0, 16.9706, 2.8284] } });
    const texture = obj.result?.files.find((file) => file.endsWith('.png'));
    expect(distance(await mainColour(await obj.out(texture)), ORANGE)).toBeLessThan(3);
  });

  test.for(['junk', 'v 0 0 0\nv 1 0 0\nl 1 2\n'])(
    'refuses a model without faces: %j',
    async (model, { expect }) => {
      expect((await run({ 'a.obj': model })).error).toBe('표시할 메시가 없는 파일이에요');
    },
  );

  test('says of a sheet that voxels leave nothing of it', async ({ expect }) => {
    const sheet = 'v 0 0 -0.01\nv 1 0 -0.01\nv 1 2 -0.01\nv 0 2 -0.01\nf 1 2 3 4\n';
    const remesh = { enabled: true, mode: 'voxel', voxel_detail: 128 };
    expect((await run({ 'a.obj': sheet }, { remesh })).error).toContain('두께 없는 면(판)');
  });

  test('remeshes in quads', async ({ expect }) => {
    const job = await run({ 'box.obj': BOX_OBJ }, { remesh: { enabled: true, target_faces: 500 } });
    expect(job.lines.join('\n')).toMatch(/쿼드 리메시: 면 6 → [3-7]\d\d \(목표 500/);
  });

  test('bakes the colour of metal', async ({ expect }) => {
    const materials = [{ pbrMetallicRoughness: { baseColorFactor: [0.5776, 0.1274, 0.0319, 1] } }];
    const settings = { uv: { enabled: true }, bake: { enabled: true, size: 512 }, export: { format: 'obj' } };
    const job = await run({ 'a.gltf': gltf({ materials }) }, settings);
    expect(job.result?.files).toEqual(['a.obj', 'TAVO_basecolor.png', 'a.mtl']);
    expect(distance(await mainColour(await job.out('TAVO_basecolor.png')), ORANGE)).toBeLessThan(3);
  });

  test('remeshes, and bakes the old shape into a normal map', async ({ expect }) => {
    const remesh = { enabled: true, mode: 'voxel', voxel_detail: 16 };
    const job = await run(
      { 'box.obj': BOX_OBJ },
      { remesh, bake: { enabled: true, size: 512 }, export: { format: 'obj' } },
    );
    expect(job.lines.join('\n')).toMatch(/보셀 리메시: 면 6 → \d{3} \(보셀 크기 0\.23385\)/);
    expect(distance(await mainColour(await job.out('TAVO_normal.png')), [128, 128, 255])).toBeLessThan(3);
  });

  test('shrinks a texture of 16 bits without darkening it, and packs it into USDZ', async ({ expect }) => {
    const deep = await picture(1024, 256).toColourspace('rgb16').png().toBuffer();
    const job = await run(
      { 'a.obj': texturedObj('a.mtl'), 'a.mtl': 'newmtl one\nmap_Kd deep.png\n', 'deep.png': deep },
      { textures: { max_size: 512 }, export: { format: 'usdz' } },
    );
    expect(job.lines).toContain('info: 텍스처 deep.png: 1024×256 → 512×128');
    const [, texture] = Object.values(unzipSync(await job.out()));
    expect((await sharp(texture).metadata()).width).toBe(512);
    expect(distance(await mainColour(texture), ORANGE)).toBeLessThan(3);
  });
});
