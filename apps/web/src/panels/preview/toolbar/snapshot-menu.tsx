/*
 * Offers two ways to keep the current frame: in the TAVO library or as a downloaded file. Both
 * items come from a single useFrameGrab call, so they share its working state, and the trigger is
 * disabled until the running grab ends.
 */
import { Camera } from 'lucide-react';
import { Button } from '../../../ui/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../../ui/dropdown-menu.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../../ui/tooltip.tsx';
import { useFrameGrab } from './use-frame-grab.ts';

export function SnapshotMenu() {
  // Calling the hook once per menu matters: a second call would have a lock of its own, and two
  // grabs could then overlap.
  const { state, saveToFile, saveToTavo } = useFrameGrab();
  return (
    <DropdownMenu>
      <Tooltip>
        <TooltipTrigger asChild>
          <DropdownMenuTrigger asChild>
            <Button
              variant="ghost"
              size="icon"
              className="size-7"
              aria-label="컷 추출"
              disabled={state === 'working'}
            >
              <Camera />
            </Button>
          </DropdownMenuTrigger>
        </TooltipTrigger>
        <TooltipContent>컷 추출</TooltipContent>
      </Tooltip>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={saveToTavo}>TAVO 라이브러리에 저장</DropdownMenuItem>
        <DropdownMenuItem onSelect={saveToFile}>파일로 내려받기</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
