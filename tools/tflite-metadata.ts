/**
 * The face runtime refuses a model that doesn't say how pixels are scaled, and the packaged model doesn't.
 * Both the model and its metadata are FlatBuffers; the numbers below are field numbers of their schemas.
 */
import { Builder, ByteBuffer } from 'flatbuffers';

const MODEL = { version: 0, operatorCodes: 1, subgraphs: 2, buffers: 4, metadata: 6 };
const SCHEMA_VERSION = 3;
const NORMALIZATION_OPTIONS = 1;

/** The model with metadata by which a pixel becomes (x − 127.5) ÷ 127.5. */
export function withPixelRange(model: Uint8Array): Uint8Array {
  // The old file goes in whole, as a run of bytes, and a new root points into it.
  const builder = new Builder();
  builder.prep(16, model.length);
  const start = builder.createByteVector(model) - 4;
  const old = new ByteBuffer(model);
  const root = old.__indirect(0);
  const oldField = (field: number) => old.__indirect(root + old.__offset(root, 4 + 2 * field));

  const oldBuffers = oldField(MODEL.buffers);
  const buffers = Array.from(
    { length: old.readInt32(oldBuffers) },
    (_, index) => start - old.__indirect(oldBuffers + 4 + 4 * index),
  );
  const entry = table(builder, { 0: builder.createString('TFLITE_METADATA') }, () =>
    builder.addFieldInt32(1, buffers.length, 0),
  );
  buffers.push(table(builder, { 0: builder.createByteVector(metadata()) }));

  const fields = {
    [MODEL.operatorCodes]: start - oldField(MODEL.operatorCodes),
    [MODEL.subgraphs]: start - oldField(MODEL.subgraphs),
    [MODEL.buffers]: list(builder, buffers),
    [MODEL.metadata]: list(builder, [entry]),
  };
  builder.finish(
    table(builder, fields, () => builder.addFieldInt32(MODEL.version, SCHEMA_VERSION, 0)),
    'TFL3',
  );
  return builder.asUint8Array();
}

function metadata(): Uint8Array {
  const builder = new Builder();
  builder.startVector(4, 1, 4);
  builder.addFloat32(127.5);
  const half = builder.endVector();
  const meanAndDeviation = table(builder, { 0: half, 1: half });
  const step = table(builder, { 1: meanAndDeviation }, () =>
    builder.addFieldInt8(0, NORMALIZATION_OPTIONS, 0),
  );
  const input = table(builder, { 4: list(builder, [step]) });
  const subgraph = table(builder, { 2: list(builder, [input]) });
  builder.finish(table(builder, { 3: list(builder, [subgraph]) }), 'M001');
  return builder.asUint8Array();
}

function list(builder: Builder, offsets: number[]): number {
  builder.startVector(4, offsets.length, 4);
  for (const offset of offsets.toReversed()) builder.addOffset(offset);
  return builder.endVector();
}

function table(builder: Builder, offsets: Record<number, number>, addNumbers?: () => void): number {
  builder.startObject(8);
  for (const [field, offset] of Object.entries(offsets)) builder.addFieldOffset(Number(field), offset, 0);
  addNumbers?.();
  return builder.endObject();
}
