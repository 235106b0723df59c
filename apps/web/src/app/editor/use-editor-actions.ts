import { useEffect } from 'react';
import type { ActionId } from '../../actions/actions.ts';
import { type ActionHandler, bindAction, unbindAction } from '../../actions/bus.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { makeEditorActions } from './editor-actions.ts';

/** Lets keys, menus, toolbars and the host window act on the open project. */
export function useEditorActions(): void {
  const editor = useEditor();
  useEffect(() => {
    const actions = Object.entries(makeEditorActions(editor)) as [ActionId, ActionHandler][];
    for (const [action, handler] of actions) bindAction(action, handler);
    return () => {
      for (const [action, handler] of actions) unbindAction(action, handler);
    };
  }, [editor]);
}
