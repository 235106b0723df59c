import type { LayerItem } from '../src/core/frame.ts';

interface Size {
  readonly width: number;
  readonly height: number;
}

/** A picture that fills a frame of this size, unless it is given another look. */
export const layer = (textureId: string, size: Size, look: Partial<LayerItem> = {}): LayerItem => ({
  type: 'layer',
  textureId,
  transform: {
    centerX: size.width / 2,
    centerY: size.height / 2,
    ...size,
    rotationDegrees: 0,
    flipX: false,
    flipY: false,
  },
  opacity: 1,
  blendMode: 'normal',
  effectPassGroups: [],
  mask: null,
  ...look,
});
