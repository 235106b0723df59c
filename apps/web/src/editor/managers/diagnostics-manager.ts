import type { Editor } from '../editor.ts';
import { Observable } from '../observable.ts';

export interface DiagnosticRegistration {
  readonly id: string;
  readonly scope: string;
  readonly severity: 'caution' | 'error';
  /** Shown to the user. */
  readonly message: string;
  /** True as long as the problem is there. */
  readonly check: (editor: Editor) => boolean;
}

/** Named checks that panels ask for by scope. Each one runs when it is asked for. */
export class DiagnosticsManager extends Observable {
  readonly #editor: Editor;
  readonly #registrations: DiagnosticRegistration[] = [];

  constructor(editor: Editor) {
    super();
    this.#editor = editor;
  }

  register(registration: DiagnosticRegistration): void {
    this.#registrations.push(registration);
    this.notify();
  }

  getActive({ scope }: { scope?: string } = {}): DiagnosticRegistration[] {
    return this.#registrations.filter(
      (one) => (scope === undefined || one.scope === scope) && one.check(this.#editor),
    );
  }
}
