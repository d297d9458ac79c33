import { basename } from 'node:path';
import type { RevitPatch } from '../../../shared/cad/revit/link';
import { BridgeError } from '../../cad/bridgeRequest';
import { DocumentMap } from '../../cad/DocumentMap';

import type { PlanContext, RevitPlanFiles } from '../cache';
import type { RevitBridge } from '../parts';
import { type LevelReading, readRevitLevelPlan } from './readLevel';
import { applyLevelHeader, type RevitLevel, type RevitView } from './stories';

const RETRY_MS = 5000;
const RETRIES = 3;
const LATER_MS = 30_000;

type LevelProgress = NonNullable<RevitPatch['progress']>;

export type TellPatch = (patch: Omit<RevitPatch, 'path'>) => void;

export interface LevelsToRead {
  readonly path: string;
  readonly levels: readonly RevitLevel[];
  /** How many levels were read before these. */
  readonly done: number;
  readonly context: PlanContext;
  readonly views: readonly RevitView[];
  /** They are the last that the plan lacks. */
  readonly completes: boolean;
  readonly signal?: AbortSignal;
  readonly tell: TellPatch;
}

/** Reads levels into a plan that is in use already, one after another. */
export class LevelReader {
  /** For each level that is being read: what has been read anew since by itself. */
  readonly #patched = new DocumentMap<Set<Set<string>>>();
  readonly #progress = new DocumentMap<LevelProgress>();

  constructor(
    private readonly files: RevitPlanFiles,
    private readonly inRevit: RevitBridge['inRevit'],
  ) {}

  /** A level's page may have come before the change: these elements stay as they are in the plan. */
  notePatched(path: string, guids: Iterable<string>): void {
    const readings = this.#patched.get(path);
    if (!readings) return;
    for (const guid of guids) for (const patched of readings) patched.add(guid);
  }

  /** How far the levels of a document have been read; null when none is still to come. */
  progressOf(path: string): LevelProgress | null {
    return this.#progress.get(path) ?? null;
  }

  /** Tells of each level. One that can't be read is tried again after the others, as long as somebody waits for it. */
  async read({ levels, done, ...request }: LevelsToRead): Promise<void> {
    const { path, signal } = request;
    const progress = { done, total: done + levels.length };
    let left = levels;
    for (let tries = 0; left.length > 0 && (signal || tries <= RETRIES); tries += 1) {
      if (tries > 0) await pause(tries > RETRIES ? LATER_MS : RETRY_MS);
      left = await this.#readAll(request, left, progress);
    }
    if (!signal?.aborted) this.#progress.delete(path);
  }

  /** Answers those that could not be read. */
  async #readAll(
    request: Omit<LevelsToRead, 'levels' | 'done'>,
    levels: readonly RevitLevel[],
    progress: { done: number; readonly total: number },
  ): Promise<readonly RevitLevel[]> {
    const { path, signal, tell } = request;
    const failed: RevitLevel[] = [];
    for (const level of levels) {
      if (signal?.aborted) return [];
      this.#progress.set(path, { level: level.name, ...progress });
      const patched = this.#begin(path);
      try {
        const reading = await whenFree(
          () => readRevitLevelPlan({ ...request, level, inRevit: this.inRevit }),
          signal,
        );
        const isLast = progress.done + 1 === progress.total;
        const patch = await this.#write(request, level, reading, patched, isLast);
        if (!patch) return [];
        progress.done += 1;
        tell({ ...patch, progress: { level: level.name, ...progress } });
      } catch (error) {
        const isClosed = error instanceof BridgeError && error.code === 'offline';
        // The plan stays incomplete, so whoever opens it again has it read whole.
        if (signal?.aborted || isClosed) return [];
        const reason = error instanceof Error ? error.message : String(error);
        console.warn(`[revit] level ${level.name} of ${basename(path)} not read: ${reason}`);
        failed.push(level);
      } finally {
        this.#patched.get(path)?.delete(patched);
      }
    }
    return failed;
  }

  #begin(path: string): Set<string> {
    const patched = new Set<string>();
    const readings = this.#patched.get(path) ?? new Set();
    this.#patched.set(path, readings.add(patched));
    return patched;
  }

  /** Null when the plan is gone, or nobody waits for it any more. */
  #write(
    { path, views, completes, signal }: Omit<LevelsToRead, 'levels' | 'done' | 'tell'>,
    level: RevitLevel,
    { elements: read, headers, revision }: LevelReading,
    patched: ReadonlySet<string>,
    isLast: boolean,
  ): Promise<Omit<RevitPatch, 'path'> | null> {
    return this.files.serializePlanWrite(path, async () => {
      const plan = await this.files.readPlan(path);
      if (!plan || signal?.aborted) return null;
      const header = headers.find(({ id }) => id === level.id);
      const story = plan.stories.find(({ revitId }) => revitId === level.id);
      const stories =
        header && story
          ? plan.stories.map((each) => (each === story ? applyLevelHeader(each, header, views) : each))
          : plan.stories;
      const elements = read.filter((element) => element.story === story?.index && !patched.has(element.guid));
      const kept = plan.elements.filter(
        (element) => element.story !== story?.index || patched.has(element.guid),
      );
      const whole = { ...plan, stories, elements: [...kept, ...elements] };
      await this.files.rewritePlan(path, whole, {
        levelDone: level.id,
        ...(completes && { complete: isLast }),
      });
      return { elements, removed: [], revision, ...(stories !== plan.stories && { stories }) };
    });
  }
}

const pause = (ms = RETRY_MS) => new Promise<void>((resolve) => setTimeout(resolve, ms).unref());

/** Behind a dialog Revit answers nothing until its user has closed it, however long that takes. */
export async function whenFree<Result>(read: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
  for (;;) {
    try {
      return await read();
    } catch (error) {
      const isBusy = error instanceof BridgeError && error.code === 'busy';
      if (!isBusy || signal?.aborted) throw error;
      await pause();
    }
  }
}
