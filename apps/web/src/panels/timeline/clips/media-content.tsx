import type { ReactNode } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import type { AudioElement, ImageElement, VideoElement } from '../../../model/elements/types.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import { TIMELINE_TRACK_HEIGHTS_PX } from '../../../model/timeline/layout.ts';

const useMediaAsset = (mediaId: string | undefined): MediaAsset | undefined =>
  useEditor(({ media }) => mediaId && media.getAssets().find(({ id }) => id === mediaId)) || undefined;

interface HeaderProps {
  name: string;
  leading?: ReactNode;
  hasGradient?: boolean;
}

const TimelineElementHeader = ({ name, leading, hasGradient }: HeaderProps) => (
  <span
    className={cn(
      'absolute inset-x-0 top-0 flex h-5 items-center gap-1 px-2 text-[11px] text-white/75',
      hasGradient && 'bg-linear-to-b from-black/30 to-transparent',
    )}
  >
    {leading}
    <span className="truncate">{name}</span>
  </span>
);

const NameOnly = ({ name }: { name: string }) => (
  <span className="block truncate px-2 py-1 text-[11px]">{name}</span>
);

export function VisualMediaElementContent({ element }: { element: VideoElement | ImageElement }) {
  const asset = useMediaAsset(element.mediaId);
  const picture = asset?.thumbnailUrl ?? (element.type === 'image' ? asset?.url : undefined);
  if (!asset || !picture) return <NameOnly name={element.name} />;
  const height = TIMELINE_TRACK_HEIGHTS_PX.video;
  return (
    <span
      className="absolute inset-0 bg-left bg-muted bg-repeat-x"
      style={{ backgroundImage: `url("${picture}")`, backgroundSize: `${(height * 16) / 9}px ${height}px` }}
    >
      <TimelineElementHeader name={asset.name} hasGradient />
    </span>
  );
}

export function AudioElementContent({ element }: { element: AudioElement }) {
  const asset = useMediaAsset(element.sourceType === 'upload' ? element.mediaId : undefined);
  return <TimelineElementHeader name={asset?.name ?? element.name} />;
}
