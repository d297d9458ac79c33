import { setTimeout as pause } from 'node:timers/promises';
import { DocumentMap } from '../../cad/DocumentMap';

/**
 * Length of the pause after a reading, as a multiple of its duration. Revit may report a view as changed after
 * every edit, and reading its level each time would keep Revit busy.
 */
const REST = 4;
/** Maximum length of that pause in ms. A reading also lasts as long as a dialog in Revit. */
const MAX_REST_MS = 60_000;

interface Unread {
  readonly levels: Set<number>;
  isReading: boolean;
}

/** Queue for levels that a plan in use lacks: new ones, and those whose view has changed. */
export class UnreadLevels {
  readonly #documents = new DocumentMap<Unread>();

  /** `read` must not reject. */
  constructor(private readonly read: (path: string, level: number) => Promise<void>) {}

  /** Whether levels of the document are waiting or being read. */
  has(path: string): boolean {
    const unread = this.#documents.get(path);
    return unread !== undefined && (unread.isReading || unread.levels.size > 0);
  }

  async add(path: string, levels: readonly number[]): Promise<void> {
    const known = this.#documents.get(path);
    for (const level of levels) known?.levels.add(level);
    if (known || levels.length === 0) return;
    const unread: Unread = { levels: new Set(levels), isReading: false };
    this.#documents.set(path, unread);
    while (unread.levels.size > 0) {
      const startedAt = Date.now();
      unread.isReading = true;
      for (const level of [...unread.levels]) {
        // Removed before it is read, because its view may change again meanwhile.
        unread.levels.delete(level);
        await this.read(path, level);
      }
      unread.isReading = false;
      const rest = Math.min(REST * (Date.now() - startedAt), MAX_REST_MS);
      await pause(rest, undefined, { ref: false });
    }
    this.#documents.delete(path);
  }
}
