import { reasonOf } from '../../../node/reasonOf';
import type { PlanElement } from '../../../shared/cad/plan';
import { covers, patchedRevision } from '../../../shared/cad/revision';
import type { RevitViewPatch, RevitViewPlan, RevitViewPlanRequest } from '../../../shared/cad/revit/link';
import { numberOr, recordsOf } from '../../../shared/read';
import { DocumentMap } from '../../cad/DocumentMap';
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

interface Dependencies {
  readonly home: string;
  readonly files: RevitPlanFiles;
  readonly bridge: Pick<RevitBridge, 'documents' | 'inRevit' | 'revitAgentBusy'>;
}

const failed = (message: string): RevitViewPlan => ({ status: 'failed', message });

/**
 * Reads the plans of single views. Each is cached in its own file beside the plan of all levels. A plan that
 * misses a change keeps its old revision, so pages notice that it is stale and read it again.
 */
export class ViewPlans {
  readonly #jobs = new Map<string, Promise<RevitViewPlan>>();
  /** Files of the views that pages have requested, keyed by view id. Their plans follow the document. */
  readonly #followed = new DocumentMap<Map<number, string>>();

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
      this.#follow(path, last.viewId, file);
      return readyViewPlan(last, 'cache');
    }
    if (await bridge.revitAgentBusy(path)) return lastOr({ status: 'busy', message: AGENT_BUSY });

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
      this.#follow(path, read.viewId, file);
      return readyViewPlan(read, 'read');
    } catch (error) {
      return lastOr(viewPlanFailure(error, kind));
    }
  }

  #follow(path: string, viewId: number | null, file: string): void {
    if (viewId === null) return;
    const views = this.#followed.get(path) ?? new Map<number, string>();
    this.#followed.set(path, views.set(viewId, file));
  }

  /**
   * Reads changed elements again in every view that a page has requested. Views that can't be read are left
   * out.
   */
  async patch(request: PatchRequest): Promise<readonly RevitViewPatch[]> {
    const patches: RevitViewPatch[] = [];
    for (const [viewId, file] of [...(this.#followed.get(request.path) ?? [])]) {
      try {
        const patch = await this.#patchView(request, viewId, file);
        if (patch) patches.push(patch);
      } catch (error) {
        console.warn(`[revit] patch of plan view ${viewId} failed: ${reasonOf(error)}`);
      }
    }
    return patches;
  }

  async #patchView(
    { path, changed, deleted, reach }: PatchRequest,
    viewId: number,
    file: string,
  ): Promise<RevitViewPatch | null> {
    const { files, bridge } = this.parts;
    const before = await readViewPlan(file);
    if (!before) return null;
    const elements = await readInView({ inRevit: bridge.inRevit, path, view: before, viewId }, changed);
    const read = new Set(elements.map(({ guid }) => guid));
    const removed = new Set([...deleted, ...changed].map(String).filter((id) => !read.has(id)));
    return files.serializePlanWrite(path, async () => {
      const view = (await readViewPlan(file)) ?? before;
      // A changed view may hide other elements, and at another height its level shows other elements. Only
      // reading the whole view tells which.
      const isRedrawn = changed.includes(viewId) || changed.includes(view.levelId);
      const revision = isRedrawn ? view.revision : patchedRevision(view.revision, reach);
      const kept = view.elements.filter(({ guid }) => !read.has(guid) && !removed.has(guid));
      await writeViewPlan(file, { ...view, elements: [...kept, ...elements], revision }).catch((error) =>
        console.warn(`[revit] plan view ${viewId} not written: ${reasonOf(error)}`),
      );
      return { viewId, story: view.story, elements, removed: [...removed], revision };
    });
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
