import { covers, type PatchReach, parseRevision } from '../../../shared/cad/revision';
import type {
  RevitLevelSync,
  RevitViewPatch,
  RevitViewPlan,
  RevitViewPlanRequest,
} from '../../../shared/cad/revit/link';
import { textOr } from '../../../shared/read';
import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';
import type { DocumentPages } from '../../cad/live/DocumentPages';
import { PrepareJobs } from '../../cad/PrepareJobs';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import type { RevitBridge } from '../bridge';
import { readRevitChanges } from '../changes';
import type { RevitFacts } from '../facts';
import type { RevitOpener } from '../opening/opener';
import { LevelReader } from './LevelReader';
import { patchPlan, type RevitPlanPatch, readLevelList } from './patchPlan';
import { type FirstReading, preparePlan } from './preparePlan';
import { RevitPlanFiles } from './RevitPlanFiles';
import { mergeLevels, withoutLevels } from './stories';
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

/** Reads plans from Revit and caches them on disk. */
export interface RevitPlans {
  prepareRevitPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions,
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
  const levelReader = new LevelReader({ files, inRevit, pages });
  const viewPlans = new ViewPlans({ home, files, bridge });

  const currentRevision = async (path: string) => {
    const held = await bridge.documents.find(path);
    return held.status === 'open' ? held.holder.document.revision : null;
  };

  const keep = (path: string, { plan, first, catalog }: FirstReading) =>
    files.serializePlanWrite(path, async () => {
      levelReader.stop(path);
      const file = await files.writePlanPackage(path, plan, [first.id]);
      levelReader.start(path, catalog);
      return file;
    });

  const catchUp = async (path: string, { from, to }: { readonly from: string; readonly to: string }) => {
    const since = parseRevision(from);
    if (!since) return false;
    try {
      const history = await inRevit(path, (holder) => readRevitChanges(holder, since));
      if (!history || history.changed.length > MAX_CHANGES) return false;
      const { changed, deleted, revision } = history;
      const request = { path, changed, deleted, reach: { from, to: covers(revision, to) ? revision : to } };
      return (await patchPlan(request, { files, inRevit, levelReader, currentRevision })) !== null;
    } catch (error) {
      console.warn('[revit] changes not read', error);
      return false;
    }
  };

  return {
    async prepareRevitPlan(path, progress, { force = false, ...options }) {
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
            isReadingLevels: (document) => levelReader.isReading(document),
            keep,
          },
        );
      const result = await jobs.run(path, start, ofAgent);
      await levelReader.tellProgress(path);
      return result;
    },
    cancelRevitPrepare(path) {
      jobs.cancel(path);
      levelReader.stop(path);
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
        if (plan !== before) await files.rewritePlan(path, plan, { unread: [...added, ...moved] });
        levelReader.start(path);
        const removed = before.stories.flatMap(({ revitId = null }) =>
          revitId === null || known.has(revitId) ? [] : [revitId],
        );
        return { stories: plan.stories, added, removed };
      });
    },

    prepareRevitViewPlan: (path, request, force) => viewPlans.prepare(path, request, force),
    patchRevitViewPlans: (path, changed, deleted, reach) =>
      viewPlans.patch({ path, changed, deleted, reach }),
  };
}
