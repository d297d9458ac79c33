import { EditorTabsStore, tabRenamed } from './EditorTabsStore';

/**
 * Keeps a value for each tab, such as a scroll position or pending edits. Viewers are unmounted while another
 * tab is visible, but the value remains until the tab is closed.
 */
export class TabState<Value> {
  readonly #values = new Map<string, Value>();

  constructor(
    private readonly create: (tabId: string) => Value,
    private readonly end: (value: Value) => void = () => {},
    /**
     * With `endsWithName`, the value is dropped when the file is renamed. This is for connections to a CAD
     * program, which treats a renamed file as another document.
     */
    { endsWithName = false } = {},
  ) {
    tabRenamed.on((from, to) => {
      const value = this.#values.get(from);
      if (value === undefined) return;
      this.#drop(to);
      if (endsWithName) {
        this.#drop(from);
        return;
      }
      this.#values.delete(from);
      this.#values.set(to, value);
    });
    EditorTabsStore.subscribe(({ tabs }, before) => {
      if (tabs === before.tabs || this.#values.size === 0) return;
      const open = new Set(tabs.map(({ id }) => id));
      for (const id of [...this.#values.keys()]) if (!open.has(id)) this.#drop(id);
    });
  }

  of(tabId: string): Value {
    let value = this.#values.get(tabId);
    if (value === undefined) {
      value = this.create(tabId);
      this.#values.set(tabId, value);
    }
    return value;
  }

  #drop(tabId: string): void {
    const value = this.#values.get(tabId);
    if (value === undefined) return;
    this.#values.delete(tabId);
    this.end(value);
  }
}
