/** A sticker is named by its provider and the provider's own value, which may hold further colons: "flags:KR". */
interface StickerIdParts {
  readonly providerId: string;
  readonly providerValue: string;
}

export const buildStickerId = ({ providerId, providerValue }: StickerIdParts): string =>
  `${providerId}:${providerValue}`;

export function parseStickerId({ stickerId }: { stickerId: string }): StickerIdParts {
  const id = stickerId.trim();
  if (!id) throw new Error('Sticker ID must be a non-empty string');
  const colon = id.indexOf(':');
  if (colon < 1 || colon === id.length - 1) {
    throw new Error(`Invalid sticker ID format: "${stickerId}". Expected "provider:value".`);
  }
  return { providerId: id.slice(0, colon).trim(), providerValue: id.slice(colon + 1).trim() };
}
