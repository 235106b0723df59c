import { expect, test } from 'vitest';
import { findLanguage } from './find-language.ts';

/** Someone speaks, or music plays, for all these seconds. */
const sound = (seconds: number) =>
  Float32Array.from({ length: seconds * 16000 }, (_, at) => (at % 3200 < 1600 ? 0.1 : 0.3));

test.for([
  { what: 'of speech is taken at once', guesses: ['ko 0.95', 'en 0.99'], language: 'ko', asked: 1 },
  { what: 'behind a jingle is waited for', guesses: ['en 0.7', 'ko 0.95'], language: 'ko', asked: 2 },
  {
    what: 'that is likeliest counts if none is sure',
    guesses: ['en 0.4', 'ko 0.6', 'en 0.3'],
    language: 'ko',
    asked: 5,
  },
])('the language $what', async ({ guesses, language, asked }) => {
  let count = 0;
  const guess = async () => {
    const [language = '', share] = guesses[count++]?.split(' ') ?? [];
    return { language, share: Number(share ?? 0) };
  };
  expect(await findLanguage(sound(200), guess)).toBe(language);
  expect(count).toBe(asked);
});
