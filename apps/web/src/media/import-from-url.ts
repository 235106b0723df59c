import { toast } from 'sonner';
import type { Editor } from '../editor/editor.ts';
import { holdPage } from '../lib/hold-page.ts';
import { mayFetch } from '../lib/host-contract.ts';
import { processMediaAssets } from './process-media-assets.ts';

const LONGEST_ADDRESS = 2000;
const LONGEST_DATA = 40_000_000;

/** The address of a medium from outside, or null when it must not be fetched. */
export function resolveImportUrl(text: string | null | undefined): URL | null {
  if (!text) return null;
  const isData = text.startsWith('data:');
  if (text.length > (isData ? LONGEST_DATA : LONGEST_ADDRESS)) return null;
  const { origin } = window.location;
  const url = URL.parse(text, origin);
  return url && (isData || mayFetch(url, origin)) ? url : null;
}

function getFileName({ protocol, pathname }: URL): string {
  const last = protocol === 'data:' ? '' : pathname.slice(pathname.lastIndexOf('/') + 1);
  return decodeURIComponent(last) || 'imported-media';
}

async function download(url: URL, name: string): Promise<File> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const blob = await response.blob();
  return new File([blob], name || getFileName(url), { type: blob.type || 'application/octet-stream' });
}

/** Brings a medium into the media of the open project, and tells the user how it went. */
export async function importFromUrl(input: {
  editor: Pick<Editor, 'project' | 'media'>;
  url: string;
  name?: string;
}): Promise<void> {
  const { editor, name = '' } = input;
  const url = resolveImportUrl(input.url);
  if (!url) {
    toast.error('가져올 수 없는 미디어 주소예요.');
    return;
  }
  const projectId = editor.project.getActive().metadata.id;
  const id = toast.loading('미디어 가져오는 중…');
  try {
    const stored = await holdPage(async () => {
      const [asset] = await processMediaAssets({ files: [await download(url, name)] });
      return asset && editor.media.addMediaAsset({ projectId, asset });
    });
    if (!stored) throw new Error('Nothing was stored');
    toast.success('미디어를 가져왔어요 — 왼쪽 자산 패널에서 확인하세요.', { id });
  } catch (error) {
    console.error('The import failed', error);
    toast.error('미디어를 가져오지 못했어요.', { id });
  }
}
