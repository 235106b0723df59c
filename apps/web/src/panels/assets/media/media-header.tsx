/*
 * Draws the buttons at the top of the media tab: view mode, sort order and the sources of new
 * files. View and sort are read from and written to the panel's store, where the asset list picks
 * them up, so nothing passes between header and list directly. Importing is handed back to the
 * parent through onImport. One isDisabled flag switches off all the buttons together.
 */
import { ArrowUpDown, LayoutGrid, Library, List, Upload } from 'lucide-react';
import type { ReactNode } from 'react';
import { isFramed, pickFromLibrary } from '../../../media/tavo-bridge.ts';
import { Button } from '../../../ui/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../../ui/dropdown-menu.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../../ui/tooltip.tsx';
import { type MediaSortKey, useAssetsPanelStore } from '../assets-panel-store.ts';

/**
 * The order here is the order in the menu, and the Record type demands a label for every sort key.
 */
const SORT_LABELS: Readonly<Record<MediaSortKey, string>> = {
  name: '이름',
  type: '종류',
  duration: '길이',
  size: '파일 크기',
};
const SORT_KEYS = Object.keys(SORT_LABELS) as MediaSortKey[];

interface MediaHeaderProps {
  /**
   * True while files are being imported.
   */
  isDisabled: boolean;
  onImport: () => void;
}

/**
 * The library button appears only when isFramed() holds; the import button is there in either
 * case.
 */
export function MediaHeader({ isDisabled, onImport }: MediaHeaderProps) {
  return (
    <>
      <ViewButton isDisabled={isDisabled} />
      <SortMenu isDisabled={isDisabled} />
      {isFramed() && (
        <SourceButton
          text="라이브러리"
          icon={<Library />}
          isDisabled={isDisabled}
          onClick={pickFromLibrary}
        />
      )}
      <SourceButton text="가져오기" icon={<Upload />} isDisabled={isDisabled} onClick={onImport} />
    </>
  );
}

interface SourceButtonProps {
  text: string;
  icon: ReactNode;
  isDisabled: boolean;
  onClick: () => void;
}

/** As the panel narrows the icon goes first, since newcomers look for the word; then the word gives way to it. */
const SourceButton = ({ text, icon, isDisabled, onClick }: SourceButtonProps) => (
  <Button
    variant="outline"
    size="sm"
    className="gap-1.5 px-1.5 text-xs @min-[12rem]:@max-[18rem]:[&_svg]:hidden"
    aria-label={text}
    title={text}
    disabled={isDisabled}
    onClick={onClick}
  >
    {icon} <span className="@max-[12rem]:hidden">{text}</span>
  </Button>
);

/**
 * With asChild the trigger puts its props on the child instead of adding a button of its own, so
 * the child must be one element that accepts them. SortMenu nests a menu trigger in it, and both
 * end up on the same button.
 */
const WithTooltip = ({ text, children }: { text: string; children: ReactNode }) => (
  <Tooltip>
    <TooltipTrigger asChild>{children}</TooltipTrigger>
    <TooltipContent>{text}</TooltipContent>
  </Tooltip>
);

function ViewButton({ isDisabled }: { isDisabled: boolean }) {
  const viewMode = useAssetsPanelStore((state) => state.mediaViewMode);
  const setMediaViewMode = useAssetsPanelStore((state) => state.setMediaViewMode);
  const isGrid = viewMode === 'grid';
  // Names the view that a click leads to, not the current one; the icon follows the same rule.
  const text = isGrid ? '목록으로 보기' : '바둑판으로 보기';
  return (
    <WithTooltip text={text}>
      <Button
        variant="ghost"
        size="icon"
        className="h-7 w-6"
        aria-label={text}
        disabled={isDisabled}
        onClick={() => setMediaViewMode(isGrid ? 'list' : 'grid')}
      >
        {isGrid ? <List className="size-4" /> : <LayoutGrid className="size-4" />}
      </Button>
    </WithTooltip>
  );
}

function SortMenu({ isDisabled }: { isDisabled: boolean }) {
  const sortBy = useAssetsPanelStore((state) => state.mediaSortBy);
  const order = useAssetsPanelStore((state) => state.mediaSortOrder);
  const setMediaSort = useAssetsPanelStore((state) => state.setMediaSort);
  const isAscending = order === 'asc';
  // Unlike the text of the view button, this one tells the present state.
  const text = `정렬 (${isAscending ? '오름차순' : '내림차순'})`;
  return (
    <DropdownMenu>
      <WithTooltip text={text}>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost" size="icon" className="h-7 w-6" aria-label={text} disabled={isDisabled}>
            <ArrowUpDown className="size-4" />
          </Button>
        </DropdownMenuTrigger>
      </WithTooltip>
      <DropdownMenuContent align="end">
        {SORT_KEYS.map((key) => {
          // Choosing the current key turns the direction round, and another key starts ascending.
          // From name ascending, a click on name gives descending, a further one ascending again,
          // and a click on size gives size ascending.
          const isCurrent = key === sortBy;
          return (
            <DropdownMenuItem
              key={key}
              onSelect={() => setMediaSort({ key, order: isCurrent && isAscending ? 'desc' : 'asc' })}
            >
              {SORT_LABELS[key]}
              {isCurrent && (isAscending ? ' ↑' : ' ↓')}
            </DropdownMenuItem>
          );
        })}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
