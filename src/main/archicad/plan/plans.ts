import { isDeepStrictEqual } from 'node:util';
import { upperGuids } from '../../../shared/cad/archicad/guids';
import type { ArchicadPlanPatch, ArchicadViewAnswer } from '../../../shared/cad/archicad/link';
import { findStory, withStories } from '../../../shared/cad/archicad/storyNumbers';
import type { PlanAttributes, PlanDocument, PlanStory } from '../../../shared/cad/plan';
import { lacksChanges, type PatchReach, patchedRevision } from '../../../shared/cad/revision';
import { textOr } from '../../../shared/read';
import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';
import { PlanFiles } from '../../cad/files/PlanFiles';
import { PrepareJobs } from '../../cad/PrepareJobs';
import type { PrepareProgressListener } from '../../cad/prepareRequest';
import type { ArchicadFacts } from '../facts';
import { inOpenProject } from '../inOpenProject';
import type { ArchicadInstances } from '../instances';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadOpener } from '../opening/opener';
import { readPlanAttributes } from './attributes';
import { planCommandClient } from './client';
import { floorPlanInFront } from './floorPlanWindow';
import { readPatch } from './patch';
import { isRecent, preparePlan } from './preparePlan';
import { readPlanStories } from './stories';
import { answerViewRequest } from './viewRequests';

interface PlanParts {
  readonly instances: ArchicadInstances;
  readonly opener: ArchicadOpener;
  readonly journals: ArchicadJournals;
}

export interface PlanPatch extends Pick<ArchicadPlanPatch, 'elements' | 'removed'> {
  /** Elements whose outline Archicad only provides while the floor plan is the active window. */
  readonly pendingPolygons: readonly string[];
  /** New elements that are not on the floor plan. */
  readonly elsewhere: readonly string[];
  readonly undecided: readonly string[];
  /** Whether the patch was saved. This is false if the disk is full. */
  readonly isKept: boolean;
  /**
   * Whether the stored plan already had later changes than the pages, because it has been read again. The patch
   * then lacks what was beside the elements in the pages' plan, such as a wall that was joined to a moved one.
   */
  readonly isFromNewerPlan: boolean;
}

/** Reads plans from Archicad and stores them on disk. */
export interface ArchicadPlans {
  prepareArchicadPlan(
    path: string,
    progress: PrepareProgressListener,
    options: PrepareOptions,
  ): Promise<PrepareResult>;
  cancelArchicadPlan(path: string): void;
  readCachedPlan(path: string): Promise<PlanDocument | null>;
  /** Reads elements again and updates the stored plan. Returns null if there is no readable plan. */
  readPlanPatch(
    path: string,
    changed: readonly string[],
    deleted: readonly string[],
    reach: PatchReach,
  ): Promise<PlanPatch | null>;
  /** Reads the stories again, and compares them with those of `before`. */
  refreshPlanStories(path: string, before: readonly PlanStory[]): Promise<RefreshedStories>;
  /** `shown` has the lists that all pages have received. */
  refreshPlanAttributes(
    path: string,
    shown: Partial<PlanAttributes>,
  ): Promise<{
    /** Only the lists that have changed and that Archicad can return. */
    readonly attributes: Partial<PlanAttributes>;
    /** Zones whose category has changed. Their drawing contains its colour, so they must be read again. */
    readonly zones: readonly string[];
  }>;
  /** Records that elements created by the editor are on the floor plan, whatever window is active. */
  noteCreatedElements(path: string, guids: readonly string[]): void;
  floorPlanInFront(port: number): Promise<boolean>;
  readArchicadViewDatabase(
    path: string,
    databaseId: string,
    rebuild: boolean,
    force: boolean,
  ): Promise<ArchicadViewAnswer>;
}

export interface RefreshedStories {
  readonly stories: readonly PlanStory[];
  /** Whether stories have another level or number, so that their elements must be read again. */
  readonly haveMoved: boolean;
}

