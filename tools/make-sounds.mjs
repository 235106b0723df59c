/** Computes the sound effects that come with the editor, the same in every run, and has ffmpeg write them as MP3. */
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const FOLDER = new URL('../apps/web/public/sounds/', import.meta.url);
const RATE = 44_100;
const { sin, exp, min, tanh, PI } = Math;

let seed = 1;
function random() {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed / 2_147_483_647;
}

// A voice gives its sample for each time from its start, in seconds.

const wave = (hertz, time) => sin(2 * PI * hertz * time);
/** Notes count in half steps from middle C. */
const pitch = (note) => 261.63 * 2 ** (note / 12);
const strike = (time, decay) => min(1, time * 400) * exp(-time / decay);

/** A burst of noise through a body that rings at one pitch; the wider, the duller. */
function knock(hertz, width, decay) {
  const damping = exp((-PI * width) / RATE);
  const pull = 2 * damping * Math.cos((2 * PI * hertz) / RATE);
  let [last, before] = [0, 0];
  return (time) => {
    const push = (random() - 0.5) * exp(-time / decay) * (1 - damping) * 4;
    [last, before] = [push + pull * last - damping ** 2 * before, last];
    return last;
  };
}

const bell = (note, decay) => (time) =>
  strike(time, decay) * (wave(pitch(note), time) + 0.4 * exp(-time * 6) * wave(4 * pitch(note), time));

const pluck = (note, decay) => (time) =>
  strike(time, decay) * sin(2 * PI * pitch(note) * time + 1.5 * exp(-time * 8) * wave(pitch(note), time));

const drum = (decay) => (time) => strike(time, decay) * sin(2 * PI * (42 * time + 3 * (1 - exp(-time * 30))));

/** A sawtooth whose overtones open quickly and close slowly. */
const horn = (hertz) => (time) => {
  const brightness = 2 + 22 * min(1, time * 5) * exp(-time / 2.2);
  let sum = 0;
  for (let overtone = 1; overtone <= 40; overtone++) {
    sum += (wave(hertz * overtone, time) * exp(-overtone / brightness)) / overtone;
  }
  return tanh(2.5 * sum) * min(1, time * 12) * exp(-time / 3.5);
};

