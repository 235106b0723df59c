/*
 * Lets library items be dragged to the timeline, or added at the playhead with a button. A hook
 * makes the drag props and remembers where the drag began; the item spreads those props on its
 * picture or row and, for as long as a start is set, draws a ghost that follows the pointer. The
 * drag data itself goes through the timeline's dragSource, which is begun at the start and ended
 * by an effect's cleanup. The hook can also be used alone, with the browser's own drag picture.
 */
import { Plus } from 'lucide-react';
import { type DragEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useEditor } from '../../editor/use-editor.ts';
import { cn } from '../../lib/cn.ts';
import type { MediaTime } from '../../model/time/types.ts';
import type { TimelineDragData } from '../../model/timeline/drag-source.ts';
import { AspectRatio } from '../../ui/aspect-ratio.tsx';
import { Button } from '../../ui/button.tsx';

interface DraggableItemProps {
  name: string;
  preview: ReactNode;
  dragData: TimelineDragData;
  onDragStart?: (input: { e: DragEvent }) => void;
  /**
   * Without it a card has no add button. The compact form shows none in either case.
   */
  onAddToTimeline?: (input: { currentTime: MediaTime }) => void;
  /** Of the card's picture. */
  aspectRatio?: number;
  className?: string;
  containerClassName?: string;
  shouldShowPlusOnDrag?: boolean;
  /**
   * Heeded by the card only; the compact form shows the name regardless.
   */
  shouldShowLabel?: boolean;
  isRounded?: boolean;
  /** A picture over its name, or both in one line. */
  variant?: 'card' | 'compact';
  isDraggable?: boolean;
}

/** In place of the browser's own drag picture, which would show the whole card. */
const nothing = new Image();
// Set when the module loads and not at the first drag, because the browser needs the picture ready
// at the moment a drag starts.
nothing.src = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

/**
 * A point in the viewport, as clientX and clientY give it.
 */
interface Place {
  readonly x: number;
  readonly y: number;
}

/** Something to place on the timeline: dragged there, or added at the playhead with its button. */
export function DraggableItem(props: DraggableItemProps) {
  const { name, preview, onAddToTimeline, aspectRatio = 16 / 9, isRounded = true } = props;
  const { shouldShowPlusOnDrag = true, shouldShowLabel = true, variant = 'card' } = props;
  const { playback } = useEditor();
  const { dragProps, dragStart } = useTimelineDrag(props);
  const ghost = dragStart && (
    <DragGhost start={dragStart} hasPlus={shouldShowPlusOnDrag}>
      {preview}
    </DragGhost>
  );

  // Here the whole row starts a drag. In the card below only the picture does, so its name and add
  // button don't.
  if (variant === 'compact') {
    return (
      <div
        {...dragProps}
        className={cn('flex items-center gap-2.5 rounded-md p-1', props.containerClassName, props.className)}
      >
        <span className="size-10 shrink-0 overflow-hidden rounded-sm">{preview}</span>
        <span className="truncate text-sm" title={name}>
          {name}
        </span>
        {ghost}
      </div>
    );
  }
  return (
    <div className={cn('group/card relative flex flex-col gap-1', props.containerClassName)}>
      <div className={cn('relative', props.className)}>
        <AspectRatio
          ratio={aspectRatio}
          {...dragProps}
          className={cn('overflow-hidden bg-muted outline outline-border', isRounded && 'rounded-md')}
        >
          {preview}
        </AspectRatio>
        {onAddToTimeline && !dragStart && (
          <Button
            size="icon"
            className="absolute right-1.5 bottom-1.5 size-6 rounded-full opacity-0 shadow-md focus-visible:opacity-100 group-hover/card:opacity-100"
            aria-label={`${name} 타임라인에 추가`}
            title="재생 위치에 추가"
            onClick={(event) => {
              // Keeps the click from reaching handlers of elements around the card, and from any
              // default action.
              event.preventDefault();
              event.stopPropagation();
              // Asked for at the click, so the item goes to where the playhead is then and not
              // where it was at the last render.
              onAddToTimeline({ currentTime: playback.getCurrentTime() });
            }}
          >
            <Plus className="size-4" />
          </Button>
        )}
      </div>
      {shouldShowLabel && (
        <span title={name} className="text-muted-foreground text-xs">
          <span className="sr-only">{name}</span>
          <ShortName name={name} />
        </span>
      )}
      {ghost}
    </div>
  );
}