export function createArchicadPlans(
  { home, agentWork }: Pick<ArchicadFacts, 'home' | 'agentWork'>,
  { instances, opener, journals }: PlanParts,
): ArchicadPlans {
  const files = new PlanFiles(home, 'archicad-', 'plan.v5.json');
  const jobs = new PrepareJobs();
  /** Elements that the editor has created and no patch has read yet, keyed by the project's folder. */
  const created = new Map<string, Set<string>>();

  return {
    async prepareArchicadPlan(path, progress, options) {
      const force = options.force === true;
      const ofAgent = options.ofAgent === true;
      const needs = textOr(options.needs, null);
      if (force) {
        // Not awaited, because the revision can be updated while the plan is being read.
        journals
          .runningJournal(path)
          ?.check('read')
          .catch((error: unknown) => console.warn('[archicad] changes not read', error));
      }
      if (!force && !ofAgent && needs === null && (await isRecent(path, files))) {
        return { status: 'ready', path: files.file(path), source: 'cache', app: 'archicad' };
      }
      const parts = { files, agentWork, instances, opener, journals };
      const start = (signal: AbortSignal) =>
        preparePlan({ path, progress, signal, force, needs, ofAgent }, parts);
      return jobs.run(path, start, ofAgent);
    },
    cancelArchicadPlan: (path) => jobs.cancel(path),
    readCachedPlan: (path) => files.read(path),

    readPlanPatch(path, changed, deleted, reach) {
      return inOpenProject(instances.projects, path, async ({ port, addon }): Promise<PlanPatch | null> => {
        const plan = await files.read(path);
        if (!plan) return null;
        const made = created.get(files.folder(path));
        const hasPlugin = addon?.ok === true;
        const { plan: read, ...patch } = await readPatch({
          port,
          plan,
          changed,
          deleted,
          hasPlugin,
          created: made ?? new Set(),
        });
        await instances.projects.confirm(path, port);
        const revision = patchedRevision(plan.revision, reach);
        const isKept = await files.writeIfPossible(path, {
          ...read,
          revision,
          createdAt: new Date().toISOString(),
        });
        for (const guid of changed) made?.delete(guid);
        return { ...patch, isKept, isFromNewerPlan: lacksChanges(reach.from, plan.revision) };
      });
    },
    refreshPlanStories(path, before) {
      return inOpenProject(instances.projects, path, async ({ port }) => {
        const plan = await files.read(path);
        const viewScale = plan?.stories[0]?.viewScale;
        const stories = (await readPlanStories(port)).map(
          (story): PlanStory => (viewScale ? { ...story, viewScale } : story),
        );
        await instances.projects.confirm(path, port);
        if (plan) await files.writeIfPossible(path, withStories(plan, stories));
        return { stories, haveMoved: hasMovedStory(before, stories) };
      });
    },
    refreshPlanAttributes(path, shown) {
      return inOpenProject(instances.projects, path, async ({ port }) => {
        const plan = await files.read(path);
        const all = await readPlanAttributes(planCommandClient(port), []);
        await instances.projects.confirm(path, port);
        const unsaved = changedLists(all, plan ?? {});
        if (plan && Object.keys(unsaved).length > 0)
          await files.writeIfPossible(path, { ...plan, ...unsaved });
        // The stored plan may have been read again since a page loaded it, so it doesn't tell what pages lack.
        const attributes = { ...changedLists(all, shown), ...unsaved };
        return { attributes, zones: plan ? zonesOfChangedCategories(plan, all) : [] };
      });
    },
    noteCreatedElements(path, guids) {
      if (guids.length === 0) return;
      const folder = files.folder(path);
      const made = created.get(folder) ?? new Set();
      for (const guid of guids) made.add(guid);
      created.set(folder, made);
    },
    floorPlanInFront,
    readArchicadViewDatabase(path, view, rebuild, force) {
      const request = { path, databaseId: upperGuids(view), rebuild, force };
      return answerViewRequest(request, files, { instances, journals });
    },
  };
}

/** Whether a story has another level than before. All of its elements have then moved with it. */
const hasMovedStory = (before: readonly PlanStory[], now: readonly PlanStory[]): boolean =>
  before.some((old) => {
    const story = findStory(old, now);
    return story !== undefined && (story.index !== old.index || Math.abs(story.level - old.level) > 1e-4);
  });

/** Returns the lists that differ from the known ones. A list is empty if Archicad could not return it. */
const changedLists = (all: PlanAttributes, known: Partial<PlanAttributes>): Partial<PlanAttributes> =>
  Object.fromEntries(
    (Object.keys(all) as (keyof PlanAttributes)[])
      .filter((name) => all[name].length > 0 && !isDeepStrictEqual(all[name], known[name]))
      .map((name) => [name, all[name]]),
  );

function zonesOfChangedCategories(
  { zoneCategories, elements }: PlanDocument,
  now: PlanAttributes,
): readonly string[] {
  // The list is empty if Archicad could not return it.
  if (now.zoneCategories.length === 0) return [];
  const before = new Map(zoneCategories.map((category) => [category.guid, JSON.stringify(category)]));
  const left = new Set(now.zoneCategories.map(({ guid }) => guid));
  const deleted = zoneCategories.map(({ guid }) => guid).filter((guid) => !left.has(guid));
  const changed = new Set([
    ...deleted,
    ...now.zoneCategories
      .filter((category) => before.get(category.guid) !== JSON.stringify(category))
      .map(({ guid }) => guid),
  ]);
  return elements.flatMap(({ guid, zone }) => (zone?.category && changed.has(zone.category) ? [guid] : []));
}
