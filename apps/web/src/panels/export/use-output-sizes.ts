import { useEffect, useState } from 'react';
import { findEncodableSize } from '../../export/film-size.ts';
import type { ExportFormat } from '../../export/types.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import { RESOLUTION_OPTIONS, type Resolution, resolveOutputSize } from './settings.ts';

/** Gives the size that the film will have at a resolution; until the encoder has answered, the size asked for. */
export function useOutputSizes(
  canvas: CanvasSize,
  format: ExportFormat,
): (resolution: Resolution) => CanvasSize {
  const [answer, setAnswer] = useState<{
    canvas: CanvasSize;
    format: ExportFormat;
    sizes: (CanvasSize | null)[];
  }>();
  useEffect(() => {
    let isCurrent = true;
    const asking = RESOLUTION_OPTIONS.map((resolution) =>
      findEncodableSize(resolveOutputSize({ canvas, resolution }), format),
    );
    Promise.all(asking).then(
      (sizes) => isCurrent && setAnswer({ canvas, format, sizes }),
      () => {}, // the export asks again, and tells why it fails
    );
    return () => {
      isCurrent = false;
    };
  }, [canvas, format]);
  const sizes = answer?.canvas === canvas && answer.format === format ? answer.sizes : [];
  return (resolution) =>
    sizes[RESOLUTION_OPTIONS.indexOf(resolution)] ?? resolveOutputSize({ canvas, resolution });
}
