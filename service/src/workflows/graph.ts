/*
 * Checks the parts of a workflow that come in with requests, and prepares node values for storage.
 * The schemas refuse what has a wrong shape, whereas text that is merely too long is cut, and
 * storable reports which nodes that befell.
 */
import { z } from 'zod';
import type { NodeValue } from '../base/records.ts';
import { cut } from '../base/text.ts';
import { Modality } from '../generate/model.ts';

const LONGEST_VALUE = 20_000;

/**
 * One to 24 characters without dots or braces, so an id stands out in '{{n1.output}}'.
 */
export const NodeId = z.string().regex(/^[a-z][a-z0-9_]{0,23}$/);
/**
 * The length of a text isn't checked here, so that storable can cut it and say so; a list of more
 * than 20 texts is refused.
 */
export const Value = z.union([z.string(), z.array(z.string()).max(20)]);
/**
 * Null stands for no value.
 */
export const Values = z.record(NodeId, Value.nullable());
export const Chat = z.array(
  z.object({
    role: z.enum(['user', 'assistant']),
    content: z.string().transform((text) => cut(text, LONGEST_VALUE)),
  }),
);

/** What the service doesn't read of a node, its place for one, it keeps as it came. */
const Node = z.looseObject({
  id: NodeId,
  type: Modality,
  source: z.enum(['asset', 'youtube']).optional(),
  value: z
    .string()
    .transform((text) => cut(text, LONGEST_VALUE))
    .optional(),
  model: z.string().max(100).optional(),
  prompt: z.string().default(''),
  params: z.record(z.string(), z.unknown()).optional(),
  sid: z.string().optional(),
});

/**
 * Outputs and chats are kept under the node's id, so two nodes with one id would overwrite each
 * other's.
 */
export const Nodes = z
  .array(Node)
  .max(200, '노드가 너무 많아요.')
  .refine(
    (nodes) => new Set(nodes.map(({ id }) => id)).size === nodes.length,
    '같은 이름의 노드가 둘 있어요.',
  );

export const Graph = z.object({ inputs: z.array(z.unknown()).default([]), nodes: Nodes.default([]) });

/** The values as they are stored, and the nodes whose value was too long for that. */
export function storable(values: z.infer<typeof Values>): {
  outputs: Record<string, NodeValue>;
  truncated: string[];
} {
  // Nulls fall away: { n1: null, n2: 'a' } gives outputs { n2: 'a' }. Removing an older value of
  // n1 is left to the caller.
  const given = Object.entries(values).flatMap(([node, value]) => (value === null ? [] : [{ node, value }]));
  const shortened = (text: string) => cut(text, LONGEST_VALUE);
  return {
    outputs: Object.fromEntries(
      given.map(({ node, value }) => [node, Array.isArray(value) ? value.map(shortened) : shortened(value)]),
    ),
    truncated: given
      .filter(({ value }) => [value].flat().some((text) => text.length > LONGEST_VALUE))
      .map(({ node }) => node),
  };
}
