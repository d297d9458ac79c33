import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { PlanDocument, PlanElement, PlanStory } from '../../shared/cad/plan';
import { isRecord } from '../../shared/isRecord';
import { numbersOf, textOr } from '../../shared/read';
import { documentFolder } from '../cad/documents';
import { PlanFiles } from '../cad/PlanFiles';
import { replaceFile } from '../files/replaceFile';
import { createTaskQueue, type TaskQueue } from '../taskQueue';

/** Where all that is read from a document lies. `path` is the expanded one, here and in the whole file. */
export const revitCacheDirFor = (path: string, home: string): string => documentFolder(path, home, '');

export const revitCacheFile = (path: string, home: string, name: string): string =>
  join(revitCacheDirFor(path, home), name);

/** The old content is there or the new one, never half of either. */
export async function writeFileAtomic(file: string, text: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, Buffer.from(text));
}

/** What is known of a plan beside the plan itself. */
export interface RevitPlanMeta {
  /** Every level has been read, or given up. */
  readonly complete: boolean;
  readonly levelsDone: readonly number[];
  readonly writtenAt: string;
  /** Each story says through which view it was read, which earlier versions didn't keep. */
  readonly views: boolean;
}

export interface RevitPlanCache {
  /** Of `plan.json`. */
  readonly path: string;
  readonly ageMs: number;
  /** Null when it can't be read. */
  readonly meta: RevitPlanMeta | null;
}

/** The plans on disk, and whose turn it is to change one. */
export class RevitPlanFiles {
  readonly #files: PlanFiles;
  readonly #queues = new Map<string, TaskQueue>();

  constructor(private readonly home: string) {
    this.#files = new PlanFiles(home, '', 'plan.json');
  }

  /** Null without a plan. */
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

  /** Answers the plan's file. */
  async writePlanPackage(
    path: string,
    plan: PlanDocument,
    meta: Omit<RevitPlanMeta, 'views' | 'writtenAt'>,
  ): Promise<string> {
    const views = plan.stories.every(
      ({ revitId, revitViewId }) => revitId === undefined || revitViewId !== undefined,
    );
    const written: RevitPlanMeta = { ...meta, writtenAt: new Date().toISOString(), views };
    const writeMeta = () => writeFileAtomic(this.#metaFile(path), JSON.stringify(written));
    // Were it all to end between the two, a plan must not pass for more than it is.
    if (!meta.complete) await writeMeta();
    const file = await this.#files.write(path, plan);
    if (meta.complete) await writeMeta();
    return file;
  }

  /**
   * Keeps what is known of the plan, and adds to it. False when the disk refuses it: what was read is shown all the
   * same.
   */
  async rewritePlan(
    path: string,
    plan: PlanDocument,
    { levelDone, complete }: { readonly levelDone?: number; readonly complete?: boolean } = {},
  ): Promise<boolean> {
    const meta = (await this.readPlanCache(path))?.meta;
    const written = this.writePlanPackage(path, plan, {
      complete: complete ?? meta?.complete ?? true,
      levelsDone: [...new Set([...(meta?.levelsDone ?? []), levelDone ?? []].flat())],
    });
    return written.then(
      () => true,
      (error: unknown) => {
        console.warn('[revit] plan not written', error);
        return false;
      },
    );
  }

  /**
   * Whoever reads a file of the document's folder to write it anew does both in here, or changes get lost.
   * Not re-entrant.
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

/** Finds the story of what Revit sends, by its level or by the view that owns it. */
export interface PlanContext {
  readonly storyByLevel: ReadonlyMap<number, number>;
  readonly storyByView: ReadonlyMap<number, number>;
}

export function contextOf(stories: readonly PlanStory[]): PlanContext {
  return {
    storyByLevel: new Map(
      stories.flatMap(({ revitId, index }) => (revitId === undefined ? [] : [[revitId, index]])),
    ),
    storyByView: new Map(
      stories.flatMap(({ revitViewId, index }) =>
        typeof revitViewId === 'number' ? [[revitViewId, index]] : [],
      ),
    ),
  };
}
