import { Upload } from 'lucide-react';
import { useState } from 'react';
import { KEEPS_KEYS_ATTRIBUTE } from '../../actions/key-listener.ts';
import { Button } from '../../ui/button.tsx';
import { ExportDialog } from './export-dialog.tsx';

export function ExportButton() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button {...{ [KEEPS_KEYS_ATTRIBUTE]: '' }} className="h-8" onClick={() => setIsOpen(true)}>
        <Upload />
        내보내기
      </Button>
      <ExportDialog open={isOpen} onOpenChange={setIsOpen} />
    </>
  );
}
