/** `{{n1.output}}` in a node's prompt or parameters stands for the value of the node n1. */
import type { WorkflowNode, WorkflowRun } from '../api/index.ts';

type Outputs = WorkflowRun['outputs'];

/** What placeholders are filled from. */
export interface RunValues {
  outputs?: Outputs;
  inputs?: Record<string, string>;
}

/** Its one group is the node's id. */
export const REFERENCE = /\{\{\s*([a-z][a-z0-9_]*)\.output\s*\}\}/g;
const URL_PARAMS = ['start_frame', 'end_frame', 'init_image', 'ref_images', 'images'];
const TEXT_PARAM_LIMIT = 120;

export const referenceTo = (nodeId: string) => `{{${nodeId}.output}}`;

/** Each id once, in the order of its first appearance. */
export const referencesIn = (text: string): string[] => [
  ...new Set(Array.from(text.matchAll(REFERENCE), ([, id]) => id as string)),
];

export const sourcesOf = (node: Pick<WorkflowNode, 'prompt' | 'params'>) =>
  referencesIn(`${node.prompt ?? ''} ${JSON.stringify(node.params ?? {})}`);

/** Of a list, the first element counts. Only own entries do: a node may be called "constructor". */
export function valueAt(values: Outputs | undefined, name: string): string {
  const value = values && Object.hasOwn(values, name) ? values[name] : '';
  return String((Array.isArray(value) ? value[0] : value) ?? '');
}

/** Placeholders without a value disappear. */
export const fillTemplate = (text: string | undefined, run: RunValues): string =>
  (text ?? '').replace(/\{\{(.*?)\}\}/g, (_, content: string) => {
    const name = content.trim();
    const nodeId = /^([a-z][a-z0-9_]*)\.output$/.exec(name)?.[1];
    return nodeId ? valueAt(run.outputs, nodeId) : valueAt(run.inputs, name);
  });

export const missingOutputs = (node: WorkflowNode, run: RunValues | null): string[] =>
  sourcesOf(node).filter((id) => !valueAt(run?.outputs, id));

/** The address in its normal form when it is an absolute one over HTTP or HTTPS, else the empty text. */
export function safeHttpUrl(value: string): string {
  const url = URL.canParse(value) ? new URL(value) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url.href : '';
}

const filledUrl = (value: unknown, run: RunValues) => safeHttpUrl(fillTemplate(String(value || ''), run));

export const startFrameOf = (node: WorkflowNode, run: RunValues) => filledUrl(node.params?.start_frame, run);

function cleanParam(key: string, value: unknown, run: RunValues): unknown {
  if (typeof value === 'number' || typeof value === 'boolean') return value;
  if (Array.isArray(value)) {
    const urls = value.map((element) => filledUrl(element, run)).filter(Boolean);
    return urls.length > 0 ? urls : undefined;
  }
  if (typeof value !== 'string') return undefined;
  if (URL_PARAMS.includes(key)) return filledUrl(value, run) || undefined;
  const text = fillTemplate(value, run);
  return text && text.length <= TEXT_PARAM_LIMIT ? text : undefined;
}

/** A node's parameters as a tool takes them. The start frame travels apart. */
export const cleanParams = (node: WorkflowNode, run: RunValues): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(node.params ?? {})
      .map(([key, value]) => [key, cleanParam(key, value, run)])
      .filter(([key, value]) => key !== 'start_frame' && value !== undefined),
  );
