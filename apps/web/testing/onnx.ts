/** Writes small ONNX models. A model is a protocol buffer: the numbers here are field numbers of its schema. */

type Bytes = readonly number[];

/**
 * Seven bits to a byte, lowest first; adding 128 says that more follow. 300 gives 300 % 128 + 128
 * = 172, then 2. Takes whole numbers from 0 up.
 */
function varint(value: number): Bytes {
  return value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))];
}

/**
 * The key is the field number times 8 plus the wire type, which is 0 for a varint.
 */
const whole = (field: number, value: number): Bytes => [...varint(field * 8), ...varint(value)];

/**
 * Wire type 2: a length, then that many bytes.
 */
function nested(field: number, ...parts: (Bytes | string)[]): Bytes {
  const content = parts.flatMap((part) =>
    typeof part === 'string' ? [...new TextEncoder().encode(part)] : part,
  );
  // The length counts encoded bytes, not characters, so it is taken after the text is converted.
  return [...varint(field * 8 + 2), ...varint(content.length), ...content];
}

export const TYPE = { float: 1, uint8: 2, int64: 7 };

const constant = (name: string, type: number, shape: readonly number[], data: ArrayBuffer) =>
  nested(
    5,
    ...shape.map((size) => whole(1, size)),
    whole(2, type),
    nested(8, name),
    nested(9, [...new Uint8Array(data)]),
  );

/**
 * The product of `shape` must equal the number of values; nothing here checks it.
 */
export const floats = (name: string, shape: readonly number[], values: readonly number[]) =>
  constant(name, TYPE.float, shape, Float32Array.from(values).buffer);

export const integers = (name: string, values: readonly number[]) =>
  constant(name, TYPE.int64, [values.length], BigInt64Array.from(values, BigInt).buffer);

/** A size that is a name may be any. */
const port = (field: number) => (name: string, type: number, shape: readonly (number | string)[]) => {
  // A named size and a fixed one go into different fields of the same dimension message.
  const sizes = shape.map((size) => nested(1, typeof size === 'string' ? nested(2, size) : whole(1, size)));
  return nested(field, nested(1, name), nested(2, nested(1, whole(1, type), nested(2, ...sizes))));
};
export const input = port(11);
export const output = port(12);

/** `result = operator(operands)` */
export function step(
  result: string,
  operator: string,
  operands: readonly string[],
  attributes: Record<string, number | number[]> = {},
): Bytes {
  // Numbers are written as varints, so attributes must be whole and not negative.
  const settings = Object.entries(attributes).map(([name, value]) =>
    typeof value === 'number'
      ? nested(5, nested(1, name), whole(3, value), whole(20, 2))
      : nested(5, nested(1, name), ...value.map((one) => whole(8, one)), whole(20, 7)),
  );
  return nested(
    1,
    ...operands.map((name) => nested(1, name)),
    nested(2, result),
    nested(4, operator),
    ...settings,
  );
}

/**
 * Parts keep the order given; ONNX wants a step after those whose results it uses.
 */
export const model = (...graph: Bytes[]): Uint8Array<ArrayBuffer> =>
  Uint8Array.from([...whole(1, 8), ...nested(7, nested(2, 'toy'), ...graph), ...nested(8, whole(2, 17))]);
