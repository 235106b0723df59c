/*
 * Checks subtitle import through its two public functions, decoding bytes and parsing text,
 * without calling the format parsers directly. The inputs mix usable cues with broken ones, so
 * each expectation covers both what is read and what is skipped or reported. A local helper wraps
 * styles and events into a complete ASS script.
 */
import { expect, test } from 'vitest';
import { decodeSubtitleFile, parseSubtitleFile } from './subtitle-file.ts';

// Four of the six blocks are skipped: 2 has extra text after its end time, 4 has three-digit
// hours, 5 ends when it starts and 6 has no text. The line holding only a blank and a tab must
// still separate the first two blocks.
test.for(['\n', '\r\n', '\r'])('SubRip with %j between lines', (lineEnd) => {
  const input = [
    ...['1', '00:00:01,5 --> 00:00:02,25', 'Hello', ' \t'],
    ...['2', '00:00:03,000 --> 00:00:04,000 X1:40', 'no', '', ''],
    ...['00:00:05.000-->00:00:06.000', '<i>Bare</i>', ' two ', ''],
    ...['4', '100:00:00,000 --> 100:00:01,000', 'no', ''],
    ...['5', '00:00:07,000 --> 00:00:07,000', 'no', ''],
    ...['6', '00:00:08,000 --> 00:00:09,000'],
  ].join(lineEnd);
  expect(parseSubtitleFile({ fileName: 'a.b.SRT', input })).toEqual({
    captions: [
      { text: 'Hello', startTime: 1.5, duration: 0.75 },
      { text: '<i>Bare</i>\ntwo', startTime: 5, duration: 1 },
    ],
    skippedCueCount: 4,
    warnings: [],
  });
});

const STYLE_FORMAT =
  'Name, Fontname, Fontsize, PrimaryColour, BackColour, Bold, Underline, BorderStyle, Outline, Alignment, MarginL, MarginR, MarginV';
/**
 * The commented-out PlayResY must be ignored, while the one in lower case with a blank before its
 * colon must count. The resolution is therefore 1280 by 720.
 */
const parseAss = (styles: string[], events: string[]) =>
  parseSubtitleFile({
    fileName: 'a.ass',
    input: [
      ...['[Script Info]', '; PlayResY: 1', 'PlayResX: 1280', 'playresy : 720'],
      ...['[V4+ Styles]', `Format: ${STYLE_FORMAT}`, ...styles.map((style) => `Style: ${style}`)],
      ...['[Events]', 'Format: Start, End, Style, Effect, Text', ...events],
      ...['[Fonts]', 'fontname: x'],
    ].join('\n'),
  });

// Default is defined twice in different case, and the later definition with Arial must win. The
// cue with the unknown style Lost shows this, as it falls back to it.
test('ASS: cues take their style, and the warnings say what was left out', () => {
  const { captions, skippedCueCount, warnings } = parseAss(
    [
      'Default,Old,1,0,0,0,0,1,0,2,0,0,0',
      'default,Arial,20,&H00FFFFFF,0,0,0,1,2,2,0,0,0',
      'Box,Nanum Gothic,36,&H0000A5FF,&H80000000,-1,1,3,0,7,128,0,72',
    ],
    [
      'Dialogue: 0:00:01.5,0:00:02.50,box,,{\\b1}One, two\\Nthree\\hfour',
      'Dialogue: 100:00:00.00,100:00:01.000,Lost,Scroll up,Late',
      'Dialogue: 0:00:03.00,0:00:04.00,Box,,{\\pos(1,2)}',
      'Dialogue: 0:00:05.00,0:00:05.00,Box,,Empty',
      `Dialogue: 0:00:05.00,${'9'.repeat(20)}:00:00.00,Box,,Endless`,
      'Dialogue: 0:00:06.00,0:00:07.00',
      'Comment: 0:00:06.00,0:00:07.00,Box,,Note',
    ],
  );
  expect(captions).toMatchObject([
    { text: 'One, two\nthree four', startTime: 1.5, duration: 1 },
    { text: 'Late', startTime: 360_000, style: { fontFamily: 'Arial', fontWeight: 'normal' } },
  ]);
  // The numbers follow from the resolution: 36 / 720 = 0.05 for the font, 128 / 1280 = 0.1 for the
  // left margin and 72 / 720 = 0.1 for the vertical one.
  expect(captions[0]?.style).toEqual({
    ...{ fontFamily: 'Nanum Gothic', fontSizeRatioOfPlayHeight: 0.05, color: '#ffa500' },
    ...{ fontWeight: 'bold', textDecoration: 'underline', textAlign: 'left' },
    background: { enabled: true, color: 'rgba(0, 0, 0, 0.498)' },
    placement: { verticalAlign: 'top', marginLeftRatio: 0.1, marginRightRatio: 0, marginVerticalRatio: 0.1 },
  });
  // Six dialogues give two captions. The others hold only a tag, last no time, end absurdly late
  // or have too few values.
  expect(skippedCueCount).toBe(4);
  expect(warnings).toEqual([
    'Stripped unsupported ASS inline override tags from 2 subtitle cue(s).',
    'Ignored ASS event effects in 1 subtitle cue(s).',
    'Fell back to default subtitle styling for 1 cue(s) that referenced missing ASS styles.',
    'Ignored 1 non-dialogue ASS event(s).',
    'Ignored unsupported ASS style features such as outline, shadow, rotation, or scaling.',
  ]);
});

// In the second row the side margins are valid one by one, but 700 + 700 exceeds 1280, and a
// vertical margin of 720 / 720 is no longer below 1.
test.for(['-36,&HFFFFFF&,,,,1,0,0,-1,-1,-1', '1e9,red,,,,1,0,x,700,700,720'])(
  'ASS: absurd values leave the usual look: %s',
  (values) => {
    const { captions, warnings } = parseAss([`Default,,${values}`], ['Dialogue: 0:00:01.00,0:00:02.00,,,Hi']);
    expect(captions[0]?.style).toEqual({ textAlign: 'center', placement: { verticalAlign: 'bottom' } });
    expect(warnings).toEqual([]);
  },
);

test('other formats are refused, and binary data has no cues', () => {
  expect(() => parseSubtitleFile({ fileName: 'a.vtt', input: '' })).toThrow('Unsupported subtitle format');
  const input = decodeSubtitleFile(Uint8Array.from({ length: 5000 }, (_, index) => index * index));
  for (const fileName of ['a.srt', 'a.ass'])
    expect(parseSubtitleFile({ fileName, input }).captions).toEqual([]);
});

// Every row encodes the same letter. The last one has no mark and is not valid UTF-8, so strict
// decoding throws and the Korean fallback is reached.
test.for([
  ['UTF-8', [0xed, 0x95, 0x9c]],
  ['UTF-8 with its mark', [0xef, 0xbb, 0xbf, 0xed, 0x95, 0x9c]],
  ['UTF-16, low byte first', [0xff, 0xfe, 0x5c, 0xd5]],
  ['UTF-16, high byte first', [0xfe, 0xff, 0xd5, 0x5c]],
  ['EUC-KR', [0xc7, 0xd1]],
] as const)('reads %s', ([, bytes]) => {
  expect(decodeSubtitleFile(Uint8Array.from(bytes))).toBe('한');
});
