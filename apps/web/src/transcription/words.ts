/** Chinese characters, kana and their punctuation: written without blanks. */
const UNSPACED = '[\\p{scx=Han}\\p{scx=Hiragana}\\p{scx=Katakana}\\u3000-\\u303f！（），．：；？]';
const ENDS_UNSPACED = new RegExp(`${UNSPACED}$`, 'u');
const BEGINS_UNSPACED = new RegExp(`^${UNSPACED}`, 'u');
/** No line begins with a full stop or a long-vowel mark, and none ends with an opening bracket. */
const UNSPACED_BREAK = new RegExp(`(?<=${UNSPACED})(?<!\\p{Ps})(?=${UNSPACED})(?=[\\p{Lo}\\p{Ps}])`, 'u');

export const joinWords = (left: string, right: string): string =>
  ENDS_UNSPACED.test(left) && BEGINS_UNSPACED.test(right) ? left + right : `${left} ${right}`;

/** A word in the parts between which a line may break: only one that is written without blanks has several. */
export const splitUnspaced = (word: string): string[] => word.split(UNSPACED_BREAK);
