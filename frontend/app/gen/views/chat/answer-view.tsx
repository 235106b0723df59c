// biome-ignore-all lint/suspicious/noArrayIndexKey: an answer never changes, so places are identities
import type { ReactNode } from 'react';
import { type Block, type Inline, parseAnswer } from '../../rules/answer.ts';
import { CopyButton, SaveNoteButton } from './buttons.tsx';

function InlineView({ inline }: { inline: Inline }): ReactNode {
  switch (inline.kind) {
    case 'text':
      return inline.text;
    case 'bold':
      return <strong className="font-semibold">{inline.text}</strong>;
    case 'code':
      return <code className="rounded bg-raised px-1 py-0.5 text-[0.9em]">{inline.text}</code>;
    case 'copy':
      return <CopyButton text={inline.text} />;
    case 'link':
      return (
        <a
          className="text-brand underline underline-offset-2"
          href={inline.url}
          target="_blank"
          rel="noreferrer"
        >
          {inline.text}
        </a>
      );
  }
}

const inlines = (list: readonly Inline[]) =>
  list.map((inline, index) => <InlineView key={index} inline={inline} />);

const blocks = (list: readonly Block[]) =>
  list.map((block, index) => <BlockView key={index} block={block} />);

/** A text that is meant to be taken elsewhere. */
function KeepBox({ text, className, children }: { text: string; className: string; children: ReactNode }) {
  return (
    <div className={`my-2 rounded-xl border px-3 pt-3 pb-1 ${className}`}>
      {children}
      <div className="-mr-2 flex justify-end">
        <SaveNoteButton text={text} />
        <CopyButton text={text} />
      </div>
    </div>
  );
}

function Table({ head, rows }: Extract<Block, { kind: 'table' }>) {
  const row = (Cell: 'th' | 'td', cells: Inline[][], key = 0) => (
    <tr key={key}>
      {cells.map((cell, index) => (
        <Cell key={index} className="border border-line px-3 py-1.5 text-left wrap-normal">
          {inlines(cell)}
        </Cell>
      ))}
    </tr>
  );
  return (
    <div className="my-1 overflow-x-auto">
      <table className="text-[0.95em]">
        {head && <thead className="bg-raised">{row('th', head)}</thead>}
        <tbody>{rows.map((cells, index) => row('td', cells, index))}</tbody>
      </table>
    </div>
  );
}

const HEADING_SIZES = ['text-2xl', 'text-xl', 'text-lg', 'text-base'];

function BlockView({ block }: { block: Block }): ReactNode {
  switch (block.kind) {
    case 'line':
      return <p className="min-h-2.5 whitespace-pre-wrap">{inlines(block.inlines)}</p>;
    case 'rule':
      return <hr className="my-3 border-line" />;
    case 'table':
      return <Table {...block} />;
    case 'quote':
      return (
        <blockquote className="my-1 border-l-3 border-line pl-3 text-soft">{blocks(block.lines)}</blockquote>
      );
    case 'heading': {
      const Heading = `h${block.level}` as 'h1';
      return (
        <Heading className={`my-1 font-bold ${HEADING_SIZES[block.level - 1]}`}>
          {inlines(block.inlines)}
        </Heading>
      );
    }
    case 'list': {
      const items = block.items.map((item, index) => (
        <li key={index}>
          <BlockView block={item} />
        </li>
      ));
      return block.start === undefined ? (
        <ul className="list-disc pl-6 marker:text-soft">{items}</ul>
      ) : (
        <ol className="list-decimal pl-7 marker:text-soft" start={block.start}>
          {items}
        </ol>
      );
    }
    case 'prompt':
      return (
        <KeepBox text={block.text} className="border-brand/30 bg-brand/5 text-ink">
          {block.text}
        </KeepBox>
      );
    case 'code':
      return (
        <KeepBox text={block.text} className="border-line bg-panel">
          <pre className="overflow-x-auto text-sm">{block.text}</pre>
        </KeepBox>
      );
  }
}

/** A model's answer, built as elements: nothing in it is ever read as HTML. */
export function AnswerView({ text }: { text: string }) {
  return <div className="w-full leading-relaxed wrap-anywhere">{blocks(parseAnswer(text))}</div>;
}
