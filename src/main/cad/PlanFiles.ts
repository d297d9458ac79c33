import { mkdir, readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { PlanDocument, PlanElement } from '../../shared/cad/plan';
import { isRecord } from '../../shared/isRecord';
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

  constructor(
    private readonly home: string,
    /** What tells the program's folders from those of others. */
    private readonly prefix: string,
    private readonly name: string,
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
    const document = parsePlan(await readFile(file, 'utf8').catch(() => ''));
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
    return file;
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
