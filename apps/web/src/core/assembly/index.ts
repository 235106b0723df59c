export {
  ticksPerSecond,
  ticksFromSeconds,
  secondsFromTicks,
  roundToFrame,
  snappedSeekTime,
  lastFrameTime,
  frameWithinSecond,
  timeOfFrame,
} from './time';
