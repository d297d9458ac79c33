import { basename } from 'node:path';
import type { RevitPatch } from '../../../shared/cad/revit/link';
import { DocumentMap } from '../../cad/DocumentMap';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import type { RevitBridge } from '../bridge';
import type { RevitPlanFiles } from './RevitPlanFiles';
import { type LevelReading, readRevitLevelPlan } from './readLevel';
import { applyLevelHeader, type PlanContext, type RevitLevel, type RevitView } from './stories';

const RETRY_MS = 5000;
const RETRIES = 3;
const LATER_MS = 30_000;

type LevelProgress = NonNullable<RevitPatch['progress']>;

/** Progress of one reading, which changes with each level. */
type Reading = { -readonly [Field in keyof LevelProgress]: LevelProgress[Field] };

export type TellPatch = (patch: Omit<RevitPatch, 'path'>) => void;

export interface LevelsToRead {
  readonly path: string;
  readonly levels: readonly RevitLevel[];
  /** Number of levels that were read before these. */
  readonly done: number;
  readonly context: PlanContext;
  readonly views: readonly RevitView[];
  readonly signal?: AbortSignal;
  readonly tell: TellPatch;
}

/** Reads further levels, one after another, into a plan that is already in use. */
export class LevelReader {
  /**
   * For each level being read: ids of elements that were patched since the reading began, and of levels that
   * must be read again.
   */
  readonly #patched = new DocumentMap<Set<Set<string>>>();
  /** Running readings of each document. Levels whose view has changed are read beside the remaining ones. */
  readonly #readings = new DocumentMap<Set<Reading>>();

  constructor(
    private readonly files: RevitPlanFiles,
    private readonly inRevit: RevitBridge['inRevit'],
  ) {}

  /**
   * Keeps patched elements as they are in the plan. A level that is being read may still contain their
   * earlier state.
   */
  notePatched(path: string, guids: Iterable<string>): void {
    const readings = this.#patched.get(path);
    if (!readings) return;
    for (const guid of guids) for (const patched of readings) patched.add(guid);
  }

  /** Returns the progress of reading a document's levels, or null if all have been read. */
  progressOf(path: string): LevelProgress | null {
    const reading = [...(this.#readings.get(path) ?? [])].find(({ done, total }) => done < total);
    return reading ? { ...reading } : null;
  }

  /**
   * Reads levels and reports each one. Levels that fail are tried again after the others: a few times, or
   * until `signal` aborts if there is one.
   */
  async read({ levels, done, ...request }: LevelsToRead): Promise<void> {
    const { path, signal } = request;
    const progress: Reading = { level: '', done, total: done + levels.length };
    const readings = this.#readings.get(path) ?? new Set();
    this.#readings.set(path, readings.add(progress));
    // A cancelled reading may still be waiting for its next attempt.
    signal?.addEventListener('abort', () => readings.delete(progress), { once: true });
    let left = levels;
    for (let tries = 0; left.length > 0 && (signal || tries <= RETRIES); tries += 1) {
      if (tries > 0) await pause(tries > RETRIES ? LATER_MS : RETRY_MS);
      left = await this.#readAll(request, left, progress);
    }
    readings.delete(progress);
  }

  /** Returns the levels that couldn't be read. */
  async #readAll(
    request: Omit<LevelsToRead, 'levels' | 'done'>,
    levels: readonly RevitLevel[],
    progress: Reading,
  ): Promise<readonly RevitLevel[]> {
    const { path, signal, tell } = request;
    const failed: RevitLevel[] = [];
    for (const level of levels) {
      if (signal?.aborted) return [];
      progress.level = level.name;
      const patched = this.#begin(path);
      try {
        const reading = await whenFree(
          () => readRevitLevelPlan({ ...request, level, inRevit: this.inRevit }),
          signal,
        );
        const patch = await this.#write(request, level, reading, patched);
        if (!patch) return [];
        progress.done += 1;
        tell({ ...patch, progress: this.progressOf(path) ?? { ...progress } });
      } catch (error) {
        const isClosed = error instanceof BridgeError && error.code === 'offline';
        // The plan stays incomplete, so all of it is read again the next time it is opened.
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

  /** Returns null if the plan was deleted or the reading was cancelled. */
  #write(
    { path, views, signal }: Omit<LevelsToRead, 'levels' | 'done' | 'tell'>,
    level: RevitLevel,
    { elements: read, headers, revision }: LevelReading,
    patched: ReadonlySet<string>,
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
      await this.files.rewritePlan(path, whole, patched.has(String(level.id)) ? {} : { levelDone: level.id });
      return {
        elements: whole.elements.filter((element) => element.story === story?.index),
        removed: [],
        revision,
        ...(story && { wholeStory: story.index }),
        ...(stories !== plan.stories && { stories }),
      };
    });
  }
}

const pause = (ms = RETRY_MS) => new Promise<void>((resolve) => setTimeout(resolve, ms).unref());

/**
 * Repeats a request while Revit is busy. A dialog blocks all requests until the user closes it, however long
 * that takes.
 */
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
