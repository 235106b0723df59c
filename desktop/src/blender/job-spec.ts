/** What a page may ask of a job. Nothing else of its request reaches Blender. */
import { Refusal } from '../server/reply.ts';
import { FORBIDDEN_IN_NAMES, LONGEST_NAME } from '../system/files.ts';

/**
 * Compared with what extOf gives, so entries must be in lower case and without a dot.
 */
export const MODEL_EXT = ['glb', 'gltf', 'fbx', 'obj', 'stl'];
export const SIDE_EXT = 'bin mtl png jpg jpeg webp tga bmp tif tiff dds exr hdr'.split(' ');
export const EXPORT_FMT = ['glb', 'fbx', 'obj', 'stl', 'usdz'];

/**
 * Windows reserves these names even before an extension or blanks: "con .obj" matches,
 * "console.obj" does not.
 */
const DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d) *(\.|$)/i;
/**
 * Takes the last dot and the Latin letters or digits after it: "chair.final.glb" loses ".glb" and
 * keeps ".final".
 */
const EXTENSION = /\.([a-z0-9]+)$/i;
const LONGEST_EXPORT_NAME = 80;

export type JobSpec = ReturnType<typeof validateSpec>;

export const bad = (detail: string) => new Refusal(400, detail);

/** The name, composed, if a file may bear it on every system; else the empty text. */
export function safeName(posted: unknown): string {
  // A missing name becomes the empty text. Composing comes first, so that the length and the later
  // comparison with uploaded names use one form.
  const name = String(posted ?? '').normalize('NFC');
  const isRefused =
    name.length > LONGEST_NAME ||
    name.search(FORBIDDEN_IN_NAMES) >= 0 ||
    /^\.|\.$/.test(name) ||
    DEVICE_NAME.test(name);
  return isRefused ? '' : name;
}

/**
 * The lower-case extension without its dot, or the empty text where there is none.
 */
export const extOf = (name: string): string => EXTENSION.exec(name)?.[1]?.toLowerCase() ?? '';

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The posted value if it is among these, else the first of them. */
const oneOf = <const Value>(posted: unknown, ...values: [Value, ...Value[]]): Value =>
  values.find((value) => value === posted) ?? values[0];

/**
 * Takes numbers and numeric text, so '2.5' gives 2.5. A value out of range is refused, not moved
 * to the nearest limit.
 */
function num(posted: unknown, label: string, min: number, max: number, fallback: number): number {
  // An emptied field counts as left out. Number('') would be 0, which is a valid margin but a
  // refused scale.
  if (posted === undefined || posted === null || posted === '') return fallback;
  const value = Number(posted);
  // NaN fails both comparisons, so text such as 'wide' ends in the refusal below.
  if (value >= min && value <= max) return value;
  throw bad(`${label} 값은 ${min}~${max} 사이여야 합니다`);
}

/**
 * Builds a new object field by field, so unknown fields never get into the spec. Numbers out of
 * range, a wrong main file and a missing format are refused; unknown choices fall back to their
 * defaults.
 */
export function validateSpec(posted: unknown, uploaded: readonly string[]) {
  if (!isRecord(posted)) throw bad('작업 설정이 없습니다');
  const main = safeName(posted.main);
  if (!uploaded.includes(main)) throw bad('모델 파일을 먼저 올려 주세요');
  if (!MODEL_EXT.includes(extOf(main))) throw bad('모델 파일은 glb · gltf · fbx · obj · stl 이어야 합니다');

  // A group that is missing, or is a list or plain value, counts as empty and gets its defaults.
  const group = (name: string) => (isRecord(posted[name]) ? posted[name] : {});
  const [transform, remesh, uv, bake] = [group('transform'), group('remesh'), group('uv'), group('bake')];
  // Number(undefined) is NaN, which equals no choice, so oneOf gives its first value. That is why
  // the default stands first in each list, as 2048 does before 512 for the bake.
  const spec = {
    main,
    transform: {
      scale: num(transform.scale, '크기 배율', 0.0001, 10_000, 1),
      rotate_x: oneOf(Number(transform.rotate_x), 0, 90, -90, 180),
      rotate_z: oneOf(Number(transform.rotate_z), 0, 90, 180, 270),
      origin: oneOf(transform.origin, 'keep', 'bottom_center', 'center'),
    },
    textures: { max_size: oneOf(Number(group('textures').max_size), 0, 512, 1024, 2048, 4096) },
    remesh: {
      enabled: remesh.enabled === true,
      mode: oneOf(remesh.mode, 'quad', 'voxel'),
      target_faces: Math.round(num(remesh.target_faces, '목표 면 수', 500, 500_000, 20_000)),
      voxel_detail: Math.round(num(remesh.voxel_detail, '보셀 세밀도', 16, 1024, 256)),
    },
    uv: {
      // Remeshing removes the old UVs.
      enabled: uv.enabled === true || remesh.enabled === true,
      angle_limit: num(uv.angle_limit, 'UV 각도 한계', 1, 89, 66),
      margin: num(uv.margin, 'UV 여백', 0, 0.1, 0.01),
    },
    bake: {
      enabled: bake.enabled === true,
      size: oneOf(Number(bake.size), 2048, 512, 1024, 4096),
      normal: bake.normal !== false,
      device: oneOf(bake.device, 'auto', 'cpu'),
    },
    export: readExport(group('export'), main),
  };
  // Checked on the finished spec, where uv.enabled already includes remeshing.
  if (spec.bake.enabled && !spec.uv.enabled)
    throw bad('텍스처 굽기는 리메시나 UV 펼치기와 함께만 할 수 있어요');
  return spec;
}

function readExport(posted: Record<string, unknown>, main: string) {
  const format = EXPORT_FMT.find((one) => one === posted.format);
  if (!format) throw bad('내보낼 형식을 골라 주세요 (glb · fbx · obj · stl · usdz)');
  // A refused name such as '../up' falls back to the main file's.  The extension goes before the
  // cut, so it takes up none of the 80 characters. The cut may split a surrogate pair, which
  // toWellFormed repairs, or leave a blank at the end, hence the trimming comes last. A name of
  // blanks alone becomes "model".
  const stem = (safeName(posted.name) || main).replace(EXTENSION, '').slice(0, LONGEST_EXPORT_NAME);
  // No folder on Windows can end like that, and no program reads a library that begins with a blank.
  return { format, name: stem.toWellFormed().replace(/^ +|[ .]+$/g, '') || 'model' };
}
