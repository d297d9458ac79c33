import { covers, type PatchReach, parseRevision } from '../../../shared/cad/revision';
import type {
  RevitLevelSync,
  RevitViewPatch,
  RevitViewPlan,
  RevitViewPlanRequest,
} from '../../../shared/cad/revit/link';
import { textOr } from '../../../shared/read';
import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';
import type { ShellPage } from '../../../shell/shell';
import type { DocumentPages } from '../../cad/live/DocumentPages';
import { type AskingPage, pushToPage } from '../../cad/live/WatchingPages';
import { PrepareJobs } from '../../cad/PrepareJobs';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import type { RevitBridge } from '../bridge';
import { readRevitChanges } from '../changes';
import type { RevitFacts } from '../facts';
import type { RevitOpener } from '../opening/opener';
import { LevelReader, type LevelsToRead, type TellPatch, whenFree } from './LevelReader';
import { patchPlan, type RevitPlanPatch, readLevelList } from './patchPlan';
import { type FirstReading, preparePlan } from './preparePlan';
import { RevitPlanFiles } from './RevitPlanFiles';
import { contextOf, mergeLevels, withoutLevels } from './stories';
import { UnreadLevels } from './UnreadLevels';
import { ViewPlans } from './ViewPlans';

/**
 * Maximum number of changed elements to read one by one. Beyond it, reading the whole plan takes no longer.
 */
const MAX_CHANGES = 2000;

export interface PlanParts {
  readonly bridge: RevitBridge;
  readonly opener: Pick<RevitOpener, 'openRevitDocument'>;
  readonly pages: DocumentPages;
}

/** Pages that asked for a plan whose levels are still being read. They may not watch the document yet. */
type Asking = Map<ShellPage, AskingPage>;

/** Reads plans from Revit and caches them on disk. */
export interface RevitPlans {
  prepareRevitPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions & { readonly sender: ShellPage; readonly sentPath?: string },
  ): Promise<PrepareResult>;
  cancelRevitPrepare(path: string): void;
  /** Returns the revision reported by the Revit that has the document open, or null. */
  currentRevitRevision(path: string): Promise<string | null>;
  /** Updates the cached plan. Returns null if there is none yet. */
  patchRevitPlan(
    path: string,
    changed: readonly number[],
    deleted: readonly number[],
    reach: PatchReach,
  ): Promise<RevitPlanPatch | null>;
  syncRevitLevels(path: string): Promise<RevitLevelSync | null>;
  /** Reads levels in the background. Pages that watch the document are informed after each level. */
  readRevitLevels(path: string, levels: readonly number[]): void;
  prepareRevitViewPlan(path: string, request: RevitViewPlanRequest, force: boolean): Promise<RevitViewPlan>;
  patchRevitViewPlans(
    path: string,
    changed: readonly number[],
    deleted: readonly number[],
    reach: PatchReach,
  ): Promise<readonly RevitViewPatch[]>;
}