/** A name in one line that keeps its ending, which tells the kind of file. */
function ShortName({ name }: { name: string }) {
  // The last three characters are split off and never cut, while the part before them shrinks with
  // an ellipsis. "holiday-video.mp4" has 17 characters, so it splits at 14 into "holiday-video."
  // and "mp4". The first part gets at least 8 characters: a name of 10 leaves 2 for the ending,
  // and one of 8 or fewer leaves none.
  const end = Math.max(8, name.length - 3);
  return (
    <span aria-hidden="true" className="flex min-w-0">
      <span className="truncate whitespace-pre">{name.slice(0, end)}</span>
      <span className="shrink-0 whitespace-pre">{name.slice(end)}</span>
    </span>
  );
}

interface TimelineDrag extends Pick<DraggableItemProps, 'dragData' | 'onDragStart' | 'isDraggable'> {
  /** Without one, the browser draws what follows the pointer. */
  hasGhost?: boolean;
}

/**
 * Gives the props that make an element a drag source for the timeline, and the point where the
 * current drag began, or null when there is none.
 */
export function useTimelineDrag({
  dragData,
  onDragStart,
  isDraggable = true,
  hasGhost = true,
}: TimelineDrag) {
  const { dragSource } = useEditor().timeline;
  const [dragStart, setDragStart] = useState<Place | null>(null);
  // The effect below depends on this and not on the point. Its cleanup runs when the drag ends as
  // well as on unmount, so dragSource is ended in both cases.
  const isDragging = dragStart !== null;

  // The end of a drag isn't told to an item that has left the page.
  useEffect(() => (isDragging ? () => dragSource.end() : undefined), [isDragging, dragSource]);

  const dragProps = {
    draggable: isDraggable,
    onDragStart: (event: DragEvent) => {
      const { dataTransfer, clientX: x, clientY: y } = event;
      // The browser accepts a drag picture only during dragstart, so this can't be put off to an
      // effect. The same holds for writing to dataTransfer.
      if (hasGhost) dataTransfer.setDragImage(nothing, 0, 0);
      dragSource.begin({ dataTransfer, dragData });
      setDragStart({ x, y });
      onDragStart?.({ e: event });
    },
    // Clearing the state is enough: the cleanup of the effect above then ends dragSource.
    onDragEnd: () => setDragStart(null),
  };
  return { dragProps, dragStart };
}

/**
 * In pixels. It must agree with the size-20 class of the ghost, which is 80 pixels at the usual
 * root font size, or the ghost would sit off the pointer.
 */
const GHOST_SIZE = 80;

/** The picture that follows the pointer. */
function DragGhost({ start, hasPlus, children }: { start: Place; hasPlus: boolean; children: ReactNode }) {
  const ghost = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Moves the element directly, which spares a React render for each event. The events are
    // dragover because the browser sends no mousemove during a drag; a drop target that stops
    // their propagation would hold the ghost still.
    const follow = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) => {
      if (ghost.current) ghost.current.style.transform = placeGhost({ x: clientX, y: clientY });
    };
    document.addEventListener('dragover', follow);
    return () => document.removeEventListener('dragover', follow);
  }, []);
  // Drawn into the body so that a scrolling or clipping panel doesn't cut it off. It takes no
  // pointer events, or it would itself be the element under the pointer and hide the drop target.
  // The style holds only the starting point, which doesn't change during a drag, so a render
  // leaves the later moves in place.
  return createPortal(
    <div
      ref={ghost}
      className="pointer-events-none fixed top-0 left-0 z-300 size-20 overflow-hidden rounded-md bg-muted shadow-floating"
      style={{ transform: placeGhost(start) }}
    >
      {children}
      {hasPlus && (
        <span
          title="Add to timeline or drag to position"
          className="absolute right-1 bottom-1 rounded-full bg-foreground p-0.5 text-background"
        >
          <Plus className="size-3.5" />
        </span>
      )}
    </div>,
    document.body,
  );
}

/**
 * Centres the ghost on the point: x 200 and y 100 give translate(160px, 60px).
 */
const placeGhost = ({ x, y }: Place) => `translate(${x - GHOST_SIZE / 2}px, ${y - GHOST_SIZE / 2}px)`;
