/** Each language's two vowels, by the tones that the mouth lets through: dull ones and bright ones. */
const VOWELS = {
  ko: [[700, 1000] as const, [300, 800] as const],
  en: [[700, 3500] as const, [300, 4000] as const],
};

/** A voice that the detector takes for one: a buzz through a mouth that opens and closes. The toy model knows both languages. */
export function voice(language: keyof typeof VOWELS, seconds: number, rate = 16000): Float32Array {
  const mouth = [
    [0, 0],
    [0, 0],
  ];
  const fade = Math.exp((-Math.PI * 90) / rate);
  let phase = 0;
  return Float32Array.from({ length: seconds * rate }, (_, index) => {
    const time = index / rate;
    phase += (120 + 20 * Math.sin(3 * time)) / rate;
    const push = Math.floor(phase);
    phase -= push;
    const sound = (VOWELS[language][Math.floor(4 * time) % 2] ?? []).map((tone, place) => {
      const [last = 0, before = 0] = mouth[place] ?? [];
      const now = push + 2 * fade * Math.cos((2 * Math.PI * tone) / rate) * last - fade ** 2 * before;
      mouth[place] = [now, last];
      return now;
    });
    const opening = Math.sqrt(Math.sin(Math.PI * ((4 * time) % 1)));
    return 0.1 * opening * sound.reduce((sum, part) => sum + part, 0);
  });
}
