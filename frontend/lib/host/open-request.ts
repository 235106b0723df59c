/** How one tool opens another: which parameters may pass, and the address that carries them. */
import { mayFetch } from './editor.ts';
import { findTool } from './tools.ts';

export interface OpenRequest {
  type: 'qd:open';
  app: string;
  rsid?: string;
  reuse?: string;
  prompt?: string;
  frame?: string;
  src?: string;
  wf?: string;
  runId?: string;
  node?: string;
  step?: number;
  model?: string;
  params?: Record<string, unknown>;
  run?: boolean;
}

export const isSafeOpenUrl = (value: string, origin = location.origin): boolean =>
  value.length <= 1500 && URL.canParse(value) && mayFetch(new URL(value), origin);

const matches = (pattern: RegExp) => (value: string) => pattern.test(value);

/** In the order in which they are appended to a frame's address. */
const FORWARD_PARAMS = {
  prompt: (value: string) => value.length <= 2000,
  rsid: matches(/^(s_(tool_)?[A-Za-z0-9]{1,60}|wr_[a-z0-9]+_[a-z][a-z0-9_]*)$/),
  reuse: matches(/^\d{1,12}$/),
  wf: matches(/^(wf_[a-z0-9_]{1,36}|u\d{1,12})$/),
  rid: matches(/^[\w-]{1,40}$/),
  step: matches(/^\d{1,2}$/),
  node: matches(/^[a-z][a-z0-9_]{0,23}$/),
  src: (value: string) => isSafeOpenUrl(value),
  frame: (value: string) => isSafeOpenUrl(value),
  np: (value: string) => value.length >= 2 && value.length <= 600,
  mdl: matches(/^[A-Za-z0-9][\w.-]{0,63}$/),
  run: (value: string) => value === '1',
  rk: matches(/^[a-z0-9]{1,12}$/),
} as const;

type ForwardKey = keyof typeof FORWARD_PARAMS;

const passes = (key: ForwardKey, value: unknown): value is string =>
  typeof value === 'string' && value !== '' && FORWARD_PARAMS[key](value);

// A generation that starts by itself costs credits: only requests of this tab may ask for one, and each for one page.
const RUN_KEYS = 'st_run_keys';

function runKeys(): string[] {
  try {
    return (sessionStorage.getItem(RUN_KEYS) ?? '').split(' ').filter(Boolean);
  } catch {
    return [];
  }
}

function storeRunKeys(keys: readonly string[]): void {
  try {
    sessionStorage.setItem(RUN_KEYS, keys.slice(-50).join(' '));
  } catch {
    // Without storage the tool opens and waits for the user to start it.
  }
}

function newRunKey(): string {
  const key = Math.random().toString(36).slice(2, 10) || '0';
  storeRunKeys([...runKeys(), key]);
  return key;
}

/**
 * "&key=value" for everything in the host's address that the tool's frame may see. To be called once for each page that
 * is loaded: the next one for the same address waits for its user.
 */
export function forwardParams(query: URLSearchParams): string {
  const keys = runKeys();
  const others = keys.filter((key) => key !== query.get('rk'));
  const ownRun = others.length < keys.length;
  storeRunKeys(others);
  return (Object.keys(FORWARD_PARAMS) as ForwardKey[])
    .filter((key) => ownRun || (key !== 'run' && key !== 'rk'))
    .map((key) => [key, query.get(key)] as const)
    .filter(([key, value]) => passes(key, value))
    .map(([key, value]) => `&${key}=${encodeURIComponent(value as string)}`)
    .join('');
}

function jsonOf(params: unknown): string {
  if (typeof params !== 'object' || params === null || Array.isArray(params)) return '';
  try {
    return JSON.stringify(params) ?? '';
  } catch {
    return '';
  }
}

/** The host's address for a request, or nothing when the request doesn't qualify. */
export function buildOpenUrl(request: Partial<OpenRequest>): string | undefined {
  const query = new URLSearchParams();
  const set = (key: ForwardKey, value: unknown) => {
    if (passes(key, value)) query.set(key, value);
  };
  const { app } = request;
  if (app === 'canvas') {
    set('wf', request.wf);
    if (!query.has('wf')) return undefined;
    set('rid', request.runId);
    set('node', request.node);
    return `/studio/canvas?${query}`;
  }
  if (app === 'tools') {
    set('src', request.src);
    return query.has('src') ? `/studio/tools?${query}` : undefined;
  }
  if (!findTool(app)) return undefined;
  set('rsid', request.rsid);
  set('reuse', request.reuse);
  set('prompt', typeof request.prompt === 'string' ? request.prompt.slice(0, 2000) : undefined);
  set('frame', request.frame);
  set('wf', request.wf);
  set('rid', request.runId);
  set('mdl', request.model);
  if (Number.isInteger(request.step)) set('step', String(request.step));
  const options = jsonOf(request.params);
  if (options.length > 2) set('np', options);
  if (request.run === true) {
    query.set('run', '1');
    query.set('rk', newRunKey());
  }
  return query.size > 0 ? `/studio/${app}?${query}` : undefined;
}