export function createRevitPlans(
  { home }: Pick<RevitFacts, 'home'>,
  { bridge, opener, pages }: PlanParts,
): RevitPlans {
  const files = new RevitPlanFiles(home);
  const jobs = new PrepareJobs();
  const { inRevit } = bridge;
  const levelReader = new LevelReader(files, inRevit);
  const viewPlans = new ViewPlans({ home, files, bridge });
  /** Cancels the reading of the remaining levels, keyed by document. */
  const readings = new Map<string, AbortController>();
  const asking = new Map<string, Asking>();
  const unreadLevels = new UnreadLevels(readLevel);

  const currentRevision = async (path: string) => {
    const held = await bridge.documents.find(path);
    return held.status === 'open' ? held.holder.document.revision : null;
  };

  const tellOf =
    (path: string): TellPatch =>
    (patch) =>
      pages.push(path, 'MODELS_REVIT_PATCH', patch, [...(asking.get(path)?.values() ?? [])]);

  const stopReading = (path: string) => {
    readings.get(path)?.abort();
    readings.delete(path);
  };

  const keep = async (path: string, { plan, first, others, context, views }: FirstReading) => {
    readings.get(path)?.abort();
    const reading = new AbortController();
    readings.set(path, reading);
    const known = { complete: others.length === 0, levelsDone: [first.id] };
    try {
      const file = await files.serializePlanWrite(path, () => files.writePlanPackage(path, plan, known));
      void readRemaining(path, { levels: others, context, views }, reading);
      return file;
    } catch (error) {
      if (readings.get(path) === reading) readings.delete(path);
      throw error;
    }
  };

  const readRemaining = async (
    path: string,
    remaining: Pick<LevelsToRead, 'levels' | 'context' | 'views'>,
    reading: AbortController,
  ) => {
    const { signal } = reading;
    await levelReader.read({ ...remaining, path, done: 1, signal, tell: tellOf(path) });
    // A newer reading of the plan has replaced this one.
    if (readings.has(path) && readings.get(path) !== reading) return;
    readings.delete(path);
    await noteIfPartial(path);
    asking.delete(path);
  };

  /** Tells the pages if the plan lacks levels that nobody is reading. */
  const noteIfPartial = async (path: string) => {
    const cache = await files.readPlanCache(path);
    if (!cache || cache.meta?.complete || readings.has(path) || unreadLevels.has(path)) return;
    tellOf(path)({ elements: [], removed: [], revision: null, isPartial: true });
  };

  const catchUp = async (path: string, { from, to }: { readonly from: string; readonly to: string }) => {
    const since = parseRevision(from);
    if (!since) return false;
    try {
      const history = await inRevit(path, (holder) => readRevitChanges(holder, since));
      if (!history || history.changed.length > MAX_CHANGES) return false;
      const { changed, deleted, revision } = history;
      const request = { path, changed, deleted, reach: { from, to: covers(revision, to) ? revision : to } };
      const patch = await patchPlan(request, { files, inRevit, levelReader, currentRevision });
      if (patch) void readLevels(path, patch.unreadLevels);
      return patch !== null;
    } catch (error) {
      console.warn('[revit] changes not read', error);
      return false;
    }
  };

  async function readLevels(path: string, ids: readonly number[]): Promise<void> {
    if (ids.length === 0) return;
    await unreadLevels.add(path, ids);
    await noteIfPartial(path);
  }

  async function readLevel(path: string, id: number): Promise<void> {
    const plan = await files.readPlan(path);
    if (!plan) return;
    const list = await whenFree(() => readLevelList(inRevit, path)).catch(() => []);
    const levels = list.filter((level) => level.id === id);
    const context = { ...contextOf(plan.stories), storyByView: new Map() };
    await levelReader.read({ path, levels, context, views: [], done: 0, tell: tellOf(path) });
  }

  return {
    async prepareRevitPlan(path, progress, { force = false, sender, sentPath = path, ...options }) {
      const pagesAsking: Asking = asking.get(path) ?? new Map();
      asking.set(path, pagesAsking.set(sender, { page: sender, path: sentPath }));
      const needs = textOr(options.needs, null);
      const ofAgent = options.ofAgent === true;
      const start = (signal: AbortSignal) =>
        preparePlan(
          { path, progress, signal, force, needs, ofAgent },
          {
            files,
            bridge,
            opener,
            currentRevision,
            catchUp,
            isReadingLevels: (document) => readings.has(document) || unreadLevels.has(document),
            keep,
          },
        );
      const result = await jobs.run(path, start, ofAgent);
      const reading = levelReader.progressOf(path);
      // Without this message, the page would take a level that hasn't been read for an empty one.
      if (reading) {
        const nothing = { elements: [], removed: [], revision: null };
        pushToPage(sender, sentPath, 'MODELS_REVIT_PATCH', { ...nothing, progress: reading });
      }
      if (!readings.has(path)) asking.delete(path);
      return result;
    },
    cancelRevitPrepare(path) {
      jobs.cancel(path);
      stopReading(path);
    },
    currentRevitRevision: currentRevision,
    patchRevitPlan: (path, changed, deleted, reach) =>
      patchPlan({ path, changed, deleted, reach }, { files, inRevit, levelReader, currentRevision }),

    async syncRevitLevels(path) {
      if (!(await files.readPlan(path))) return null;
      const levels = await readLevelList(inRevit, path, 'high');
      return files.serializePlanWrite(path, async () => {
        const before = await files.readPlan(path);
        if (!before) return null;
        const known = new Set(levels.map(({ id }) => id));
        const { plan: merged, added, moved } = mergeLevels(before, levels);
        const plan = withoutLevels(merged, (id) => !known.has(id));
        const unread = [...added, ...moved];
        if (plan !== before) await files.rewritePlan(path, plan, { unread });
        void readLevels(path, unread);
        const removed = before.stories.flatMap(({ revitId = null }) =>
          revitId === null || known.has(revitId) ? [] : [revitId],
        );
        return { stories: plan.stories, added, removed };
      });
    },
    readRevitLevels: (path, levels) => void readLevels(path, levels),

    prepareRevitViewPlan: (path, request, force) => viewPlans.prepare(path, request, force),
    patchRevitViewPlans: (path, changed, deleted, reach) =>
      viewPlans.patch({ path, changed, deleted, reach }),
  };
}
