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
export { reserve } from './block';
export { blurPixels, blurReduction, remainingSigma } from './blur';
export { planFrame } from './plan';
