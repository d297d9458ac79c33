import { mkdir, readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { PlanDocument, PlanElement } from '../../shared/cad/plan';
import { isRecord } from '../../shared/isRecord';
import { systemCodeOf } from '../explorer/failures';
import { replaceFile } from '../files/replaceFile';
import { documentFolder } from './documents';
import { PlanText } from './PlanText';

const MOST_IN_MEMORY = 2;

interface KnownPlan {
  readonly document: PlanDocument;
  readonly size: number;
  readonly mtimeMs: number;
}

/** The plans on disk. The last ones stay in memory too, since a patch may come with every edit. */
export class PlanFiles {
  /** The one used last is the last. */
  readonly #known = new Map<string, KnownPlan>();
  readonly #text = new PlanText();
  /** Their last change is in no file. */
  readonly #behind = new Set<string>();

  constructor(
    private readonly home: string,
    /** What tells the program's folders from those of others. */
    private readonly prefix: string,
    private readonly name: string,
    /** Brings the text of one that an older version wrote into today's form. */
    private readonly renew: (text: string) => string = (text) => text,
  ) {}

  /** Where everything that is read from a project is kept. */
  folder(path: string): string {
    return documentFolder(path, this.home, this.prefix);
  }

  file(path: string): string {
    return join(this.folder(path), this.name);
  }

  /** When it was last brought up to date; null without one. */
  async readAt(path: string): Promise<Date | null> {
    return (await stat(this.file(path)).catch(() => null))?.mtime ?? null;
  }

  async read(path: string): Promise<PlanDocument | null> {
    const file = this.file(path);
    const found = await stat(file).catch(() => null);
    if (!found) return null;
    const known = this.#known.get(file);
    if (known && known.size === found.size && known.mtimeMs === found.mtimeMs) {
      this.#keep(file, known);
      return known.document;
    }
    const document = parsePlan(this.renew(await readFile(file, 'utf8').catch(() => '')));
    if (document) this.#keep(file, { document, size: found.size, mtimeMs: found.mtimeMs });
    return document;
  }

  /** Does some of the work of `write` while a plan is still being read; call it whenever elements were added. */
  writeAhead(): (elements: readonly PlanElement[]) => void {
    let done = 0;
    return (elements) => {
      done = this.#text.encodeAhead(elements, done);
    };
  }

  async write(path: string, document: PlanDocument): Promise<string> {
    const file = this.file(path);
    await mkdir(dirname(file), { recursive: true });
    await replaceFile(file, await this.#text.encode(document));
    const { size, mtimeMs } = await stat(file);
    this.#keep(file, { document, size, mtimeMs });
    this.#behind.delete(file);
    return file;
  }

  /**
   * False on a full disk: a change is shown all the same, and the next one builds on it. Throws what else goes wrong.
   */
  async writeIfPossible(path: string, document: PlanDocument): Promise<boolean> {
    try {
      await this.write(path, document);
      return true;
    } catch (error) {
      if (!isFull(error)) throw error;
      const file = this.file(path);
      const last = await stat(file).catch(() => null);
      if (last) this.#keep(file, { document, size: last.size, mtimeMs: last.mtimeMs });
      this.#behind.add(file);
      return false;
    }
  }

  /** The file lacks changes that could not be written. */
  isBehind(path: string): boolean {
    return this.#behind.has(this.file(path));
  }

  #keep(file: string, plan: KnownPlan): void {
    this.#known.delete(file);
    this.#known.set(file, plan);
    for (const oldest of this.#known.keys()) {
      if (this.#known.size <= MOST_IN_MEMORY) break;
      this.#known.delete(oldest);
    }
  }
}

const isFull = (error: unknown): boolean => ['ENOSPC', 'EDQUOT'].includes(systemCodeOf(error) ?? '');

/** Null for a file that was cut off: the project is then read anew. */
function parsePlan(text: string): PlanDocument | null {
  try {
    const plan: unknown = JSON.parse(text);
    // Only this class writes the file, whole; what can differ is no more than its version.
    return isRecord(plan) && plan.version === 1 && Array.isArray(plan.elements)
      ? (plan as unknown as PlanDocument)
      : null;
  } catch {
    return null;
  }
}
