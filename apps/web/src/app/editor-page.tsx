import { Link } from 'wouter';
import { Button } from '../ui/button.tsx';

/** The place of the editing surface, which is not built yet. */
export const EditorPage = () => (
  <main className="flex min-h-dvh flex-col items-center justify-center gap-4 p-6 text-center">
    <p className="text-muted-foreground text-sm">편집 화면은 아직 만드는 중이에요.</p>
    <Button variant="outline" asChild>
      <Link href="/projects">모든 프로젝트</Link>
    </Button>
  </main>
);
