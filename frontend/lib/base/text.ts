/** Every run of whitespace as one space. */
export const oneLine = (text: string): string => text.replace(/\s+/g, ' ');

export const isHttpUrl = (value: unknown): value is string =>
  typeof value === 'string' && /^https?:\/\//i.test(value);

/** The object that a JSON text holds; nothing for any other value, and for what isn't JSON. */
export function parseRecord(json: string | null): Record<string, unknown> | undefined {
  try {
    const value = JSON.parse(json ?? '');
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** Lower-case letters and digits for an id: chance, then the time. */
export const uniqueText = (): string => Math.random().toString(36).slice(2) + Date.now().toString(36);
