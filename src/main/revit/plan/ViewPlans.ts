import type { PlanElement } from '../../../shared/cad/plan';
import { covers, type PatchReach, patchedRevision } from '../../../shared/cad/revision';
import type { RevitViewPatch, RevitViewPlan, RevitViewPlanRequest } from '../../../shared/cad/revit/link';
import { numberOr, recordsOf } from '../../../shared/read';
import { DocumentMap } from '../../cad/DocumentMap';
import { ChangedIds } from '../../cad/live/ChangedIds';
import { type RevitBridge, revitRequest } from '../bridge';
import { revitCacheFile } from '../cache';
import { toPlanElement } from './elements/planElement';
import { idBatches, type PatchRequest } from './patchPlan';
import { AGENT_BUSY } from './preparePlan';
import type { RevitPlanFiles } from './RevitPlanFiles';
import { readRevitLevelPlan } from './readLevel';
import { contextOf } from './stories';
import {
  type NoViewPlan,
  readViewPlan,
  readyViewPlan,
  VIEW_PLAN_FORMAT,
  type ViewPlanFile,
  viewPlanFailure,
  viewPlanOf,
  writeViewPlan,
} from './viewPlanFile';

const PATCH_MS = 90_000;

/** A view that a page has requested. From then on its plan follows the document. */
interface KnownView {
  readonly viewId: number;
  readonly file: string;
  /** Changes that haven't been read yet. */
  readonly waiting: ChangedIds<number>;
  /** Revision before the first patch that failed. The next successful patch covers everything since then. */
  missedFrom?: string | null;
}

interface Dependencies {
  readonly home: string;
  readonly files: RevitPlanFiles;
  readonly bridge: Pick<RevitBridge, 'documents' | 'inRevit' | 'revitAgentBusy'>;
}

const failed = (message: string): RevitViewPlan => ({ status: 'failed', message });

/** Reads the plans of single views. Each is cached in its own file beside the plan of all levels. */
export class ViewPlans {
  readonly #jobs = new Map<string, Promise<RevitViewPlan>>();
  readonly #known = new DocumentMap<Map<number, KnownView>>();
  /** Changes that happen while views are being read. The responses may contain the state before them. */
  readonly #meanwhile = new DocumentMap<Set<ChangedIds<number>>>();

  constructor(private readonly parts: Dependencies) {}

