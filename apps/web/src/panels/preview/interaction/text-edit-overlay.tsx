/*
 * Lays a text field with transparent letters over the text on the picture, so that the caret
 * stands among the letters drawn there. Each input is previewed on the timeline, from which the
 * picture takes its new content. Escape and a press outside both blur the field, and blur or
 * removal calls `onCommit`. The field keeps its own value after the first render, so the element
 * it was opened with serves only for its look, its place and its first content.
 */
import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { isComposing } from '../../../lib/dom.ts';
import { getElementLocalTime, resolveTransformAtTime } from '../../../model/animation/values.ts';
import type { TextElement } from '../../../model/elements/types.ts';
import {
  buildTextBackgroundFromElement,
  buildTextLayoutParamsFromElement,
  isPaintedBackground,
  resolveTextLayout,
} from '../../../model/text/layout.ts';
import { buildTransformFromParams } from '../../../render/scene/element-readers.ts';
import { endAtPressOutside } from '../../../ui/focus-lock.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import { getShownTime } from './inputs.ts';
import type { EditedText } from './interaction-controller.ts';

/** The same letters at the same place as on the picture; lengths in canvas pixels. */
function describeLook(element: TextElement, canvasHeight: number): CSSProperties {
  const layout = resolveTextLayout({ text: buildTextLayoutParamsFromElement({ element }), canvasHeight });
  const background = buildTextBackgroundFromElement({ element });
  // Without a painted background there is no padding. With one, the padding grows with the font: a
  // `paddingX` of 10 at a ratio of 2 gives 20px.
  const padding = isPaintedBackground(background) ? layout.fontSizeRatio : 0;
  const paddingX = background.paddingX * padding;
  // Puts the edge of the letters, not that of the padding, on the text's position. With 20px of
  // padding, left-aligned text moves back by 20px, and right-aligned text ends 20px beyond the
  // position, so its last letter stops there.
  const left = { left: `${-paddingX}px`, center: '-50%', right: `calc(${paddingX}px - 100%)` };
  const { color } = element.params;
  return {
    font: layout.fontString,
    lineHeight: `${layout.lineHeightPx}px`,
    letterSpacing: layout.letterSpacing,
    textAlign: layout.textAlign,
    textDecoration: layout.textDecoration,
    minHeight: layout.lineHeightPx,
    padding: `${background.paddingY * padding}px ${paddingX}px`,
    translate: `${left[layout.textAlign]} -50%`,
    caretColor: typeof color === 'string' ? color : '#ffffff',
  };
}

interface TextEditOverlayProps extends EditedText {
  onCommit: () => void;
}

/** Typing on the picture: the field shows only the caret, the letters are the picture's own. */
export function TextEditOverlay({ trackId, element, onCommit }: TextEditOverlayProps) {
  const editor = useEditor();
  const { positionToOverlay, getDisplayScale } = usePreviewViewport();
  const field = useRef<HTMLTextAreaElement>(null);
  // `onCommit` has to stay the same function between renders: a new one would run the cleanup and
  // end the edit while someone is typing.
  useLayoutEffect(() => {
    const box = field.current;
    box?.select();
    // Goes through blur, as Escape does, so that `onBlur` is where an edit by hand ends.
    const stop = box && endAtPressOutside(box, () => box.blur());
    return () => {
      stop?.();
      onCommit(); // no blur is heard from a field that is taken away
    };
  }, [onCommit]);

  // The place is that of the shown moment, as an animation may have moved, scaled or turned the
  // text by then.
  const { position, scaleX, scaleY, rotate } = resolveTransformAtTime({
    baseTransform: buildTransformFromParams(element),
    animations: element.animations,
    localTime: getElementLocalTime({
      timelineTime: getShownTime(editor),
      elementStartTime: element.startTime,
      elementDuration: element.duration,
    }),
  });
  const { x, y } = positionToOverlay({ positionX: position.x, positionY: position.y });
  const display = getDisplayScale();
  const preview = (content: string) => {
    // The title may have changed since: a font arrives, the host window sets a colour.
    const { params } = editor.timeline.getElementByRef({ trackId, elementId: element.id }) ?? element;
    // The update carries the complete params with only the content replaced.
    const updates = { params: { ...params, content } };
    editor.timeline.previewElements({ updates: [{ elementId: element.id, updates }] });
  };
  return (
    <div
      className="absolute size-0"
      // A text is turned first and stretched then, as the renderer does it.
      style={{
        left: x,
        top: y,
        transform: `scale(${scaleX * display.x}, ${scaleY * display.y}) rotate(${rotate}deg)`,
      }}
    >
      <textarea
        ref={field}
        aria-label="텍스트 편집"
        spellCheck={false}
        defaultValue={buildTextLayoutParamsFromElement({ element }).content}
        className="field-sizing-content absolute block min-w-px resize-none overflow-hidden whitespace-pre bg-transparent text-transparent outline-none"
        style={describeLook(element, editor.project.getActive().settings.canvasSize.height)}
        onInput={(event) => preview(event.currentTarget.value)}
        onBlur={onCommit}
        onKeyDown={(event) => {
          // While an input method composes, Escape belongs to it and must not end the edit.
          if (event.key !== 'Escape' || isComposing(event)) return;
          event.preventDefault();
          // The typed text is kept: blur commits it, and nothing here takes it back.
          event.currentTarget.blur();
        }}
      />
    </div>
  );
}
