/*
 * Blocks the projects page with a spinner while the project manager reports a running migration.
 * Opening and closing both follow `isMigrating` from the editor's state, so no local state or
 * close handler is involved.
 */
import { LoaderCircle } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '../../../ui/dialog.tsx';
import { focusPanel } from '../../../ui/layers.tsx';

/**
 * Cancelling the event keeps Escape and a press outside from dismissing the dialog while the
 * upgrade runs.
 */
const stay = (event: Event) => event.preventDefault();

/** Shows by itself while stored projects are brought to the newest format; there is no way to close it. */
export function MigrationDialog() {
  // A null `projectName` selects the general wording: null with versions 3 and 4 reads "Upgrading
  // projects from v3 to v4", while a name is quoted instead.
  const { isMigrating, fromVersion, toVersion, projectName } = useEditor((editor) =>
    editor.project.getMigrationState(),
  );
  return (
    <Dialog open={isMigrating}>
      <DialogContent
        hasCloseButton={false}
        onOpenAutoFocus={focusPanel}
        onEscapeKeyDown={stay}
        onPointerDownOutside={stay}
      >
        <DialogHeader>
          <DialogTitle>{projectName === null ? 'Updating projects' : 'Updating project'}</DialogTitle>
          <DialogDescription>
            Upgrading {projectName === null ? 'projects' : `"${projectName}"`} from v{fromVersion} to v
            {toVersion}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="items-center">
          <LoaderCircle className="size-8 animate-spin text-muted-foreground" aria-hidden="true" />
        </DialogBody>
      </DialogContent>
    </Dialog>
  );
}
