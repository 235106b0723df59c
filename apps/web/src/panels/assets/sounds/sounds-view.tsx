import { useEffect } from 'react';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../../ui/tabs.tsx';
import { SavedSoundsList } from './saved-sounds-list.tsx';
import { loadSavedSounds } from './saved-sounds-store.ts';
import { SoundEffectsList } from './sound-effects-list.tsx';

const CONTENT = 'min-h-0 grow flex-col data-[state=active]:flex';

/** Sound effects to listen to, to keep and to put on the timeline. */
export function SoundsView() {
  useEffect(() => void loadSavedSounds(), []);
  return (
    <Tabs defaultValue="sound-effects" className="flex size-full flex-col">
      <TabsList className="h-11 shrink-0 gap-1 rounded-none border-b px-3">
        <TabsTrigger value="sound-effects">효과음</TabsTrigger>
        <TabsTrigger value="saved">저장됨</TabsTrigger>
      </TabsList>
      <TabsContent value="sound-effects" className={CONTENT}>
        <SoundEffectsList />
      </TabsContent>
      <TabsContent value="saved" className={CONTENT}>
        <SavedSoundsList />
      </TabsContent>
    </Tabs>
  );
}
