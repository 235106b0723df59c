import { WandSparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ElementType, TrackElement } from '../../../model/elements/types.ts';
import { buildGraphicPreviewUrl } from '../../../model/graphics/preview.ts';
import { resolveStickerId } from '../../../model/stickers/registry.ts';
import { AudioElementContent, VisualMediaElementContent } from './media-content.tsx';

const PICTURE_SIZE = 20;

/** A project may hold stickers and shapes whose collection is no longer there. */
function findPicture(resolve: () => string): string | null {
  try {
    return resolve();
  } catch {
    return null;
  }
}

const NamedContent = ({ name, picture }: { name: string; picture: ReactNode }) => (
  <div className="flex h-full items-center gap-1.5 px-2 text-white text-xs">
    {picture}
    <span className="truncate">{name}</span>
  </div>
);

const SmallPicture = ({ url }: { url: string | null }) =>
  url && <img src={url} alt="" draggable={false} className="size-4 shrink-0" />;

type Contents = {
  readonly [Type in ElementType]: (props: {
    element: Extract<TrackElement, { type: Type }>;
    trackId: string;
  }) => ReactNode;
};

const CONTENTS: Contents = {
  video: VisualMediaElementContent,
  image: VisualMediaElementContent,
  audio: AudioElementContent,
  text: ({ element: { params } }) => (
    <div className="truncate px-2 font-semibold text-white text-xs leading-6.25 [text-shadow:0_1px_2px_rgb(0_0_0/0.6)]">
      {typeof params.content === 'string' ? params.content : ''}
    </div>
  ),
  sticker: ({ element: { name, stickerId } }) => {
    const options = { width: PICTURE_SIZE, height: PICTURE_SIZE };
    const url = findPicture(() => resolveStickerId({ stickerId, options }));
    return <NamedContent name={name} picture={<SmallPicture url={url} />} />;
  },
  graphic: ({ element: { name, definitionId, params } }) => {
    const url = findPicture(() => buildGraphicPreviewUrl({ definitionId, params, size: PICTURE_SIZE }));
    return <NamedContent name={name} picture={<SmallPicture url={url} />} />;
  },
  effect: ({ element: { name } }) => (
    <NamedContent name={name} picture={<WandSparkles className="size-3.5 shrink-0" />} />
  ),
};

/** What a clip shows of itself. */
export function TimelineElementContent(props: { element: TrackElement; trackId: string }) {
  // The table pairs each kind with its own view, which the compiler cannot follow through a union.
  const Content = CONTENTS[props.element.type] as (all: typeof props) => ReactNode;
  return <Content {...props} />;
}
