import { isHttpUrl, parseRecord } from '../../../lib/base/text.ts';
import type { Params } from './models.ts';
import { isTab, type Tab } from './tabs.ts';

/** What the page's address asks for; texts are empty when absent. */
export interface PageRequest {
  query: URLSearchParams;
  tab: Tab;
  prompt: string;
  /** The start frame of a video. */
  frame: string;
  modelId: string;
  params: Params;
  /** The session to restore. */
  session: string;
  /** The id of one generation to restore. */
  reuse: string;
  /** The address brings work along: the page doesn't begin with the gallery. */
  prepared: boolean;
}

/** Nothing when the address names no tab. */
export function readRequest(query: URLSearchParams): PageRequest | undefined {
  const text = (key: string) => query.get(key) ?? '';
  const tab = text('embed');
  if (!isTab(tab)) return undefined;
  return {
    query,
    tab,
    prompt: text('prompt').slice(0, 2000),
    frame: isHttpUrl(text('frame')) ? text('frame') : '',
    modelId: text('mdl'),
    params: parseRecord(text('np')) ?? {},
    session: text('rsid'),
    reuse: text('reuse'),
    prepared: ['prompt', 'run', 'mdl', 'frame'].some(text),
  };
}
