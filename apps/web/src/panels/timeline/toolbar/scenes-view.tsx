import { Check, ListChecks, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { toast } from 'sonner';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { Button } from '../../../ui/button.tsx';
import { ConfirmDialog } from '../../../ui/confirm-dialog.tsx';
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from '../../../ui/sheet.tsx';

/** Lists the project's scenes at the side of the window, to open one or to delete some. */
export function ScenesView({ trigger }: { trigger: ReactNode }) {
  const { scenes: manager } = useEditor();
  const scenes = useEditor((editor) => editor.scenes.getScenes());
  const activeId = useEditor((editor) => editor.scenes.getActiveSceneOrNull()?.id);
  /** In the order of selection; null while scenes are opened, not selected. */
  const [selection, setSelection] = useState<readonly string[] | null>(null);
  const selected = selection?.filter((id) => scenes.some((scene) => scene.id === id));

  const press = (sceneId: string) => {
    if (!selected) void manager.switchToScene({ sceneId });
    else
      setSelection(
        selected.includes(sceneId) ? selected.filter((id) => id !== sceneId) : [...selected, sceneId],
      );
  };
  const deleteSelected = () => {
    for (const sceneId of selected ?? []) {
      manager
        .deleteScene({ sceneId })
        .catch((error: Error) => toast.error(error.message || 'Failed to delete scene'));
    }
    setSelection(null);
  };
  return (
    <Sheet>
      <SheetTrigger asChild>{trigger}</SheetTrigger>
      <SheetContent>
        <SheetHeader>
          <SheetTitle>{selected ? `Select scenes (${selected.length})` : 'Scenes'}</SheetTitle>
          <SheetDescription>
            {selected ? 'Select scenes to delete' : 'Switch between scenes in your project'}
          </SheetDescription>
        </SheetHeader>
        <div className="flex gap-2">
          <Button
            size="sm"
            variant={selected ? 'default' : 'outline'}
            onClick={() => setSelection(selected ? null : [])}
          >
            <ListChecks />
            {selected ? 'Cancel' : 'Select'}
          </Button>
          {selected && (
            <DeleteScenesDialog
              count={selected.length}
              disabled={scenes.some(({ id, isMain }) => isMain && selected.includes(id))}
              onDelete={deleteSelected}
            />
          )}
        </div>
        <div className="flex flex-col gap-2">
          {scenes.length === 0 && <p className="text-muted-foreground text-sm">No scenes available</p>}
          {scenes.map(({ id, name }) => {
            const isMarked = selected ? selected.includes(id) : id === activeId;
            const marked = selected
              ? 'border-foreground/30 bg-accent'
              : 'border-primary text-primary hover:text-primary';
            return (
              <Button
                key={id}
                variant="outline"
                aria-pressed={isMarked}
                className={cn('w-full justify-between font-normal', isMarked && marked)}
                onClick={() => press(id)}
              >
                <span className="truncate">{name}</span>
                {isMarked && <Check />}
              </Button>
            );
          })}
        </div>
      </SheetContent>
    </Sheet>
  );
}

function DeleteScenesDialog(props: { count: number; disabled: boolean; onDelete: () => void }) {
  const { count, disabled, onDelete } = props;
  return (
    <ConfirmDialog
      trigger={
        <Button size="sm" variant="destructive" disabled={disabled}>
          <Trash2 />
          Delete ({count})
        </Button>
      }
      title="장면 삭제"
      text={`Are you sure you want to delete ${count} scene${count === 1 ? '' : 's'}? This action cannot be undone.`}
      cancelText="Cancel"
      confirmText="Delete"
      onConfirm={onDelete}
    />
  );
}
