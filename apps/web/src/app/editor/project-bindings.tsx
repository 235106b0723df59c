import { useEffect } from 'react';
import { listenForShortcuts } from '../../actions/key-listener.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { leaveField } from '../../lib/dom.ts';
import { LEAVE_EVENT } from '../../lib/host-contract.ts';
import { useTimelineStore } from '../../panels/timeline/timeline-store.ts';
import { useEditorActions } from './use-editor-actions.ts';
import { useEditorSelectionScope } from './use-editor-selection-scope.ts';

function useKeybindingsListener(): void {
  const { clipboard } = useEditor();
  useEffect(() => listenForShortcuts({ canPaste: () => clipboard.hasEntry() }), [clipboard]);
}

/** What works in the background while a project is open. */
export function ProjectBindings() {
  const { command, playback, save } = useEditor();
  const isRippleEnabled = useTimelineStore((state) => state.rippleEditingEnabled);

  useEffect(() => {
    command.isRippleEnabled = isRippleEnabled;
  }, [command, isRippleEnabled]);

  useEffect(() => {
    const ask = (event: BeforeUnloadEvent) => {
      leaveField();
      if (save.getIsDirty()) event.preventDefault();
    };
    // A window out of sight may be closed without a question.
    const store = () => {
      if (document.hidden && save.getIsDirty()) void save.flush();
    };
    const storeForHost = ({ detail: writes }: CustomEventInit<Promise<unknown>[]>) => {
      playback.pause();
      leaveField();
      if (save.getIsDirty()) writes?.push(save.flush());
    };
    const controller = new AbortController();
    window.addEventListener(LEAVE_EVENT, storeForHost, controller);
    // Going back ends no typing by itself. Not every browser has it.
    window.navigation?.addEventListener('navigate', leaveField, controller);
    window.addEventListener('beforeunload', ask, controller);
    document.addEventListener('visibilitychange', store, controller);
    return () => controller.abort();
  }, [playback, save]);

  useKeybindingsListener();
  useEditorActions();
  useEditorSelectionScope();
  return null;
}