/** A sound's `compose` gets `play(voice, { at, length, gain, pan })`; `hall` is how much of it echoes. */
const SOUNDS = {
  applause: {
    seconds: 8,
    hall: 0.5,
    compose(play) {
      for (let person = 0; person < 70; person++) {
        const [pan, gain] = [random(), 0.15 + random() ** 3];
        const [hands, pace] = [700 + 1700 * random(), 0.2 + 0.14 * random()];
        for (let at = 0.7 * random(); at < 8; at += pace * (0.9 + 0.2 * random())) {
          play(knock(hands * (0.9 + 0.2 * random()), 900, 0.006), { at, length: 0.05, gain, pan });
        }
      }
    },
  },
  'mouse-click': {
    seconds: 0.57,
    hall: 0.02,
    compose(play) {
      for (const [at, higher, gain] of [
        [0.06, 1, 1],
        [0.17, 1.2, 0.6],
      ]) {
        for (const hertz of [1300, 3400, 6200])
          play(knock(hertz * higher, 220, 0.001), { at, length: 0.05, gain });
      }
    },
  },
  braam: {
    seconds: 10,
    hall: 0.35,
    compose(play) {
      play(drum(0.9), { length: 6, gain: 2 });
      for (const note of [-34, -22, -15]) {
        for (const pan of [0.15, 0.5, 0.85])
          play(horn(pitch(note + (pan - 0.5) * 0.4)), { length: 10, gain: 0.3, pan });
      }
    },
  },
  'jingle-1': {
    seconds: 7,
    hall: 0.3,
    compose(play) {
      for (const [step, note] of [7, 12, 14, 16, 14, 19, 16, 21].entries()) {
        play(bell(note, 0.4), { at: 0.05 + step * 0.22, length: 3, gain: 0.6, pan: 0.25 + step / 14 });
      }
      for (const [step, note] of [-24, -12, -5, 4, 14, 19, 24].entries()) {
        play(bell(note, 1.5), { at: 2 + step * 0.04, length: 5, gain: 0.35, pan: 0.3 + step / 16 });
      }
    },
  },
  'jingle-2': {
    seconds: 19,
    hall: 0.15,
    compose(play) {
      // Each bar: the bass, the chord, and the tune in quavers, where 0 is a rest.
      const bars = [
        [-24, [0, 4, 7], [16, 0, 19, 16, 21, 19, 0, 16]],
        [-29, [-1, 2, 7], [14, 0, 19, 14, 17, 16, 14, 0]],
        [-27, [0, 4, 9], [12, 0, 16, 21, 0, 19, 16, 12]],
        [-31, [0, 5, 9], [17, 0, 16, 17, 21, 0, 19, 0]],
        [-24, [0, 4, 7], [16, 0, 19, 16, 24, 0, 23, 19]],
        [-27, [0, 4, 9], [21, 0, 24, 21, 0, 19, 16, 0]],
        [-31, [0, 5, 9], [17, 21, 0, 24, 0, 21, 17, 21]],
        [-29, [-1, 2, 7], [19, 0, 14, 19, 23, 0, 26, 0]],
      ];
      for (const [bar, [bass, chord, tune]] of bars.entries()) {
        for (const [step, note] of tune.entries()) {
          const at = 2 * bar + step / 4;
          if (note) play(bell(note, 0.25), { at, length: 2, gain: 0.5, pan: 0.6 });
          if (step % 2)
            for (const one of chord) play(pluck(one, 0.1), { at, length: 0.8, gain: 0.16, pan: 0.3 });
          else play(pluck(bass + (step % 4 ? 12 : 0), 0.2), { at, length: 1.5, gain: 0.45 });
          play(step % 4 ? knock(8000, 3000, 0.02) : drum(0.09), {
            at,
            length: 0.7,
            gain: step % 4 ? 0.1 : 0.6,
          });
        }
      }
      for (const note of [-24, 0, 4, 7, 16, 24]) play(bell(note, 0.9), { at: 16, length: 3, gain: 0.3 });
    },
  },
};

/** Echoes of echoes, at distances that share no divisor and differ between the ears. */
function addHall(samples, amount, ear) {
  const dry = samples.slice();
  for (const distance of [1327, 1693, 2039, 2503, 2999, 3571].map((one) => one + 46 * ear)) {
    const echo = new Float32Array(dry.length);
    for (let at = distance + 1; at < dry.length; at++) {
      echo[at] = dry[at - distance] + 0.4 * (echo[at - distance] + echo[at - distance - 1]);
      samples[at] += (amount * echo[at]) / 3;
    }
  }
}

function mix({ seconds, hall, compose }) {
  const count = Math.round(seconds * RATE);
  const ears = [new Float32Array(count), new Float32Array(count)];
  compose((voice, { at = 0, length, gain, pan = 0.5 }) => {
    const first = Math.round(at * RATE);
    for (let index = 0; index < min(length * RATE, count - first); index++) {
      const sample = gain * voice(index / RATE);
      ears[0][first + index] += sample * Math.sqrt(1 - pan);
      ears[1][first + index] += sample * Math.sqrt(pan);
    }
  });
  for (const [ear, samples] of ears.entries()) addHall(samples, hall, ear);
  const fade = min(1, seconds / 4) * RATE;
  return Float32Array.from(
    { length: 2 * count },
    (_, at) => ears[at % 2][at >> 1] * min(1, (count - (at >> 1)) / fade),
  );
}

/** All equally loud, as far as their peaks allow. */
function normalise(samples) {
  const peak = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  const level = Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length);
  const gain = min(0.1 / level, 0.8 / peak);
  return samples.map((sample) => sample * gain);
}

for (const [name, sound] of Object.entries(SOUNDS)) {
  const file = fileURLToPath(new URL(`${name}.mp3`, FOLDER));
  const options = `-v error -y -f f32le -ar ${RATE} -ac 2 -i - -b:a 128k -bitexact`;
  execFileSync('ffmpeg', [...options.split(' '), file], { input: normalise(mix(sound)) });
}
