/** The small dialect in which models write their answers, read into plain records. */
import { isHttpUrl } from '../../../lib/base/text.ts';

export type Inline =
  | { kind: 'text' | 'bold' | 'code'; text: string }
  | { kind: 'link'; text: string; url: string }
  /** Follows a quoted passage, and offers to copy it. */
  | { kind: 'copy'; text: string };

/** A line that is one quoted passage is most likely a prompt, written for another tool. */
type Line = { kind: 'prompt'; text: string } | { kind: 'line'; inlines: Inline[] };

export type Block =
  | Line
  | { kind: 'code'; text: string }
  | { kind: 'rule' }
  | { kind: 'heading'; level: number; inlines: Inline[] }
  | { kind: 'list'; start: number | undefined; items: Line[] }
  | { kind: 'quote'; lines: Line[] }
  | { kind: 'table'; head: Inline[][] | undefined; rows: Inline[][][] };

const PASSAGE = /"([^"\n]{20,})"/;
const TOKEN = /(\*\*[^*\n]+\*\*|`[^`\n]+`|\[[^\]\n]+\]\([^)\s]+\)|https?:\/\/[^\s<>"')]+)/;
const BULLET = /^\s*[-*•]\s+(.*)$/;
const NUMBERED = /^\s*(\d+)[.)]\s+(.*)$/;

/** The quoted passages of a text, without their quotes. */
export const quotedPassages = (text: string): string[] => text.split(PASSAGE).filter((_, index) => index % 2);

function token(text: string): Inline {
  if (text.startsWith('**')) return { kind: 'bold', text: text.slice(2, -2) };
  if (text.startsWith('`')) return { kind: 'code', text: text.slice(1, -1) };
  const [, label = text, url = text] = /^\[([^\]]+)\]\((.+)\)$/.exec(text) ?? [];
  return isHttpUrl(url) ? { kind: 'link', text: label, url } : { kind: 'text', text: label };
}

const markup = (text: string): Inline[] =>
  text.split(TOKEN).flatMap((piece, index): Inline[] => {
    if (index % 2) return [token(piece)];
    return piece ? [{ kind: 'text', text: piece }] : [];
  });

const withPassages = (text: string): Inline[] =>
  text
    .split(PASSAGE)
    .flatMap((piece, index) =>
      index % 2 ? [...markup(`"${piece}"`), { kind: 'copy', text: piece }] : markup(piece),
    );

function line(text: string): Line {
  const passage = /^"([^"]{20,})"[.,;]?$/.exec(text.trim())?.[1];
  return passage ? { kind: 'prompt', text: passage } : { kind: 'line', inlines: withPassages(text) };
}

function singleLine(text: string): Block {
  if (/^\s*-{3,}\s*$/.test(text)) return { kind: 'rule' };
  const [, marks, title = ''] = /^(#{1,4})\s+(.*)$/.exec(text) ?? [];
  return marks ? { kind: 'heading', level: marks.length, inlines: withPassages(title) } : line(text);
}

function table(lines: string[]): Block {
  const cells = lines.map((text) =>
    text
      .trim()
      .slice(1, -1)
      .split('|')
      .map((cell) => cell.trim()),
  );
  const rows = cells.map((row) => row.map(markup));
  const headed = cells[1]?.every((cell) => /^:?-{2,}:?$/.test(cell));
  return { kind: 'table', head: headed ? rows[0] : undefined, rows: headed ? rows.slice(2) : rows };
}

/** Lines that gather with their like into one block. The first pattern that fits a line decides. */
const GATHERING: readonly { pattern: RegExp; close: (lines: string[]) => Block }[] = [
  { pattern: /^\s*\|.*\|\s*$/, close: table },
  {
    pattern: /^>/,
    close: (lines) => ({ kind: 'quote', lines: lines.map((text) => line(text.replace(/^> ?/, ''))) }),
  },
  {
    pattern: BULLET,
    close: (lines) => ({
      kind: 'list',
      start: undefined,
      items: lines.map((text) => line(text.replace(BULLET, '$1'))),
    }),
  },
  {
    pattern: NUMBERED,
    close: (lines) => ({
      kind: 'list',
      start: Number.parseInt(lines[0] ?? '', 10) || 1,
      items: lines.map((text) => line(text.replace(NUMBERED, '$2'))),
    }),
  },
  {
    pattern: /^ {4,}\S/,
    close: (lines) => ({ kind: 'code', text: lines.map((text) => text.slice(4)).join('\n') }),
  },
];

function prose(text: string): Block[] {
  const groups: { rule: (typeof GATHERING)[number] | undefined; lines: string[] }[] = [];
  for (const next of text ? text.replace(/\n$/, '').split('\n') : []) {
    const rule = GATHERING.find(({ pattern }) => pattern.test(next));
    const open = groups.at(-1);
    if (open && open.rule === rule) open.lines.push(next);
    else groups.push({ rule, lines: [next] });
  }
  return groups.flatMap(({ rule, lines }) => (rule ? [rule.close(lines)] : lines.map(singleLine)));
}

/** A first line of one short word names the language. */
const fenced = (text: string): Block => ({
  kind: 'code',
  text: text.replace(/^[^\S\n]*[\w-]{0,15}[^\S\n]*\n/, '').replace(/\n$/, ''),
});

export const parseAnswer = (text: string): Block[] =>
  text
    .replaceAll('\r\n', '\n')
    .split('```')
    .flatMap((piece, index) => (index % 2 ? [fenced(piece)] : prose(piece)));
