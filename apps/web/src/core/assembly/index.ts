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
export { pixelate, shrinkRows } from './pixels/areas';
export { keyOut } from './pixels/chroma';
export {
  addContrast,
  keepHighlights,
  liftTones,
  mixChannels,
  passColor,
  saturate,
  splitTones,
  turnWheels,
  vignette,
} from './pixels/colors';
export {
  chooseLine,
  fromHsl,
  lineLength,
  linePlanes,
  readLine,
  readLineThrough,
  toHsl,
  writeLine,
} from './pixels/line';
export { uncover } from './pixels/light';
export { channelToPlane, meanAcross, meanDown, towardMedian, unsharpChannel } from './pixels/planes';
export { limitToMask, selectColors, shiftHsl, showMask } from './pixels/selection';
export { bendChannel, bendHsl, curveSize, throughLut } from './pixels/tables';
