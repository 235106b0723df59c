/*
 * Decides which picture stands for an asset and draws it, or a labelled icon where there is none.
 * getAddress makes the choice from type and file name, and a missing address leads to Placeholder.
 * The length lies over the picture for videos in the grid; the placeholder always leaves room for
 * it and shows it in both views.
 */
import { Film, Image as ImageIcon, type LucideIcon, Music2 } from 'lucide-react';
import { cn } from '../../../lib/cn.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import type { MediaViewMode } from '../assets-panel-store.ts';
import { formatDuration, MEDIA_TYPE_LABELS } from './media-list.ts';

interface MediaPreviewProps {
  asset: MediaAsset;
  viewMode: MediaViewMode;
}

/** A photo of a telephone takes long to decode. Other pictures may be transparent, which a thumbnail is not. */
function getAddress({ type, name, url, thumbnailUrl }: MediaAsset): string | undefined {
  // Leads to the placeholder, as sound has nothing to show.
  if (type === 'audio') return undefined;
  // Without a thumbnail a video gets the placeholder too, since its own address is no use to an
  // img element.
  if (type === 'video') return thumbnailUrl;
  // JPEG has no transparency, so its thumbnail loses nothing. "a.JPG" with a thumbnail uses it and
  // without one falls back to the file; "a.png" takes the file even when a thumbnail exists.
  return (/\.jpe?g$/i.test(name) && thumbnailUrl) || url;
}

/** What an asset looks like in the list. */
export function MediaPreview({ asset, viewMode }: MediaPreviewProps) {
  const { type, duration } = asset;
  const address = getAddress(asset);
  if (!address) return <Placeholder {...{ asset, viewMode }} />;
  // Becomes false or an empty text where there is nothing to tell, and the badge is then not
  // drawn. A video of unknown length has no empty dark box that way.
  const length = type === 'video' && viewMode === 'grid' && formatDuration(duration);
  return (
    <span className="relative block size-full">
      <img
        src={address}
        alt=""
        loading="lazy"
        decoding="async"
        // The card is dragged, not its picture.
        draggable={false}
        className="size-full object-cover"
      />
      {length && (
        // Where the card's button comes up.
        <span className="absolute right-1 bottom-1 rounded-sm bg-black/70 px-1 text-[11px] text-white tabular-nums group-focus-within/card:opacity-0 group-hover/card:opacity-0">
          {length}
        </span>
      )}
    </span>
  );
}

/**
 * Pictures have no entry and get the general image icon as the fallback below.
 */
const ICONS: Readonly<Partial<Record<MediaAsset['type'], LucideIcon>>> = { video: Film, audio: Music2 };

/**
 * Reached for sound, and for videos and pictures without an address. The length of a picture
 * without a duration comes out empty.
 */
function Placeholder({ asset: { type, duration }, viewMode }: MediaPreviewProps) {
  const Icon = ICONS[type] ?? ImageIcon;
  return (
    <span
      className={cn(
        'flex size-full flex-col items-center justify-center bg-muted text-muted-foreground',
        viewMode === 'grid' ? 'text-xs leading-tight' : 'text-[10px] leading-[11px]',
        type === 'audio' && 'border',
      )}
    >
      <Icon className={cn('shrink-0', viewMode === 'grid' ? 'size-4' : 'size-3')} />
      <span>{MEDIA_TYPE_LABELS[type] ?? '알 수 없음'}</span>
      <span className="tabular-nums">{formatDuration(duration)}</span>
    </span>
  );
}
