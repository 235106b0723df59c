import { type FocusEvent, type KeyboardEvent, useState } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { isComposing } from '../../lib/dom.ts';
import { useLeaveAtPressOutside } from '../../ui/focus-lock.ts';

/** The open project's name. A click or Enter begins to edit it, Escape gives the old one back. */
export function ProjectNameField() {
  const { project } = useEditor();
  const { id, name } = useEditor((editor) => editor.project.getActiveOrNull()?.metadata) ?? {
    id: '',
    name: '',
  };
  const [isEditing, setIsEditing] = useState(false);
  const [field, setField] = useState<HTMLElement | null>(null);
  useLeaveAtPressOutside(field);

  const edit = (input: HTMLInputElement) => {
    if (isEditing) return;
    setIsEditing(true);
    requestAnimationFrame(() => input.select()); // later than the click, which places the caret
  };
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    const input = event.currentTarget;
    event.preventDefault();
    if (event.key === 'Escape') input.value = name;
    if (isEditing || event.key === 'Escape') input.blur();
    else edit(input);
  };
  const leave = async ({ currentTarget: input }: FocusEvent<HTMLInputElement>) => {
    setIsEditing(false);
    input.setSelectionRange(0, 0);
    const next = input.value.trim();
    if (next && next !== name) await project.renameProject({ id, name: next });
    // The manager has told of a failure; the field shows what is stored.
    input.value = project.getActiveOrNull()?.metadata.name ?? name;
  };

  return (
    <input
      key={`${id} ${name}`}
      ref={setField}
      aria-label="프로젝트 이름"
      defaultValue={name}
      readOnly={!isEditing}
      spellCheck={false}
      onClick={(event) => edit(event.currentTarget)}
      onKeyDown={press}
      onBlur={leave}
      className="field-sizing-content h-8 min-w-12 max-w-96 truncate rounded-md px-2 font-semibold text-sm outline-none transition-colors read-only:cursor-pointer read-only:hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
    />
  );
}
