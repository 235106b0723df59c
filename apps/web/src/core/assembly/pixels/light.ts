import { all, channelOf, least, minus, most, over, plus, scaled, times, withChannel } from './vector';

/**
 * Gives a picture that was drawn on black the transparency of its source. It covers more than that as far as the
 * strongest channel has gained light: so over black the light is as it was drawn, and over white a tint of its colour.
 */
export function uncover(pixels: usize, count: i32, source: usize): void {
  for (let at: usize = 0, end = <usize>count << 2; at < end; at += 16) {
    const drawn = v128.load(pixels + at), from = v128.load(source + at);
    const r = channelOf(drawn, 0), g = channelOf(drawn, 1), b = channelOf(drawn, 2);
    const share = scaled(channelOf(from, 3), 1.0 / 255);
    const gain = most(
      minus(r, times(channelOf(from, 0), share)),
      most(minus(g, times(channelOf(from, 1), share)), minus(b, times(channelOf(from, 2), share))),
    );
    const alpha = least(all(255), plus(channelOf(from, 3), most(gain, all(0))));
    const lift = over(all(255), most(alpha, all(1)));
    const red = withChannel(drawn, 0, least(all(255), times(r, lift)));
    const green = withChannel(red, 1, least(all(255), times(g, lift)));
    v128.store(pixels + at, withChannel(withChannel(green, 2, least(all(255), times(b, lift))), 3, alpha));
  }
}
