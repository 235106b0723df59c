/*
 * Reads an ASS script in two passes. The first collects the resolution, the styles and the raw
 * dialogues; the second converts the styles and turns each usable dialogue into a caption. Styles
 * are converted only after the whole script is read, since their ratios need the final resolution.
 * Dropped features are counted on the way and reported as warnings.
 */
import type { CaptionChunk } from '../caption-chunks.ts';
import { type AssFields, hasUnsupportedFeatures, toCaptionStyle } from './ass-style.ts';
import { readSpan, type SubtitleParseResult } from './cues.ts';

const TIME = /^(\d+):(\d\d):(\d\d)\.(\d{1,3})$/;
const OVERRIDE_TAGS = /\{[^}]*\}/g;

/** Advanced SubStation Alpha, as far as a text on the canvas can show it; the warnings say what was left out. */
export function parseAss(lines: readonly string[]): SubtitleParseResult {
  const script = readScript(lines);
  const styles = new Map(
    [...script.styles].map(([name, fields]) => [name, toCaptionStyle(fields, script.resolution)]),
  );
  const captions: CaptionChunk[] = [];
  const counts = { tagged: 0, withEffect: 0, unstyled: 0 };
  for (const fields of script.dialogues) {
    const span = fields && readSpan(TIME, fields.start, fields.end);
    // A dialogue with too few values or an invalid time span yields no caption. It shows up only
    // in skippedCueCount, the difference between dialogues and captions.
    if (!fields || !span) continue;
    const { text: written = '', effect, style = '' } = fields;
    const plain = written.replace(OVERRIDE_TAGS, '');
    // Counted before the test for empty text, so a cue made of nothing but tags is in this warning
    // although it is also skipped. Effects and missing styles count only for cues that are kept.
    if (plain !== written) counts.tagged++;
    const text = plain.replace(/\\n/gi, '\n').replaceAll('\\h', ' ').trim();
    if (!text) continue;
    if (effect) counts.withEffect++;
    const named = styles.get(style.toLowerCase());
    if (style && !named) counts.unstyled++;
    // A cue that names no style gets the default one without a warning; the style stays undefined
    // if the script has no default.
    captions.push({ text, ...span, style: named ?? styles.get('default') });
  }
  const { tagged, withEffect, unstyled } = counts;
  const warnings = [
    tagged && `Stripped unsupported ASS inline override tags from ${tagged} subtitle cue(s).`,
    withEffect && `Ignored ASS event effects in ${withEffect} subtitle cue(s).`,
    unstyled &&
      `Fell back to default subtitle styling for ${unstyled} cue(s) that referenced missing ASS styles.`,
    script.otherEvents && `Ignored ${script.otherEvents} non-dialogue ASS event(s).`,
    [...script.styles.values()].some(hasUnsupportedFeatures) &&
      'Ignored unsupported ASS style features such as outline, shadow, rotation, or scaling.',
  ].filter((warning) => typeof warning === 'string');
  return { captions, skippedCueCount: script.dialogues.length - captions.length, warnings };
}

function readScript(lines: readonly string[]) {
  const script = {
    resolution: { playresx: 384, playresy: 288 },
    /** By name, in lower case. */
    styles: new Map<string, AssFields>(),
    /** Null for one with too few values. */
    dialogues: [] as (AssFields | null)[],
    otherEvents: 0,
  };
  const formats = new Map<string, string[]>();
  let section = '';
  for (const line of lines) {
    const heading = /^\[(.+)\]$/.exec(line)?.[1];
    // The key ends at the first colon, so times in the value stay intact. A line that starts with
    // a semicolon is a comment and does not match.
    const [, key, value = ''] = /^([^;:][^:]*):(.*)$/s.exec(line) ?? [];
    const format = formats.get(section);
    if (heading) section = heading.trim().toLowerCase().replace('v4+ styles', 'v4 styles');
    else if (key === undefined) continue;
    else if (section === 'script info') {
      const name = key.trim().toLowerCase();
      const pixels = Number.parseFloat(value);
      // The ratios divide by these numbers, so zero, negative and unreadable ones leave the preset
      // resolution in place.
      if ((name === 'playresx' || name === 'playresy') && pixels > 0) script.resolution[name] = pixels;
    } else if (key === 'Format') {
      formats.set(
        section,
        value.split(',').map((name) => name.trim().toLowerCase()),
      );
    } else if (format && section === 'v4 styles' && key === 'Style') {
      const style = readFields(format, value);
      // A later style of the same name, in whatever case, replaces the earlier one.
      if (style?.name) script.styles.set(style.name.toLowerCase(), style);
    } else if (format && section === 'events') {
      if (key === 'Dialogue') script.dialogues.push(readFields(format, value));
      else script.otherEvents++;
    }
  }
  return script;
}

/** The last field takes the rest of the line, commas included. */
function readFields(names: readonly string[], line: string): AssFields | null {
  const values = line.split(',');
  if (values.length < names.length) return null;
  // With the names start, end and text, the line "a,b,c,d" becomes a, b and "c,d".
  values.push(values.splice(names.length - 1).join(','));
  return Object.fromEntries(names.map((name, index) => [name, values[index]?.trim()]));
}
