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
