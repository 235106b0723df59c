/** Lines that speech models hear in silence and music, and that say nothing about a stretch. */
const FILLERS = [
  /^(시청해\s*)?(주셔서\s*)?감사합니다[.!]?$/,
  /^(구독|좋아요)[과와]?\s*(구독|좋아요|알림\s*설정)?\s*(부탁드립니다|눌러\s*주세요)?\s*[.!]?$/,
  /^다음\s*영상에서\s*(만나요|뵙겠습니다|봐요)[.!]?$/,
  /^자막\s*(제공|by|제작)/i,
  /^(thank you|thanks)( for watching| so much)?[.!]?$/i,
  /^(please )?(like and )?subscribe[.!]?$/i,
  /^\[.*\]$/s,
  /^([♪♫…]|\.{3})+$/,
];

/** Without fillers; of equal lines in a row, the first two stay. */
export function cleanTranscriptCues<Cue extends { readonly text: string }>(cues: readonly Cue[]): Cue[] {
  const kept: Cue[] = [];
  for (const cue of cues) {
    const text = cue.text.trim();
    const isThird = [kept.at(-1), kept.at(-2)].every((earlier) => earlier?.text.trim() === text);
    if (text && !isThird && !FILLERS.some((filler) => filler.test(text))) kept.push(cue);
  }
  return kept;
}
