/*
 * Offers one button for everything and one for each section, with the number of assets in each. It
 * keeps no state: the parent passes the filter in and gets the choice back.
 */
import { cn } from '../../../lib/cn.ts';
import { Button } from '../../../ui/button.tsx';
import { MEDIA_TYPE_LABELS, type MediaFilter, type MediaSection } from './media-list.ts';

interface MediaFilterBarProps {
  sections: readonly MediaSection[];
  filter: MediaFilter;
  onChange: (filter: MediaFilter) => void;
}

export function MediaFilterBar({ sections, filter, onChange }: MediaFilterBarProps) {
  const total = sections.reduce((sum, { assets }) => sum + assets.length, 0);
  // Built from the unfiltered sections, so the numbers stay put whichever filter is on. Three
  // videos and two pictures give 5, 3 and 2; a type without assets has no button.
  const choices: readonly (readonly [MediaFilter, string])[] = [
    ['all', `전체 ${total}`],
    ...sections.map(({ type, assets }) => [type, `${MEDIA_TYPE_LABELS[type]} ${assets.length}`] as const),
  ];
  return (
    <div className="flex flex-wrap gap-0.5">
      {choices.map(([choice, label]) => (
        <Button
          key={choice}
          size="sm"
          className={cn('max-w-20 grow border px-1 text-xs', choice !== filter && 'border-transparent')}
          variant={choice === filter ? 'secondary' : 'ghost'}
          aria-pressed={choice === filter}
          onClick={() => onChange(choice)}
        >
          {label}
        </Button>
      ))}
    </div>
  );
}
