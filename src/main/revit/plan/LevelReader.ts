import { basename } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { reasonOf } from '../../../node/reasonOf';
import type { PlanStory } from '../../../shared/cad/plan';
import type { RevitPatch } from '../../../shared/cad/revit/link';
import { DocumentMap } from '../../cad/DocumentMap';
import type { DocumentPages } from '../../cad/live/DocumentPages';
import { BridgeError } from '../../cad/requests/bridgeRequest';
import type { RevitBridge } from '../bridge';
import type { RevitPlanFiles } from './RevitPlanFiles';
import { readRevitLevelPlan } from './readLevel';
import { applyLevelHeader, contextOf, type PlanContext, type RevitView } from './stories';

const RETRY_MS = 5000;
/**
 * Length of the pause after reading levels, as a multiple of the time that each took. Revit may report a view
 * as changed after every edit, and reading its level each time would keep Revit busy.
 */
const REST = 4;
const MIN_REST_MS = 1000;
/** Reading also lasts as long as a dialog in Revit, so the pause needs a limit. */
const MAX_REST_MS = 60_000;

/** What Revit's lists of levels and views say about levels that haven't been read yet. */
export interface LevelCatalog extends Pick<PlanContext, 'storyByView'> {
  readonly views: readonly RevitView[];
}

interface Run {
  readonly controller: AbortController;
  /** Ids of elements and levels that were patched since the reading of the current level began. */
  readonly patched: Set<string>;
}

interface Parts {
  readonly files: RevitPlanFiles;
  readonly inRevit: RevitBridge['inRevit'];
  readonly pages: DocumentPages;
}

const NOTHING: Omit<RevitPatch, 'path'> = { elements: [], removed: [], revision: null };

/**
 * Reads the levels that an open plan lacks: those after the first one, new levels, and levels whose view has
 * changed. The plan's state file lists which levels have been read.
 */
export class LevelReader {
  readonly #runs = new DocumentMap<Run>();

  constructor(private readonly parts: Parts) {}

  isReading(path: string): boolean {
    return this.#runs.get(path) !== undefined;
  }

  /**
   * Keeps patched elements as they are in the plan. The level that is being read may still contain their
   * earlier state.
   */
  notePatched(path: string, guids: Iterable<string>): void {
    for (const guid of guids) this.#runs.get(path)?.patched.add(guid);
  }

  /** Must be called when the state file lists new unread levels. */
  start(path: string, catalog: LevelCatalog = { storyByView: new Map(), views: [] }): void {
    if (this.isReading(path)) return;
    const run = { controller: new AbortController(), patched: new Set<string>() };
    this.#runs.set(path, run);
    void this.#read(path, run, catalog);
  }

  stop(path: string): void {
    this.#runs.get(path)?.controller.abort();
    this.#runs.delete(path);
  }

  /** Tells the pages that levels are being read. They would take those levels for empty ones otherwise. */
  tellProgress(path: string): Promise<void> {
    return this.parts.files.serializePlanWrite(path, async () => {
      const { all, unread } = await this.parts.files.levels(path);
      const [next] = unread;
      if (!next || !this.isReading(path)) return;
      const progress = { level: next.name, done: all.length - unread.length, total: all.length };
      this.#tell(path, { ...NOTHING, progress });
    });
  }

  async #read(path: string, run: Run, catalog: LevelCatalog): Promise<void> {
    const { files } = this.parts;
    const { signal } = run.controller;
    const unread = () => files.serializePlanWrite(path, async () => (await files.levels(path)).unread);
    for (let levels = await unread(); levels.length > 0 && !signal.aborted; levels = await unread()) {
      const startedAt = Date.now();
      for (const level of levels) if (!signal.aborted) await this.#readLevel(path, level, run, catalog);
      const perLevel = (Date.now() - startedAt) / levels.length;
      const rest = Math.min(Math.max(MIN_REST_MS, REST * perLevel), MAX_REST_MS);
      await pause(rest, undefined, { ref: false, signal }).catch(() => {});
    }
    if (this.#runs.get(path) === run) this.#runs.delete(path);
    const isPartial = (await unread()).length > 0 && !this.isReading(path);
    if (isPartial) this.#tell(path, { ...NOTHING, isPartial });
  }

  /** A level that can't be read stays unread, and is tried again after the others. */
  async #readLevel(
    path: string,
    { revitId: id = 0, name }: PlanStory,
    { controller, patched }: Run,
    { storyByView, views }: LevelCatalog,
  ): Promise<void> {
    const { files, inRevit } = this.parts;
    const { signal } = controller;
    patched.clear();
    try {
      const { storyByLevel } = contextOf((await files.levels(path)).all);
      const request = { path, level: { id, name }, context: { storyByLevel, storyByView }, signal, inRevit };
      const { elements: read, headers, revision } = await whenFree(() => readRevitLevelPlan(request), signal);
      const header = headers.find((level) => level.id === id);
      await files.serializePlanWrite(path, async () => {
        const plan = await files.readPlan(path);
        const story = plan?.stories.find(({ revitId }) => revitId === id);
        if (!plan || !story || signal.aborted) return;
        const stories = header
          ? plan.stories.map((each) => (each === story ? applyLevelHeader(each, header, views) : each))
          : plan.stories;
        const isKept = ({ guid, story: index }: { readonly guid: string; readonly story: number }) =>
          index !== story.index || patched.has(guid);
        const added = read.filter((element) => element.story === story.index && !patched.has(element.guid));
        const elements = [...plan.elements.filter(isKept), ...added];
        const isDone = !patched.has(String(id));
        await files.rewritePlan(path, { ...plan, stories, elements }, isDone ? { levelDone: id } : {});
        const { all, unread } = await files.levels(path);
        this.#tell(path, {
          elements: elements.filter((element) => element.story === story.index),
          removed: [],
          revision,
          wholeStory: story.index,
          ...(header && { stories }),
          progress: { level: name, done: all.length - unread.length, total: all.length },
        });
      });
    } catch (error) {
      // The plan stays incomplete, so all of it is read again the next time it is opened.
      if (error instanceof BridgeError && error.code === 'offline') controller.abort();
      if (signal.aborted) return;
      console.warn(`[revit] level ${name} of ${basename(path)} not read: ${reasonOf(error)}`);
      // Also makes the pause after all levels longer, so that Revit isn't asked all the time for a level that it
      // can never read.
      await pause(RETRY_MS, undefined, { ref: false, signal }).catch(() => {});
    }
  }

  #tell(path: string, patch: Omit<RevitPatch, 'path'>): void {
    this.parts.pages.push(path, 'MODELS_REVIT_PATCH', patch);
  }
}

/**
 * Repeats a request while Revit is busy. A dialog blocks all requests until the user closes it, however long
 * that takes.
 */
async function whenFree<Result>(read: () => Promise<Result>, signal: AbortSignal): Promise<Result> {
  for (;;) {
    try {
      return await read();
    } catch (error) {
      const isBusy = error instanceof BridgeError && error.code === 'busy';
      if (!isBusy || signal.aborted) throw error;
      await pause(RETRY_MS, undefined, { ref: false });
    }
  }
}
