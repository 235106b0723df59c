/** One frame as the compositor draws it. All lengths are pixels of that frame. */
export interface FrameDescriptor {
  readonly width: number;
  readonly height: number;
  readonly clear: { readonly color: readonly [red: number, green: number, blue: number, alpha: number] };
  /** From bottom to top. */
  readonly items: readonly FrameItem[];
}

export type FrameItem = LayerItem | SceneEffectItem;

/** One picture placed on the canvas. */
export interface LayerItem {
  readonly type: 'layer';
  readonly textureId: string;
  readonly transform: LayerTransform;
  /** 0 to 1. */
  readonly opacity: number;
  readonly blendMode: BlendMode;
  readonly effectPassGroups: readonly EffectPassGroup[];
  readonly mask: LayerMask | null;
}

/** Passes over everything that lies below. */
export interface SceneEffectItem {
  readonly type: 'sceneEffect';
  readonly effectPassGroups: readonly EffectPassGroup[];
}

/** The picture's box before it is turned about its centre. */
export interface LayerTransform {
  readonly centerX: number;
  readonly centerY: number;
  /** Never negative: a mirrored picture has its flip set. */
  readonly width: number;
  readonly height: number;
  /** Clockwise. */
  readonly rotationDegrees: number;
  readonly flipX: boolean;
  readonly flipY: boolean;
}

/** A texture over the whole canvas: white where the layer shows. */
export interface LayerMask {
  readonly textureId: string;
  /** Width of the soft edge; 0 leaves the texture's own edge. */
  readonly feather: number;
  readonly inverted: boolean;
  /** Whole pixels outside which nothing of the layer shows; they need not be worked out. */
  readonly box?: { readonly x: number; readonly y: number; readonly width: number; readonly height: number };
}

export const BLEND_MODES = [
  'normal',
  'darken',
  'multiply',
  'color-burn',
  'lighten',
  'screen',
  'plus-lighter',
  'color-dodge',
  'overlay',
  'soft-light',
  'hard-light',
  'difference',
  'exclusion',
  'hue',
  'saturation',
  'color',
  'luminosity',
] as const;

/** As the CSS compositing standard names and defines them. */
export type BlendMode = (typeof BLEND_MODES)[number];

/** One run of a shader. The only one is "gaussian-blur": `u_sigma`, `u_step` and `u_direction`. */
export interface EffectPass {
  readonly shader: string;
  readonly uniforms: Readonly<Record<string, number | readonly number[]>>;
}

export type EffectPassGroup = readonly EffectPass[];
