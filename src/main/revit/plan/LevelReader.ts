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

  /** Tells of each level, also of one that can't be read, which is tried again after the others. */
  async read({ levels, done, ...request }: LevelsToRead): Promise<void> {
    const total = done + levels.length;
    let failed = await this.#readAll(request, levels, (place) => ({ done: done + place + 1, total }));
    for (let tries = 0; failed.length > 0 && tries < RETRIES; tries += 1) {
      await pause();
      failed = await this.#readAll(request, failed, () => ({ done: total, total }));
    }
  }

  /** Answers those that could not be read. */
  async #readAll(
    request: Omit<LevelsToRead, 'levels' | 'done'>,
    levels: readonly RevitLevel[],
    countAt: (place: number) => { readonly done: number; readonly total: number },
  ): Promise<readonly RevitLevel[]> {
    const { path, signal, tell } = request;
    const failed: RevitLevel[] = [];
    for (const [place, level] of levels.entries()) {
      const count = countAt(place);
      const progress = { level: level.name, ...count };
      const patched = this.#begin(path);
      try {
        const reading = await whenFree(
          () => readRevitLevelPlan({ ...request, level, inRevit: this.inRevit }),
          signal,
        );
        const patch = await this.#write(request, level, reading, patched, count.done === count.total);
        if (!patch) return [];
        tell({ ...patch, progress });
      } catch (error) {
        if (signal?.aborted) return [];
        const reason = error instanceof Error ? error.message : String(error);
        console.warn(`[revit] level ${level.name} of ${basename(path)} not read: ${reason}`);
        tell({ elements: [], removed: [], revision: null, progress });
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

const pause = () => new Promise<void>((resolve) => setTimeout(resolve, RETRY_MS).unref());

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
