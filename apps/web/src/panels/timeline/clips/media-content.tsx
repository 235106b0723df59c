import type { ReactNode } from 'react';
import { buildWaveformSourceKey } from '../../../audio/waveform.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { canExtractSourceAudio } from '../../../model/elements/source-audio.ts';
import type { AudioElement, ImageElement, VideoElement } from '../../../model/elements/types.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import { TIMELINE_AUDIO_WAVEFORM_COLOR, TIMELINE_TRACK_HEIGHTS_PX } from '../../../model/timeline/layout.ts';
import { AudioVolumeLine } from './audio-volume-line.tsx';
import { AudioWaveform, type WaveformSource } from './audio-waveform.tsx';

const HEADER_PX = 20;
const FILM_SOUND_PX = 22;
const TILE_WIDTH_PX = (TIMELINE_TRACK_HEIGHTS_PX.video * 16) / 9;

const useMediaAsset = (mediaId: string | undefined): MediaAsset | undefined =>
  useEditor(({ media }) => mediaId && media.getAssets().find(({ id }) => id === mediaId)) || undefined;

interface HeaderProps {
  name: string;
  leading?: ReactNode;
  hasGradient?: boolean;
}

const TimelineElementHeader = ({ name, leading, hasGradient }: HeaderProps) => (
  <div
    className={cn(
      'absolute inset-x-0 top-0 flex items-center gap-1 px-2 text-[11px] text-white/75',
      hasGradient && 'bg-linear-to-b from-black/30 to-transparent',
    )}
    style={{ height: HEADER_PX }}
  >
    {leading}
    <span className="truncate">{name}</span>
  </div>
);

const getMediaSound = ({ id, file, url }: MediaAsset): WaveformSource => ({
  sourceKey: buildWaveformSourceKey({ kind: 'media', id }),
  sourceFile: file,
  audioUrl: url,
});

interface ContentProps<Element> {
  element: Element;
  trackId: string;
}

export function VisualMediaElementContent({ element }: ContentProps<VideoElement | ImageElement>) {
  const asset = useMediaAsset(element.mediaId);
  const picture = asset?.thumbnailUrl ?? (element.type === 'image' ? asset?.url : undefined);
  if (!asset || !picture) return <div className="truncate px-2 py-1 text-[11px]">{element.name}</div>;
  return (
    <>
      <div
        className="absolute inset-0 bg-left bg-repeat-x"
        style={{
          backgroundImage: `url("${picture}")`,
          backgroundSize: `${TILE_WIDTH_PX}px ${TIMELINE_TRACK_HEIGHTS_PX.video}px`,
        }}
      />
      {canExtractSourceAudio(element, asset) && (
        <div className="absolute inset-x-0 bottom-0 bg-[rgb(20_10_40/0.7)]" style={{ height: FILM_SOUND_PX }}>
          <AudioWaveform
            element={element}
            source={getMediaSound(asset)}
            color="#D9B8FF"
            height={FILM_SOUND_PX}
          />
        </div>
      )}
      <TimelineElementHeader name={asset.name} hasGradient />
    </>
  );
}

export function AudioElementContent({ element, trackId }: ContentProps<AudioElement>) {
  const asset = useMediaAsset(element.sourceType === 'upload' ? element.mediaId : undefined);
  const source = element.sourceType === 'library' ? getLibrarySound(element) : asset && getMediaSound(asset);
  const volumeLine = <AudioVolumeLine element={element} trackId={trackId} />;
  if (!source) {
    return (
      <>
        <div className="truncate px-2 py-1 text-[11px] text-white">{element.name}</div>
        {volumeLine}
      </>
    );
  }
  return (
    <>
      <TimelineElementHeader name={asset?.name ?? element.name} />
      <div className="absolute inset-x-0 bottom-0" style={{ top: HEADER_PX }}>
        <AudioWaveform
          element={element}
          source={source}
          color={TIMELINE_AUDIO_WAVEFORM_COLOR}
          height={TIMELINE_TRACK_HEIGHTS_PX.audio - HEADER_PX}
        />
        {volumeLine}
      </div>
    </>
  );
}

const getLibrarySound = ({ sourceUrl, buffer }: Extract<AudioElement, { sourceType: 'library' }>) => ({
  sourceKey: buildWaveformSourceKey({ kind: 'library', id: sourceUrl }),
  audioBuffer: buffer,
  audioUrl: sourceUrl,
});
