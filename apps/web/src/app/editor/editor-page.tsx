import { useSearchParams } from 'wouter';
import { EditorHeader } from '../../panels/header/editor-header.tsx';
import { DegradedHint } from './degraded-hint.tsx';
import { EditorLayout } from './editor-layout.tsx';
import { EditorProvider } from './editor-provider.tsx';
import { MobileGate } from './mobile-gate.tsx';

/** Edits the project that the address names: `?p=…`. */
export function EditorPage() {
  const [query] = useSearchParams();
  return (
    <MobileGate>
      <EditorProvider projectId={query.get('p') ?? ''}>
        <div className="tavo-editor flex h-dvh flex-col overflow-hidden">
          <DegradedHint />
          <EditorHeader />
          <EditorLayout />
        </div>
      </EditorProvider>
    </MobileGate>
  );
}
