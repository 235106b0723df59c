/** Definitions by key, in the order in which their keys were first registered. */
export class DefinitionRegistry<Definition> {
  readonly #entityName: string;
  readonly #definitions = new Map<string, Definition>();

  /** The name stands in the error for an unknown key. */
  constructor(entityName: string) {
    this.#entityName = entityName;
  }

  register({ key, definition }: { key: string; definition: Definition }): void {
    this.#definitions.set(key, definition);
  }

  has(key: string): boolean {
    return this.#definitions.has(key);
  }

  find(key: string): Definition | undefined {
    return this.#definitions.get(key);
  }

  get(key: string): Definition {
    const definition = this.#definitions.get(key);
    if (definition === undefined) throw new Error(`Unknown ${this.#entityName}: ${key}`);
    return definition;
  }

  getAll(): Definition[] {
    return [...this.#definitions.values()];
  }
}
