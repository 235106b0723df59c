import { useEffect } from 'react';
import { useEditor } from '../editor/use-editor.ts';
import { answerHostCommand } from './host-commands.ts';
import { importFromUrl } from './import-from-url.ts';
import { listenToHost, postToHost } from './tavo-bridge.ts';

/** Imports the medium that the address names (`?import=…`), once, and those that the host window sends. */
export function useImportFromUrl(): void {
  const editor = useEditor();
  useEffect(() => {
    const address = new URL(window.location.href);
    const url = address.searchParams.get('import');
    if (url !== null) {
      // At once: a reload must not bring it in again.
      address.searchParams.delete('import');
      window.history.replaceState(window.history.state, '', address);
      void importFromUrl({ editor, url });
    }
    return listenToHost(({ type, url: sent, name }) => {
      if (type !== 'tavo:import' || typeof sent !== 'string') return;
      void importFromUrl({ editor, url: sent, name: typeof name === 'string' ? name : '' });
    });
  }, [editor]);
}

/** Lets the host window drive the editor. */
export function useTavoCommands(): void {
  const editor = useEditor();
  useEffect(
    () =>
      listenToHost(({ type, id, name, args }) => {
        if (type !== 'tavo:cmd' || typeof name !== 'string') return;
        postToHost({ type: 'tavo:result', id, name, ...answerHostCommand({ editor, name, args }) });
      }),
    [editor],
  );
}
