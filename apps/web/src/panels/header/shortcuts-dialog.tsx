import { Fragment, useEffect, useState } from 'react';
import { toast } from 'sonner';
import type { ActionId } from '../../actions/actions.ts';
import { useKeybindingsStore } from '../../actions/keybindings-store.ts';
import { type ShortcutHelpItem, useKeyboardShortcutsHelp } from '../../actions/shortcuts-help.ts';
import { groupBy } from '../../lib/group-by.ts';
import { Button } from '../../ui/button.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../ui/dialog.tsx';
import { focusPanel } from '../../ui/layers.tsx';

interface ShortcutsDialogProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
}

export const ShortcutsDialog = ({ isOpen, onOpenChange }: ShortcutsDialogProps) => (
  <Dialog open={isOpen} onOpenChange={onOpenChange}>
    <DialogContent
      className="flex max-h-[80dvh] flex-col overflow-hidden"
      aria-describedby={undefined}
      onOpenAutoFocus={focusPanel}
    >
      <Shortcuts />
    </DialogContent>
  </Dialog>
);

function Shortcuts() {
  const { shortcuts } = useKeyboardShortcutsHelp();
  const [recorded, setRecorded] = useState<ActionId | null>(null);
  useRecording(recorded, setRecorded);
  return (
    <>
      <DialogHeader>
        <DialogTitle>키보드 단축키</DialogTitle>
      </DialogHeader>
      <DialogBody className="min-h-0 gap-6 overflow-y-auto">
        {[...groupBy(shortcuts, ({ category }) => category)].map(([category, items]) => (
          <section key={category} className="flex flex-col gap-1">
            <h3 className="text-muted-foreground text-xs uppercase">{category}</h3>
            {items.map((item) => (
              <ShortcutRow
                key={item.id}
                item={item}
                isRecording={recorded === item.action}
                onRecord={() => setRecorded(item.action)}
              />
            ))}
          </section>
        ))}
      </DialogBody>
      <DialogFooter>
        <Button variant="destructive" onClick={useKeybindingsStore.getState().resetToDefaults}>
          Reset to default
        </Button>
      </DialogFooter>
    </>
  );
}

interface ShortcutRowProps {
  item: ShortcutHelpItem;
  isRecording: boolean;
  onRecord: () => void;
}

const ShortcutRow = ({ item, isRecording, onRecord }: ShortcutRowProps) => (
  <div className="flex min-h-9 items-center justify-between gap-4">
    <span className="text-sm">{item.description}</span>
    <span className="flex shrink-0 items-center gap-1.5">
      {item.keys.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && <span className="text-muted-foreground text-xs">or</span>}
          <button
            type="button"
            aria-label={`${item.description}: ${key}`}
            aria-pressed={isRecording}
            title={isRecording ? 'Press any key combination...' : 'Click to edit shortcut'}
            onClick={(event) => {
              event.preventDefault();
              event.stopPropagation(); // the click that ends a recording
              onRecord();
            }}
            className="group flex cursor-pointer gap-1 rounded-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
          >
            {key.split('+').map((part) => (
              <kbd
                key={part}
                className="min-w-7 rounded-sm border bg-background px-1.5 py-0.5 font-sans text-xs transition-colors group-hover:bg-accent group-aria-pressed:border-primary group-aria-pressed:text-primary"
              >
                {part}
              </kbd>
            ))}
          </button>
        </Fragment>
      ))}
    </span>
  </div>
);

/** Binds the next keys pressed to the action. A click anywhere leaves it as it is. */
function useRecording(action: ActionId | null, setAction: (action: null) => void): void {
  useEffect(() => {
    if (!action) return;
    const store = useKeybindingsStore.getState();
    const controller = new AbortController();
    const options = { capture: true, signal: controller.signal };
    const end = () => setAction(null);
    const press = (event: KeyboardEvent) => {
      event.preventDefault();
      event.stopPropagation();
      const key = store.getKeybindingString(event);
      if (!key || event.repeat) return; // a modifier alone, or the Enter that chose the row, still held
      const conflict = store.validateKeybinding({ key, action });
      if (conflict) toast.error(`Key "${key}" is already bound to "${conflict.existingAction}"`);
      else {
        for (const old of store.getKeybindingsForAction(action)) store.removeKeybinding(old);
        store.updateKeybinding({ key, action });
      }
      end();
    };
    store.setIsRecording(true);
    window.addEventListener('keydown', press, options);
    document.addEventListener('click', end, { signal: controller.signal });
    return () => {
      controller.abort();
      store.setIsRecording(false);
    };
  }, [action, setAction]);
}
