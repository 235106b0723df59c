import { useEffect, useState } from 'react';
import { useLocation } from 'wouter';
import { useEditor } from '../editor/use-editor.ts';

const LONGEST_NAME = 60;

/** Opens a medium of the Studio in a project of its own: `?url=…&name=…`. */
export function ImportPage() {
  const { project } = useEditor();
  const [, navigate] = useLocation();
  const [message, setMessage] = useState('편집기 준비 중…');

  useEffect(() => {
    const query = new URLSearchParams(window.location.search);
    const url = query.get('url');
    const name = (query.get('name') || 'TAVO 생성물 편집').slice(0, LONGEST_NAME);
    if (!url) {
      setMessage('가져올 미디어 주소가 없어요.');
      return;
    }
    project.createNewProject({ name }).then(
      (id) =>
        navigate(`/editor?p=${encodeURIComponent(id)}&import=${encodeURIComponent(url)}`, { replace: true }),
      () => setMessage('프로젝트를 만들지 못했어요.'),
    );
  }, [project, navigate]);

  return (
    <p className="flex min-h-dvh items-center justify-center p-6 text-center text-muted-foreground text-sm">
      {message}
    </p>
  );
}
