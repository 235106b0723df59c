import { Component, type ReactNode } from 'react';
import { Button } from '../ui/button.tsx';

/** In place of a page that failed: what went wrong, and the way on. */
export class PageFailure extends Component<{ children: ReactNode }, { error: unknown }> {
  override state = { error: null };

  static getDerivedStateFromError(error: unknown) {
    return { error: error ?? new Error() };
  }

  override render() {
    const { error } = this.state;
    if (error === null) return this.props.children;
    return (
      <main
        role="alert"
        className="flex min-h-dvh flex-col items-center justify-center gap-3 p-6 text-center text-sm"
      >
        <h1 className="font-semibold text-lg">화면을 열지 못했어요</h1>
        <p className="max-w-lg text-muted-foreground">{String((error as Partial<Error>).message ?? error)}</p>
        <Button className="mt-2" onClick={() => window.location.reload()}>
          다시 열기
        </Button>
      </main>
    );
  }
}
