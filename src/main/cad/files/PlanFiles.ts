import { mkdir, readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorCodeOf } from '../../../node/errorCodeOf';
import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import { type FileState, fileStateOf, isSameFile } from '../../files/fileVersion';
import { replaceFile } from '../../files/replaceFile';
import { documentFolder } from '../documents';
import { PlanText } from './PlanText';

const MAX_IN_MEMORY = 2;

interface KnownPlan {
  readonly document: PlanDocument;
  readonly state: FileState;
}

/** The plan files on disk. The most recent plans also stay in memory, because each edit may patch them. */
export class PlanFiles {
  /** Plans in memory, keyed by file. The most recently used is the last. */
  readonly #known = new Map<string, KnownPlan>();
  readonly #text = new PlanText();
  /** Files that lack the latest changes, because the disk was full. */
  readonly #behind = new Set<string>();

  constructor(
    private readonly home: string,
    /** Prefix that distinguishes the program's folders from those of other programs. */
    private readonly prefix: string,
    private readonly name: string,
  ) {}

  /** Returns the folder for all data that is read from a project. */
  folder(path: string): string {
    return documentFolder(path, this.home, this.prefix);
  }

  file(path: string): string {
    return join(this.folder(path), this.name);
  }

  /** Returns the time of the last update, or null if there is no file. */
  async readAt(path: string): Promise<Date | null> {
    return (await stat(this.file(path)).catch(() => null))?.mtime ?? null;
  }

  async read(path: string): Promise<PlanDocument | null> {
    const file = this.file(path);
    const state = await fileStateOf(file);
    if (!state) return null;
    const known = this.#known.get(file);
    if (known && isSameFile(known.state, state)) {
      this.#keep(file, known);
      return known.document;
    }
    const document = parsePlan(await readFile(file, 'utf8').catch(() => ''));
    if (document) this.#keep(file, { document, state });
    return document;
  }

  /**
   * Returns a function that does part of the work of `write` while a plan is still being read. Call it
   * whenever elements were added.
   */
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
    this.#keep(file, { document, state: await stat(file) });
    this.#behind.delete(file);
    return file;
  }

  /**
   * Returns false if the disk is full. The change is then only kept in memory, where the next change builds
   * on it. Throws on all other errors.
   */
  async writeIfPossible(path: string, document: PlanDocument): Promise<boolean> {
    try {
      await this.write(path, document);
      return true;
    } catch (error) {
      if (!isFull(error)) throw error;
      const file = this.file(path);
      const state = await fileStateOf(file);
      if (state) this.#keep(file, { document, state });
      this.#behind.add(file);
      return false;
    }
  }

  /** Whether the file lacks changes that could not be written because the disk was full. */
  isBehind(path: string): boolean {
    return this.#behind.has(this.file(path));
  }

  #keep(file: string, plan: KnownPlan): void {
    this.#known.delete(file);
    this.#known.set(file, plan);
    for (const oldest of this.#known.keys()) {
      if (this.#known.size <= MAX_IN_MEMORY) break;
      this.#known.delete(oldest);
    }
  }
}

const isFull = (error: unknown): boolean => ['ENOSPC', 'EDQUOT'].includes(errorCodeOf(error) ?? '');

/** Returns null for an incomplete file, so that the project is read again. */
function parsePlan(text: string): PlanDocument | null {
  try {
    const plan: unknown = JSON.parse(text);
    // Only this class writes the file, and always completely, so checking the version is enough.
    return isRecord(plan) && plan.version === 1 && Array.isArray(plan.elements)
      ? (plan as unknown as PlanDocument)
      : null;
  } catch {
    return null;
  }
}
