import { WandSparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ElementType, TrackElement } from '../../../model/elements/types.ts';
import { buildGraphicPreviewUrl } from '../../../model/graphics/preview.ts';
import { resolveStickerId } from '../../../model/stickers/registry.ts';
import { Band, type ContentProps } from './band.tsx';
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

const ONE_LINE = 'text-white text-xs leading-6.25';

interface NamedContentProps extends ContentProps<TrackElement> {
  picture: ReactNode;
}

const NamedContent = ({ element, look, picture }: NamedContentProps) => (
  <Band
    look={look}
    className={ONE_LINE}
    text={
      <>
        {picture} {element.name}
      </>
    }
  />
);

const SmallPicture = ({ url }: { url: string | null }) =>
  url && <img src={url} alt="" draggable={false} className="inline size-4 align-[-3px]" />;

type Contents = {
  readonly [Type in ElementType]: (props: ContentProps<Extract<TrackElement, { type: Type }>>) => ReactNode;
};

const CONTENTS: Contents = {
  video: VisualMediaElementContent,
  image: VisualMediaElementContent,
  audio: AudioElementContent,
  text: ({ element: { params }, look }) => (
    <Band
      look={look}
      className={`${ONE_LINE} font-semibold [text-shadow:0_1px_2px_rgb(0_0_0/0.6)]`}
      text={typeof params.content === 'string' && params.content}
    />
  ),
  sticker: ({ element, look }) => {
    const options = { width: PICTURE_SIZE, height: PICTURE_SIZE };
    const url = findPicture(() => resolveStickerId({ stickerId: element.stickerId, options }));
    return <NamedContent {...{ element, look }} picture={<SmallPicture url={url} />} />;
  },
  graphic: ({ element, look }) => {
    const { definitionId, params } = element;
    const url = findPicture(() => buildGraphicPreviewUrl({ definitionId, params, size: PICTURE_SIZE }));
    return <NamedContent {...{ element, look }} picture={<SmallPicture url={url} />} />;
  },
  effect: ({ element, look }) => (
    <NamedContent
      {...{ element, look }}
      picture={<WandSparkles className="inline size-3.5 align-[-2px]" />}
    />
  ),
};

/** What a clip shows of itself. */
export function TimelineElementContent(props: ContentProps<TrackElement>) {
  // The table pairs each kind with its own view, which the compiler cannot follow through a union.
  const Content = CONTENTS[props.element.type] as (all: typeof props) => ReactNode;
  return <Content {...props} />;
}
