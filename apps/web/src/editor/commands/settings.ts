import type { ProjectSettings } from '../../model/project/types.ts';
import { Command, type CommandResult } from '../command.ts';
import type { Editor } from '../editor.ts';

type Settings = Partial<ProjectSettings>;

/** Changes some settings of the open project; undo gives back these and leaves the others alone. */
export class UpdateProjectSettingsCommand extends Command<Settings> {
  #previous: Settings = {};

  execute(editor: Editor): CommandResult {
    const current = editor.project.getActiveOrNull()?.settings;
    if (current) {
      const fields = Object.keys(this.input) as (keyof ProjectSettings)[];
      this.#previous = Object.fromEntries(fields.map((field) => [field, current[field]]));
      apply(editor, this.input);
    }
    return {};
  }

  override undo(editor: Editor): void {
    apply(editor, this.#previous);
  }

  override redo(editor: Editor): void {
    apply(editor, this.input);
  }
}

function apply({ project, save }: Editor, changes: Settings): void {
  const active = project.getActiveOrNull();
  if (!active) return;
  project.updateActive({ settings: { ...active.settings, ...changes } });
  save.markDirty();
}
