/*
 * Checks the cleaning of transcripts and the choice of shorts on small made-up clips. Lines are
 * laid end to end without pauses, so how clearly one opens a topic depends on its text and on
 * scene cuts. Results are compared as short strings of range, score and title, which pins the
 * weights of the rating: changing one can change the expected numbers.
 */
import { expect, test } from 'vitest';
import { cleanTranscriptCues } from './clean-cues.ts';
import { findShortSegments } from './find-short-segments.ts';

const cuesOf = (texts: string[], each = 15) =>
  texts.map((text, index) => ({ text, start: index * each, end: (index + 1) * each }));
const lengths = { minSeconds: 20, maxSeconds: 40, idealSeconds: 30 };
const find = (input: Parameters<typeof findShortSegments>[0]) =>
  findShortSegments({ ...lengths, ...input }).map(
    ({ start, end, score, title }) => `${start}-${end} ${score} ${title}`,
  );

test('fillers and the third of equal lines go', () => {
  const fillers = [
    '시청해 주셔서 감사합니다.',
    '구독과 좋아요 눌러주세요!',
    '다음 영상에서 만나요',
    '자막 BY 누구',
    'Thanks so much!',
    'Please like and subscribe',
    '[음악]',
    '♪...♫',
    ' ',
  ];
  // The dropped '[박수]' doesn't break the run, so the '네' after it is the third and goes. Four dots
  // are no filler, as dots count in threes, and they do break the run.
  const cues = cuesOf([...fillers, '네', ' 네', '[박수]', '네', '....', '네', '감사합니다 여러분']);
  expect(cleanTranscriptCues(cues).map(({ text }) => text)).toEqual([
    '네',
    ' 네',
    '....',
    '네',
    '감사합니다 여러분',
  ]);
});

test('a stretch that opens with a hook comes first', () => {
  const cues = cuesOf(['가나다라', '마바사아', '진짜 비밀은 3가지', '자차카타']);
  expect(find({ cues, totalSeconds: 60, count: 2 })).toEqual([
    '30-60 72 진짜 비밀은 3가지',
    '0-30 49 가나다라',
  ]);
  expect(findShortSegments({ ...lengths, cues, totalSeconds: 60 })[0]?.reasons).toEqual([
    ...['주제가 시작되는 곳', '첫 문장에 훅', '말이 빽빽함', '말이 맺히는 곳에서 끝'],
  ]);
});

test('a scene cut near a line makes it a better end', () => {
  const cues = cuesOf(Array(4).fill('같은 말'), 10);
  const firstWith = (cut: number) =>
    find({ cues, totalSeconds: 100, maxSeconds: 30, sceneCuts: [cut], count: 1 });
  // A cut counts within 0.6 s of a line's start. At 20.5 it lifts the line at 20 s, and the short
  // ends there; at 20.75 it is too far, and the short runs to the ideal 30 s.
  expect(firstWith(20.5)).not.toEqual(firstWith(20.75));
});

const energy = Array.from({ length: 200 }, (_, index) => ({
  time: index / 2,
  level: index >= 120 ? 1 : 0.2,
}));

// Unknown loudness counts as 0.5, hence 60 × 0.5 = 30. Equal scores come in order of time, so 0–30
// wins among the quiet windows.
test.for([
  { it: 'nothing known', input: { cues: [], energy: [] }, found: ['0-30 30 0초부터', '30-60 30 30초부터'] },
  { it: 'loudness alone', input: { cues: [], energy }, found: ['60-90 60 60초부터', '0-30 12 0초부터'] },
  { it: 'a film shorter than a short', input: { cues: [], totalSeconds: 12 }, found: ['0-12 30 0초부터'] },
  {
    it: 'too little speech',
    input: { cues: cuesOf(['말'], 30), energy },
    found: ['0-30 52 말', '60-90 50 60초부터'],
  },
])('shorts by $it', ({ input, found }) => {
  // The case's input comes last, so its own length of 12 s replaces the 100.
  expect(find({ totalSeconds: 100, count: 2, ...input })).toEqual(found);
});
