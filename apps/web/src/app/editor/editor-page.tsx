import { useLayoutEffect } from 'react';
import { useSearchParams } from 'wouter';
import { EditorHeader } from '../../panels/header/editor-header.tsx';
import { DegradedHint } from './degraded-hint.tsx';
import { EditorLayout } from './editor-layout.tsx';
import { EditorProvider } from './editor-provider.tsx';
import { MobileGate } from './mobile-gate.tsx';

/** Edits the project that the address names: `?p=…`. */
export function EditorPage() {
  const [query] = useSearchParams();
  useEditorLook();
  return (
    <MobileGate>
      <EditorProvider projectId={query.get('p') ?? ''}>
        <div className="flex h-dvh flex-col overflow-hidden">
          <DegradedHint />
          <EditorHeader />
          <EditorLayout />
        </div>
      </EditorProvider>
    </MobileGate>
  );
}

/** On the page itself, because menus and dialogs are drawn beside the editor, not inside it. */
function useEditorLook(): void {
  useLayoutEffect(() => {
    document.body.classList.add('tavo-editor');
    return () => document.body.classList.remove('tavo-editor');
  }, []);
}
