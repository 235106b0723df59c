export {
  applyEffectPasses,
  applyMaskFeather,
  canPassToEncoder,
  captureFrame,
  getCompositorCanvas,
  getLastFrameProfile,
  initCompositor,
  initializeGpu,
  type ListedPass,
  longestFrameSide,
  onGpuRestored,
  type ProfileEntry,
  prefersPictureBytes,
  preparePicture,
  releaseTexture,
  renderFrame,
  resizeCompositor,
  uploadTexture,
  watchDrawing,
} from './compositor.ts';
export type { Box, Capture, FrameTime, Pixels, Size } from './compositor-types.ts';
export type { EffectPass } from './frame.ts';
export { GPU_LOST } from './gpu/compositor.ts';
export {
  formatTimecode,
  lastFrameTime,
  mediaTimeFromSeconds,
  mediaTimeToSeconds,
  parseTimecode,
  roundToFrame,
  snappedSeekTime,
  TICKS_PER_SECOND,
  type TimecodeFormat,
} from './time.ts';
