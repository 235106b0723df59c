/*
 * Shows the library of cards by section and narrows it as the user types. The full tree is kept in
 * state and the visible sections are worked out from it and the query on each render, so the
 * heading counts, the cards and the "nothing found" line cannot disagree. What a click or a drag
 * does is left to EffectCard.
 */
import { Search } from 'lucide-react';
import { useState } from 'react';
import { countLeaves, filterEffectsPanelTree } from '../../../model/effects/panel-tree.ts';
import { Input } from '../../../ui/input.tsx';
import { PanelView } from '../panel-view.tsx';
import { buildLibrary } from './cards.ts';
import { EffectCard } from './effect-card.tsx';

/** The library of all that can be put on a clip. */
export function EffectsPanel() {
  // Passed without being called, so that React builds the tree for the first state and not again
  // at every keystroke.
  const [tree] = useState(buildLibrary);
  const [query, setQuery] = useState('');
  // Always filtered from the full tree, never from the last result, so deleting letters brings
  // cards back. The counts in the headings are those of the matches: "블러" leaves 2 under the
  // screen effects and 1 under the transitions.
  const sections = filterEffectsPanelTree({ tree, query });
  return (
    <PanelView title="효과" contentClassName="flex flex-col gap-3">
      <div className="relative flex items-center">
        <Search className="pointer-events-none absolute left-2 size-3.5 text-muted-foreground" />
        <Input
          size="xs"
          className="pl-7"
          placeholder="효과 검색"
          aria-label="효과 검색"
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
      </div>
      {sections.length === 0 && (
        <p className="wrap-anywhere py-4 text-center text-muted-foreground text-sm">
          “{query}” 에 맞는 효과가 없어요
        </p>
      )}
      {sections.map((section) => (
        <section key={section.key} aria-label={section.title}>
          <h3 className="pb-1 font-medium text-xs">
            {section.title}{' '}
            <span className="font-normal text-muted-foreground">{countLeaves({ tree: [section] })}</span>
          </h3>
          <div className="grid grid-cols-[repeat(auto-fill,minmax(68px,1fr))] gap-1">
            {section.items.map((card) => (
              <EffectCard key={card.id} card={card} />
            ))}
          </div>
        </section>
      ))}
      <p className="text-muted-foreground text-xs leading-relaxed">
        클립을 고르고 카드를 누르면 걸려요 (클립 위로 끌어도 돼요). 전환은 고른 클립과 다음 클립 사이에.
        마스크는 누르면 걸리고, 모양·크기는 오른쪽 마스크 탭에서 바꿉니다.
      </p>
    </PanelView>
  );
}
