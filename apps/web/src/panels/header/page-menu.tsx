import { Command, LogOut } from 'lucide-react';
import { useState } from 'react';
import { toast } from 'sonner';
import { useLocation } from 'wouter';
import { useEditor } from '../../editor/use-editor.ts';
import { withBasePath } from '../../lib/base-path.ts';
import { Button } from '../../ui/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../ui/dropdown-menu.tsx';
import { ShortcutsDialog } from './shortcuts-dialog.tsx';

const TAVO_LOGO_URL = withBasePath('/logos/tavo-logo.png');

export function PageMenu() {
  const { isClosing, close } = useCloseProject();
  const [hasShortcuts, setHasShortcuts] = useState(false);
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost" size="icon">
            <img src={TAVO_LOGO_URL} alt="TAVO" width={32} height={32} className="size-5 dark:invert" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="min-w-44">
          <DropdownMenuItem icon={<LogOut />} disabled={isClosing} onSelect={close}>
            프로젝트 닫기
          </DropdownMenuItem>
          <DropdownMenuItem icon={<Command />} onSelect={() => setHasShortcuts(true)}>
            단축키
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <ShortcutsDialog isOpen={hasShortcuts} onOpenChange={setHasShortcuts} />
    </>
  );
}

/** Nothing is given up unless the user says so: a project that can't be stored stays open. */
function useCloseProject() {
  const { project } = useEditor();
  const [, navigate] = useLocation();
  const [isClosing, setIsClosing] = useState(false);

  const giveUp = () => {
    project.closeProject();
    navigate('/projects');
  };
  const close = async () => {
    setIsClosing(true);
    if (await project.prepareExit()) return navigate('/projects');
    setIsClosing(false);
    toast.error('저장하지 못해서 프로젝트를 닫지 않았어요', {
      duration: 30_000,
      action: { label: '저장하지 않고 닫기', onClick: giveUp },
    });
  };
  return { isClosing, close };
}
