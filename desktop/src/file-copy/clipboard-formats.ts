/** How each system wants a copied file on its clipboard. */
import type { DesktopRuntime } from '../runtime/types.ts';
import type { Run } from '../system/programs.ts';

/** The path comes in base64 on the input: a command line would interpret it, and the console's code page spoil it. */
const PS_SET_CLIPBOARD =
  'Set-Clipboard -LiteralPath ([Text.Encoding]::UTF8.GetString([Convert]::FromBase64String([Console]::In.ReadLine())))';
const POWERSHELL_LIMIT_MS = 10_000;

type PutFile = (path: string, clipboard: DesktopRuntime['clipboard'], run: Run) => Promise<void>;

export const PUT_FILE: Partial<Record<NodeJS.Platform, PutFile>> = {
  async win32(path, clipboard, run) {
    // Never both: some programs would then paste the file, and others its path.
    if (await winCopyFileDrop(path, run)) return;
    await clipboard.writeBuffer('FileNameW', Buffer.from(`${path}\0`, 'utf16le'));
  },
  darwin: (path, clipboard) => clipboard.writeBuffer('NSFilenamesPboardType', Buffer.from(filesPlist(path))),
};

function winCopyFileDrop(path: string, run: Run): Promise<boolean> {
  const args = ['-NoProfile', '-NonInteractive', '-STA', '-Command', PS_SET_CLIPBOARD];
  return run('powershell.exe', args, POWERSHELL_LIMIT_MS, Buffer.from(path).toString('base64')).then(
    () => true,
    () => false,
  );
}

function filesPlist(path: string): string {
  const escaped = path.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
    `<plist version="1.0"><array><string>${escaped}</string></array></plist>`,
  ].join('');
}
