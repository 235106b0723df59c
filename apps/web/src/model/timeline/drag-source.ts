import type { ElementType } from '../elements/types.ts';
import type { ElementParams } from '../params/types.ts';
import type { MediaType } from '../project/types.ts';

const DATA_TYPE = 'application/x-timeline-drag';

interface Dragged<Type extends string> {
  readonly type: Type;
  readonly id: string;
  readonly name: string;
}

/** What a card or row of the assets panel carries to the timeline. */
export type TimelineDragData =
  | (Dragged<'media'> & {
      readonly mediaType: MediaType;
      readonly targetElementTypes?: readonly ElementType[];
    })
  | (Dragged<'text'> & { readonly content: string; readonly templateId?: string })
  | (Dragged<'effect'> & {
      readonly effectType: string;
      readonly targetElementTypes?: readonly ElementType[];
    })
  | (Dragged<'transition'> & { readonly transitionType: string })
  | (Dragged<'graphic'> & { readonly definitionId: string; readonly params?: ElementParams })
  | (Dragged<'sticker'> & { readonly stickerId: string });

/** The drag in progress inside the editor; browsers hide a drag's data until it is dropped. */
export class TimelineDragSource {
  #active: TimelineDragData | null = null;

  begin({ dataTransfer, dragData }: { dataTransfer: DataTransfer; dragData: TimelineDragData }): void {
    dataTransfer.setData(DATA_TYPE, JSON.stringify(dragData));
    dataTransfer.effectAllowed = 'copy';
    this.#active = dragData;
  }

  end(): void {
    this.#active = null;
  }

  getActive(): TimelineDragData | null {
    return this.#active;
  }

  isActive(): boolean {
    return this.#active !== null;
  }
}
