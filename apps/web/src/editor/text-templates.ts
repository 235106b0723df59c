/** A template comes in as two steps of the history: its text, then its movement. */
import { buildTextElement, toElementDurationTicks } from '../model/elements/builders.ts';
import type { NewElement } from '../model/elements/types.ts';
import {
  resolveTemplateParams,
  TEMPLATE_PRESET_SECONDS,
  type TextTemplate,
} from '../model/text/templates.ts';
import type { MediaTime } from '../model/time/types.ts';
import { applyPresetToClip } from './apply-effect.ts';
import { InsertElementCommand } from './commands/insert-element.ts';
import type { Editor } from './editor.ts';

interface TemplateInput {
  readonly editor: Editor;
  readonly template: TextTemplate;
}

export function buildTemplateElement({
  editor,
  template,
  startTime,
}: TemplateInput & { startTime: MediaTime }): NewElement {
  const { canvasSize } = editor.project.getActive().settings;
  const params = resolveTemplateParams({ template, canvasSize });
  const duration = toElementDurationTicks({ seconds: template.durationSeconds });
  return buildTextElement({ raw: { name: template.name, params, duration }, startTime });
}

/** Sets the text that a command has placed in motion, if it found a place. */
export function applyTemplatePresetToDropped({
  editor,
  template,
  insert,
}: TemplateInput & { insert: InsertElementCommand }): void {
  const trackId = insert.getTrackId();
  if (!trackId) return;
  applyPresetToClip({
    editor,
    trackId,
    elementId: insert.getElementId(),
    presetId: template.animationPresetId,
    spanSeconds: TEMPLATE_PRESET_SECONDS,
  });
}

export function insertTextTemplate(input: TemplateInput & { startTime: MediaTime }): void {
  const command = new InsertElementCommand({
    element: buildTemplateElement(input),
    placement: { mode: 'auto' },
  });
  applyTemplatePresetToDropped({ ...input, insert: input.editor.command.execute({ command }) });
}
