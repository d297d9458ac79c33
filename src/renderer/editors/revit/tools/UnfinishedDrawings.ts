import type { RevitDocStore, RevitToolContext, RevitToolSpec } from '../editorTypes';

/**
 * Keeps unfinished drawings when a tool ends. A single key can switch to another tool or view, which would
 * discard the drawing. It is restored when the tool starts again on the same story.
 */
export class UnfinishedDrawings<Line> {
  readonly #tabs = new WeakMap<RevitDocStore, Map<string, readonly Line[]>>();

  /** Returns the drawing kept for a tool on the current story, and a function to update it. */
  of(
    { store, story }: Pick<RevitToolContext, 'store' | 'story'>,
    { ribbonId }: Pick<RevitToolSpec, 'ribbonId'>,
  ): { readonly lines: readonly Line[]; keep(lines: readonly Line[]): void } {
    const drawings = this.#tabs.get(store) ?? new Map<string, readonly Line[]>();
    this.#tabs.set(store, drawings);
    const key = `${ribbonId} ${story()?.index}`;
    return {
      lines: drawings.get(key) ?? [],
      keep: (lines) => {
        drawings.set(key, lines);
      },
    };
  }
}
