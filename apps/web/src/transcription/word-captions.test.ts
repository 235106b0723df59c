/*
 * Checks both ways of cutting speech into captions, by timed words and by characters. Words and
 * captions are written as compact strings, so that a row shows input and result side by side.
 */
import { expect, test } from 'vitest';
import { buildCaptionChunksByChars, type CaptionChunk, shouldChunkByChars } from './caption-chunks.ts';
import { groupWordsByTempo } from './word-captions.ts';

/** "text start end, text start end" */
const timed = (line: string) =>
  line.split(' | ').map((word) => {
    const [text = '', start, end] = word.split(' ');
    return { text: ` ${text}`, start: Number(start), end: Number(end) };
  });
const read = (captions: CaptionChunk[]) =>
  captions
    .map(({ text, startTime, duration }) => `${text} ${+startTime.toFixed(3)}+${+duration.toFixed(3)}`)
    .join(' | ');

// A pause of exactly 0.45 separates a from b, while 0.44 keeps b and c together. Where words
// overlap, b. is moved to 2, has no length left and gets the shortest duration, 0.05.
test.for([
  [
    '안녕하세요. 0 0.5 | 오늘은 0.6 1 | 날씨가 1.05 1.5 | 좋네요 2 2.4',
    '안녕하세요. 0+0.6 | 오늘은 날씨가 0.6+0.9 | 좋네요 2+0.8',
  ],
  ['a 0 1 | b 1.45 2 | c 2.44 3', 'a 0+1 | b c 1.45+1.55'],
  ['well, 0 1 | hello, 1 2 | you 2 3', 'well, hello, 0+2 | you 2+1'],
  ['a 0 3 | b 3 4.6', 'a 0+3 | b 3+1.6'],
  ['aaaaaaaaaa 0 1 | bbbbbbbbbb 1 2', 'aaaaaaaaaa 0+1 | bbbbbbbbbb 1+1'],
  ['a?" 0 2 | b. 1 1.5 | c 2 3 | lost NaN 4', 'a?" 0+2 | b. 2+0.05 | c 2+1'],
  ['今日 0 1 | は、 1 2 | コーヒー 2 3 | OK 3 3.5 | です 3.5 4', '今日は、コーヒー OK です 0+4'],
])('words by their tempo: %s', ([words = '', expected]) => {
  expect(read(groupWordsByTempo({ words: timed(words) }))).toBe(expected);
});

test.for([
  ['ko', '가나다 라마바사 아', '가나다 0+3 | 라마바사 아 3+6 | 끝 9+0.8'],
  ['ko', '가나다라마바사아자', '가나다라마바 0+6 | 사아자 6+3 | 끝 9+0.8'],
  ['ja', 'あい うえおかき𠮷', 'あい うえお 0+5.4 | かき𠮷 5.4+3.6 | 끝 9+0.8'],
])('sentences by characters: %s %s', ([language, text = '', expected]) => {
  // The blank segment must give no caption. The last one starts at 8, before the first ends, and
  // is expected at 9.
  const segments = [
    { text, start: 0, end: 9 },
    { text: ' ', start: 20, end: 30 },
    { text: '끝', start: 8, end: 8.1 },
  ];
  expect(read(buildCaptionChunksByChars({ segments, language, maxChars: 6 }))).toBe(expected);
});

// A region suffix and capitals must not matter; an empty or absent language gives false.
test('which languages go by characters', () => {
  const languages = ['ko-KR', 'TH', 'en', '', undefined];
  expect(languages.filter((language) => shouldChunkByChars({ language }))).toEqual(['ko-KR', 'TH']);
});
