import { EditorTabsStore, tabRenamed } from './EditorTabsStore';

/**
 * Something that viewers keep for their tabs beyond their own time on screen: a viewer goes away whenever
 * another tab shows, while its tab may hold a place in the text, or edits that wait. It ends with the tab.
 */
export class TabState<Value> {
  readonly #values = new Map<string, Value>();

  constructor(
    private readonly create: (tabId: string) => Value,
    private readonly end: (value: Value) => void = () => {},
    /** To a CAD program a file that was renamed is another document, and so it is to whoever follows it there. */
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
