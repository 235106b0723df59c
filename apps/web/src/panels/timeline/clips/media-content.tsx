import { buildWaveformSourceKey } from '../../../audio/waveform.ts';
import type { WaveformSource } from '../../../audio/waveform-cache.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { findMediaAsset } from '../../../model/elements/queries.ts';
import { canExtractSourceAudio } from '../../../model/elements/source-audio.ts';
import type {
  AudioElement,
  ImageElement,
  TrackElement,
  VideoElement,
} from '../../../model/elements/types.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import {
  TIMELINE_AUDIO_WAVEFORM_COLOR,
  TIMELINE_CLIP_NAME_HEIGHT_PX,
  TIMELINE_TRACK_HEIGHTS_PX,
} from '../../../model/timeline/layout.ts';
import { AudioWaveform } from './audio-waveform.tsx';
import { Band, type ContentProps } from './band.tsx';
import { SOUND_PLACE } from './volume-scale.ts';

const FILM_SOUND_PX = 22;

/** Tiles are covered, never stretched: a tall picture shows its middle, a very wide one gets a wider tile. */
const getTileWidth = ({ width = 0, height }: MediaAsset) =>
  TIMELINE_TRACK_HEIGHTS_PX.video * Math.max(16 / 9, height ? width / height : 0);

const useMediaAsset = (element: TrackElement): MediaAsset | undefined =>
  useEditor(({ media }) => findMediaAsset({ element, mediaAssets: media.getAssets() }));

/** The name in the clip's top line. */
const NAMED = 'text-[11px] text-white/75 leading-5';

const getMediaSound = ({ id, file, url, firstTimestamp }: MediaAsset): WaveformSource => ({
  sourceKey: buildWaveformSourceKey({ kind: 'media', id }),
  sourceFile: file,
  audioUrl: url,
  firstTimestamp,
});

export function VisualMediaElementContent({ element, look }: ContentProps<VideoElement | ImageElement>) {
  const asset = useMediaAsset(element);
  const picture = asset?.thumbnailUrl ?? (element.type === 'image' ? asset?.url : undefined);
  if (!asset || !picture) {
    return <Band look={look} className={cn(NAMED, 'bg-foreground/15 text-foreground')} text={element.name} />;
  }
  return (
    <Band
      look={look}
      className={cn(
        NAMED,
        // With an edge, which a picture needs on a panel of its own colour.
        'text-white/90 shadow-[inset_0_0_0_1px_rgb(128_128_128/0.4)] [text-shadow:0_0_2px_black,0_0_4px_black]',
      )}
      text={asset.name}
      style={{
        // The shade behind the name, over the picture in tiles.
        background: `linear-gradient(rgb(0 0 0 / 0.3), transparent) top / 100% ${TIMELINE_CLIP_NAME_HEIGHT_PX}px no-repeat, url("${picture}") left / ${getTileWidth(asset)}px auto repeat-x`,
      }}
    >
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
    </Band>
  );
}

export function AudioElementContent({ element, look }: ContentProps<AudioElement>) {
  const asset = useMediaAsset(element);
  const source = element.sourceType === 'library' ? getLibrarySound(element) : asset && getMediaSound(asset);
  return (
    <Band look={look} className={NAMED} text={asset?.name ?? element.name}>
      {source && (
        <AudioWaveform
          element={element}
          source={source}
          color={TIMELINE_AUDIO_WAVEFORM_COLOR}
          height={SOUND_PLACE.height}
        />
      )}
    </Band>
  );
}

const getLibrarySound = ({ sourceUrl, buffer }: Extract<AudioElement, { sourceType: 'library' }>) => ({
  sourceKey: buildWaveformSourceKey({ kind: 'library', id: sourceUrl }),
  audioBuffer: buffer,
  audioUrl: sourceUrl,
});
