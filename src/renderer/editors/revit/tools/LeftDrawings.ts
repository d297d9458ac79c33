import type { RevitDocStore, RevitToolContext, RevitToolSpec } from '../editorTypes';

/**
 * What somebody had drawn when a tool ended before it was made: a single key opens another tool or view, and
 * would throw it away. It is there again when the tool starts on the same story.
 */
export class LeftDrawings<Line> {
  readonly #tabs = new WeakMap<RevitDocStore, Map<string, readonly Line[]>>();

  /** For a tool that starts. */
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
