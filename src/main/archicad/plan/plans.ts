import { isDeepStrictEqual } from 'node:util';
import { upperGuids, withUpperCasePlanGuids } from '../../../shared/cad/archicad/guids';
import type { PlanAttributes, PlanDocument, PlanStory } from '../../../shared/cad/plan';
import { covers, patchedRevision } from '../../../shared/cad/revision';
import { textOr } from '../../../shared/read';
import { PlanFiles } from '../../cad/files/PlanFiles';
import { PrepareJobs } from '../../cad/PrepareJobs';
import { inOpenProject } from '../inOpenProject';
import type {
  ArchicadFacts,
  ArchicadInstances,
  ArchicadJournals,
  ArchicadOpener,
  ArchicadPlans,
  PlanPatch,
} from '../parts';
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

export function createArchicadPlans(
  { home, agentWork }: Pick<ArchicadFacts, 'home' | 'agentWork'>,
  { instances, opener, journals }: PlanParts,
): ArchicadPlans {
  const files = new PlanFiles(home, 'archicad-', 'plan.v5.json', withUpperCasePlanGuids);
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
        const isFromNewerPlan = covers(plan.revision, reach.from) && !covers(reach.from, plan.revision);
        return { ...patch, isKept, isFromNewerPlan };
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
        if (plan) await files.writeIfPossible(path, { ...plan, stories });
        return hasMovedStory(before, stories) ? null : stories;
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
  before.some(({ index, level }) => {
    const story = now.find((other) => other.index === index);
    return story !== undefined && Math.abs(story.level - level) > 1e-4;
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
