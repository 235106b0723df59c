export interface StickerItem {
  /** Provider id, ":" and the provider's value. */
  readonly id: string;
  readonly provider: string;
  readonly name: string;
  readonly previewUrl: string;
  readonly metadata: Readonly<Record<string, unknown>>;
}

export interface Paging {
  readonly limit?: number;
  readonly page?: number;
}

/** A source of stickers. */
export interface StickerProvider {
  readonly id: string;
  readonly search: (input: { query: string; options: Paging }) => Promise<{
    readonly items: readonly StickerItem[];
    readonly total: number;
    readonly hasMore: boolean;
  }>;
  readonly browse: (input: { options: Paging }) => Promise<{
    readonly sections: readonly {
      readonly id: string;
      readonly items: readonly StickerItem[];
      readonly hasMore: boolean;
      readonly layout: 'grid';
    }[];
  }>;
  readonly resolveUrl: (input: {
    stickerId: string;
    options: { readonly width: number; readonly height: number };
  }) => string;
}
