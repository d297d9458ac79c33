import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import { readFileBytes } from '../../app/files/fileBytes';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import type { ElementLookup, PlanScene, SceneFilter } from '../../plans/planTypes';
import { buildPlanScene, buildViewScene, SHEET_KINDS } from '../../plans/scene/buildPlanScene';
import { type DrawingEntry, type DrawingSet, type ProjectPlan, readPlan } from './loadDrawingSet';

const PROGRESS_EVERY_MS = 1500;
const PATIENCE_MS = 120_000;

/** A drawing that can be drawn with some of its elements hidden. */
export interface OpenDrawing {
  readonly buildScene: (filter?: SceneFilter) => PlanScene;
  readonly elements: ElementLookup;
  readonly storyNames: ReadonlyMap<number, string>;
  /** Whether coordinates are metres in the building instead of on paper. */
  readonly inModelUnits: boolean;
  readonly northUp: boolean;
  /** Whether later elements cover earlier ones. */
  readonly isLayered: boolean;
}

export async function openDrawingSource(
  set: DrawingSet,
  { source }: DrawingEntry,
  refresh: boolean,
  notes: string[],
): Promise<OpenDrawing> {
  if (!set.plan) throw new Error('not a vector drawing');
  const storyNames = new Map(set.plan.document.stories.map(({ index, name }) => [index, name]));
  switch (source.kind) {
    case 'story': {
      if (set.app === 'revit') await waitForRevitLevel(set, source.story, notes);
      return { ...floorPlan(set.plan, source.story), storyNames };
    }
    case 'revit_plan': {
      const { story, viewId, plan: kind } = source;
      const view = await dolva.models.readRevitViewPlan(set.path, { story, viewId, kind }, refresh);
      if (view.status !== 'ready') throw new Error(view.message);
      const { document, ...plan } = set.plan;
      const stories = document.stories.map((one) =>
        one.index === story
          ? {
              ...one,
              ...(view.cutHeight !== null && { cutHeight: view.cutHeight }),
              revitViewId: view.viewId ?? viewId,
              viewSheet: view.sheet,
              ...((view.scale ?? one.viewScale) && { viewScale: view.scale ?? one.viewScale }),
            }
          : one,
      );
      const ofView: PlanDocument = { ...document, stories, elements: view.elements };
      return { ...floorPlan({ ...plan, document: ofView }, story), storyNames };
    }
    case 'database': {
      const { databaseId, databaseKind } = source;
      const isFresh = refresh || databaseKind === 'Worksheet';
      const answer = await dolva.models.readArchicadView(set.path, databaseId, false, isFresh);
      if (!answer.ok) throw new Error(answer.message);
      const { view } = answer;
      const { maps } = set.plan;
      return {
        buildScene: (filter) => buildViewScene(view, maps, filter),
        elements: new Map(view.elements.map((element) => [element.guid, element])),
        storyNames,
        northUp: false,
        isLayered: true,
        inModelUnits: !SHEET_KINDS.includes(databaseKind),
      };
    }
    default:
      throw new Error('not a vector drawing');
  }
}

function floorPlan({ document, maps }: ProjectPlan, story: number): Omit<OpenDrawing, 'storyNames'> {
  const elements = new Map<string, PlanElement>();
  for (const element of document.elements) {
    if (!elements.has(element.guid) || element.story === story) elements.set(element.guid, element);
  }
  return {
    buildScene: (filter) => buildPlanScene(document, story, maps, filter),
    elements,
    inModelUnits: true,
    northUp: true,
    isLayered: false,
  };
}

/**
 * Waits until Revit has exported a level. Revit exports plans level by level and reports the progress in a
 * file next to the plan.
 */
async function waitForRevitLevel(set: DrawingSet, story: number, notes: string[]): Promise<void> {
  const { plan } = set;
  if (!plan || isHttpUrl(plan.path)) return;
  const level = plan.document.stories.find(({ index }) => index === story)?.revitId;
  const since = performance.now();
  for (;;) {
    const progress = await readProgress(plan.path);
    if (!progress) return;
    const { complete, levelsDone } = progress;
    if (complete === true || (Array.isArray(levelsDone) && levelsDone.includes(level))) break;
    if (performance.now() - since > PATIENCE_MS) {
      notes.push('Revit has not finished reading this level yet: the plan may be missing elements');
      return;
    }
    await new Promise((resolve) => setTimeout(resolve, PROGRESS_EVERY_MS));
  }
  const isThere = plan.document.elements.some((element) => element.story === story);
  if (!isThere) set.plan = await readPlan(plan.path);
}

async function readProgress(planPath: string): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const bytes = await readFileBytes(planPath.replace(/[^/\\]*$/, 'plan.meta.json'));
    const progress: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return isRecord(progress) ? progress : null;
  } catch {
    return null;
  }
}
