import { readFile } from 'node:fs/promises';
import type { PlanDocument, PlanElement, PlanStory } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import { numbersOf, textOr } from '../../../shared/read';
import { PlanFiles } from '../../cad/files/PlanFiles';
import { createTaskQueue, type TaskQueue } from '../../taskQueue';
import { revitCacheDirFor, revitCacheFile, writeFileAtomic } from '../cache';

/** State of a cached plan, stored in a file beside it. */
export interface RevitPlanMeta {
  /** Whether every level has been read. */
  readonly complete: boolean;
  readonly levelsDone: readonly number[];
  readonly writtenAt: string;
  /** Whether each story names the view through which it was read. Otherwise, the plan is read again. */
  readonly views: boolean;
}

export interface RevitPlanCache {
  /** Path of `plan.json`. */
  readonly path: string;
  readonly ageMs: number;
  /** Null if the file can't be read. */
  readonly meta: RevitPlanMeta | null;
}

/** Reads and writes the cached plans, and queues the changes to each. */
export class RevitPlanFiles {
  readonly #files: PlanFiles;
  readonly #queues = new Map<string, TaskQueue>();

  constructor(private readonly home: string) {
    this.#files = new PlanFiles(home, '', 'plan.json');
  }

  /** Returns null if no plan is cached. */
  async readPlanCache(path: string): Promise<RevitPlanCache | null> {
    const readAt = await this.#files.readAt(path);
    if (!readAt) return null;
    const text = await readFile(this.#metaFile(path), 'utf8').catch(() => '');
    return { path: this.#files.file(path), ageMs: Date.now() - readAt.getTime(), meta: parseMeta(text) };
  }

  readPlan(path: string): Promise<PlanDocument | null> {
    return this.#files.read(path);
  }

  writeAhead(): (elements: readonly PlanElement[]) => void {
    return this.#files.writeAhead();
  }

  /** Returns the stories of all levels, and of those that still have to be read. */
  async levels(
    path: string,
  ): Promise<{ readonly all: readonly PlanStory[]; readonly unread: readonly PlanStory[] }> {
    const all = levelsOf(await this.readPlan(path));
    const done = (await this.readPlanCache(path))?.meta?.levelsDone ?? [];
    return { all, unread: all.filter(({ revitId = 0 }) => !done.includes(revitId)) };
  }

  /** Returns the path of the plan's file. */
  async writePlanPackage(path: string, plan: PlanDocument, levelsDone: readonly number[]): Promise<string> {
    const levels = levelsOf(plan);
    const complete = levels.every(({ revitId = 0 }) => levelsDone.includes(revitId));
    const views = levels.every(({ revitViewId }) => revitViewId !== undefined);
    const meta: RevitPlanMeta = { complete, levelsDone, writtenAt: new Date().toISOString(), views };
    const writeMeta = () => writeFileAtomic(this.#metaFile(path), JSON.stringify(meta));
    // An incomplete plan gets its state first, so that it can't pass for complete after a crash between the
    // two writes.
    if (!complete) await writeMeta();
    const file = await this.#files.write(path, plan);
    if (complete) await writeMeta();
    return file;
  }

  /**
   * Writes a changed plan and updates its stored state. `unread` has the levels that must be read again.
   * Returns false if the disk refuses the plan, which can still be shown.
   */
  async rewritePlan(
    path: string,
    plan: PlanDocument,
    { levelDone, unread = [] }: { readonly levelDone?: number; readonly unread?: readonly number[] } = {},
  ): Promise<boolean> {
    const meta = (await this.readPlanCache(path))?.meta;
    const done = new Set(meta?.levelsDone);
    if (levelDone !== undefined) done.add(levelDone);
    for (const level of unread) done.delete(level);
    return this.writePlanPackage(path, plan, [...done]).then(
      () => true,
      (error: unknown) => {
        console.warn('[revit] plan not written', error);
        return false;
      },
    );
  }

  /**
   * Runs a task that reads and rewrites files in the document's folder. Tasks run one after the other, so
   * that no change is lost. Not re-entrant.
   */
  serializePlanWrite<Result>(path: string, task: () => Promise<Result>): Promise<Result> {
    const folder = revitCacheDirFor(path, this.home);
    const queue = this.#queues.get(folder) ?? createTaskQueue();
    this.#queues.set(folder, queue);
    return queue(task);
  }

  #metaFile(path: string): string {
    return revitCacheFile(path, this.home, 'plan.meta.json');
  }
}

const levelsOf = (plan: PlanDocument | null): readonly PlanStory[] =>
  plan?.stories.filter(({ revitId }) => revitId !== undefined) ?? [];

function parseMeta(text: string): RevitPlanMeta | null {
  try {
    const meta: unknown = JSON.parse(text);
    if (!isRecord(meta)) return null;
    const { complete, levelsDone, writtenAt, views } = meta;
    return {
      complete: complete === true,
      levelsDone: numbersOf(levelsDone),
      writtenAt: textOr(writtenAt, ''),
      views: views === true,
    };
  } catch {
    return null;
  }
}