  prepare(path: string, request: RevitViewPlanRequest, force: boolean): Promise<RevitViewPlan> {
    const { story, kind, viewId } = request;
    // Both values become part of a file name, and pages send them unchecked.
    const isKnown = kind === 'floor' || kind === 'ceiling';
    if (!isKnown || (viewId !== null && !Number.isSafeInteger(viewId))) {
      return Promise.resolve(failed('There is no such view in Revit.'));
    }
    const key = [path, story, kind, viewId ?? ''].join('|');
    const running = this.#jobs.get(key);
    if (running && !force) return running;
    const job = this.#run(path, request, force).finally(() => {
      if (this.#jobs.get(key) === job) this.#jobs.delete(key);
    });
    this.#jobs.set(key, job);
    return job;
  }

  async #run(path: string, request: RevitViewPlanRequest, force: boolean): Promise<RevitViewPlan> {
    const { files, bridge, home } = this.parts;
    const { kind, viewId } = request;
    const plan = await files.readPlan(path);
    if (!plan) return failed('The floor plans have not been read yet.');
    const story = plan.stories.find(({ index }) => index === request.story);
    if (story?.revitId === undefined) return failed('This level is not in the plan package.');

    const name = viewId === null ? `${kind}-${story.revitId}.json` : `view-${viewId}.json`;
    const file = revitCacheFile(path, home, name);
    const found = await readViewPlan(file);
    const last = viewId === null || found?.viewId === viewId ? found : null;
    const lastOr = (otherwise: NoViewPlan): RevitViewPlan =>
      last
        ? {
            ...readyViewPlan(last, 'cache'),
            warning: `Showing this view as it was read last. ${otherwise.message}`,
          }
        : otherwise;

    const held = await bridge.documents.find(path);
    if (held.status === 'closed') {
      return lastOr({ status: 'offline', message: 'Revit does not have this document open.' });
    }
    if (held.status !== 'open') return lastOr({ status: 'busy', message: held.message });
    const { revision } = held.holder.document;
    if (!force && last?.format === VIEW_PLAN_FORMAT && covers(last.revision, revision)) {
      this.#remember(path, last.viewId, file);
      return readyViewPlan(last, 'cache');
    }
    if (await bridge.revitAgentBusy(path)) return lastOr({ status: 'busy', message: AGENT_BUSY });

    const meanwhile = new ChangedIds<number>();
    const readings = this.#meanwhile.get(path) ?? new Set();
    this.#meanwhile.set(path, readings.add(meanwhile));
    try {
      const reading = await readRevitLevelPlan({
        inRevit: bridge.inRevit,
        path,
        context: contextOf(plan.stories),
        level: { id: story.revitId, name: story.name },
        view: {
          ...(kind === 'ceiling' && { view_kind: kind }),
          ...(viewId !== null && { view_ids: [viewId] }),
        },
      });
      const content = viewPlanOf(reading, story, request);
      if ('status' in content) return content;
      // Some bridges report the revision only with the document.
      const read = covers(content.revision, revision) ? content : { ...content, revision };
      await files.serializePlanWrite(path, () => writeViewPlan(file, read));
      const known = this.#remember(path, read.viewId, file, meanwhile);
      if (!known || meanwhile.isEmpty) return readyViewPlan(read, 'read');
      await this.#patchView(path, known);
      return readyViewPlan((await readViewPlan(file)) ?? read, 'read');
    } catch (error) {
      return lastOr(viewPlanFailure(error, kind));
    } finally {
      readings.delete(meanwhile);
    }
  }

  #remember(
    path: string,
    viewId: number | null,
    file: string,
    waiting?: ChangedIds<number>,
  ): KnownView | null {
    if (viewId === null) return null;
    const views = this.#known.get(path) ?? new Map<number, KnownView>();
    const view = { viewId, file, waiting: waiting ?? views.get(viewId)?.waiting ?? new ChangedIds<number>() };
    this.#known.set(path, views.set(viewId, view));
    return view;
  }

  /**
   * Reads changed elements again in every view that a page has requested. Views that can't be read are left
   * out.
   */
  async patch({ path, changed, deleted, reach }: PatchRequest): Promise<readonly RevitViewPatch[]> {
    for (const reading of this.#meanwhile.get(path) ?? []) reading.add({ changed, deleted });
    const patches: RevitViewPatch[] = [];
    for (const view of [...(this.#known.get(path)?.values() ?? [])]) {
      view.waiting.add({ changed, deleted });
      const patch = await this.#patchView(path, view, reach);
      if (patch) patches.push(patch);
    }
    return patches;
  }

  /** Updates one view. Returns null if Revit can't be read: the next patch then includes these changes. */
  async #patchView(path: string, known: KnownView, patched?: PatchReach): Promise<RevitViewPatch | null> {
    const { viewId, file, waiting } = known;
    const before = await readViewPlan(file);
    if (!before) return null;
    const ids = waiting.take();
    // Without `reach`, the plan keeps its revision, so pages read it again: a changed view may hide other
    // elements or have another scale, and at another height its level shows other elements.
    const isRedrawn = ids.changed.includes(viewId) || ids.changed.includes(before.levelId);
    const reach = isRedrawn ? undefined : patched;
    const { inRevit } = this.parts.bridge;
    try {
      const elements = await readInView({ inRevit, path, view: before, viewId }, ids.changed);
      const read = new Set(elements.map(({ guid }) => guid));
      const removed = new Set([...ids.deleted, ...ids.changed].map(String).filter((id) => !read.has(id)));
      const from = known.missedFrom === undefined ? reach?.from : known.missedFrom;
      const revision = reach
        ? patchedRevision(before.revision, { ...reach, from: from ?? null })
        : before.revision;
      delete known.missedFrom;
      const { files } = this.parts;
      await files
        .serializePlanWrite(path, async () => {
          const view = (await readViewPlan(file)) ?? before;
          const kept = view.elements.filter(({ guid }) => !read.has(guid) && !removed.has(guid));
          await writeViewPlan(file, { ...view, elements: [...kept, ...elements], revision });
        })
        // Pages still get the patch if it can't be saved.
        .catch(() => waiting.putBack(ids));
      return { viewId, story: before.story, elements, removed: [...removed], revision };
    } catch (error) {
      waiting.putBack(ids);
      if (reach) known.missedFrom ??= reach.from;
      const reason = error instanceof Error ? error.message : String(error);
      console.warn(`[revit] patch of plan view ${viewId} failed: ${reason}`);
      return null;
    }
  }
}

interface ViewToPatch {
  readonly inRevit: RevitBridge['inRevit'];
  readonly path: string;
  readonly viewId: number;
  readonly view: ViewPlanFile;
}

async function readInView({ inRevit, path, viewId, view }: ViewToPatch, changed: readonly number[]) {
  const { levelId, story, kind } = view;
  const context = { storyByLevel: new Map([[levelId, story]]), storyByView: new Map([[viewId, story]]) };
  const elements: PlanElement[] = [];
  for (const ids of idBatches(changed)) {
    const body = {
      document: { path },
      ids,
      levels: 'all',
      cut_mode: 'fast',
      view_ids: [viewId],
      ...(kind === 'ceiling' && { view_kind: kind }),
    };
    const reply = await inRevit(path, ({ port }) =>
      revitRequest(port, 'POST', 'snapshot/plan', { body, timeoutMs: PATCH_MS }),
    );
    for (const record of recordsOf(reply.elements)) {
      const owner = numberOr(record.owner_view, null);
      // The response also contains the element on other levels, and annotations of other views.
      if (owner === null ? record.level_id !== levelId : owner !== viewId) continue;
      const element = toPlanElement(record, context);
      if (element) elements.push(element);
    }
  }
  return elements;
}
