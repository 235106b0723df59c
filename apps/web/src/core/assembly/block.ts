/**
 * The one block of memory that callers and this module share. Whoever calls fills it, calls, and reads it at once:
 * the next call starts at its beginning again.
 */
export const BLOCK: usize = (__heap_base + 15) & ~15;

/** Makes the block at least so long and tells where it begins. A growing memory ends all views of it. */
export function reserve(byteLength: usize): usize {
  const missing = <i64>(BLOCK + byteLength) - (<i64>memory.size() << 16);
  if (missing > 0 && memory.grow(<i32>((missing + 0xffff) >> 16)) < 0) abort('out of memory');
  return BLOCK;
}
