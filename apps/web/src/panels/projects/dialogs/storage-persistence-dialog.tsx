/*
 * Asks the user for lasting storage where a question is needed, and otherwise requests it without
 * showing anything. One check after mounting decides whether the dialog opens; a refusal is
 * remembered in the preferences, so later mounts stay quiet.
 */
import { useEffect, useState } from 'react';
import { preferencesStorage } from '../../../lib/preferences-storage.ts';
import { Button } from '../../../ui/button.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../ui/dialog.tsx';

const DISMISSED = 'framora-storage-persist-dismissed';

/** Browsers may delete what pages store when the disk runs full, unless they were asked not to. */
export function StoragePersistenceDialog() {
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    askForPersistence()
      .then(setIsOpen)
      .catch((error: unknown) => console.error('The browser could not be asked to keep the projects', error));
  }, []);

  // Serves "Not now" and also `onOpenChange`, so closing the dialog in another way counts as the
  // same lasting refusal.
  const dismiss = () => {
    preferencesStorage.setItem(DISMISSED, 'true');
    setIsOpen(false);
  };
  // Closes by state alone, which leaves the refusal unwritten. Once storage is granted,
  // `persisted()` keeps the question away.
  const allow = () => {
    setIsOpen(false);
    void navigator.storage.persist();
  };

  return (
    <Dialog open={isOpen} onOpenChange={dismiss}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Don't lose your projects</DialogTitle>
        </DialogHeader>
        <DialogBody className="gap-2 text-sm">
          <p>Your browser can automatically delete your projects when storage runs low.</p>
          <p>Allow Framora to protect them?</p>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={dismiss}>
            Not now
          </Button>
          <Button onClick={allow}>허용</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** Says whether the user has to be asked first: Firefox shows a question of its own, others decide alone. */
async function askForPersistence(): Promise<boolean> {
  // Browsers without this interface, or pages outside a secure context, have nothing to ask for.
  if (!navigator.storage?.persist) return false;
  if (await navigator.storage.persisted()) return false;
  if (preferencesStorage.getItem(DISMISSED) === 'true') return false;
  if (navigator.userAgent.toLowerCase().includes('firefox')) return true;
  // Reached outside Firefox: the request is made at once, and its answer does not matter because
  // no dialog follows.
  await navigator.storage.persist();
  return false;
}
