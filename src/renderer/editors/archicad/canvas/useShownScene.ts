import { useMemo } from 'react';
import type { PlanDocument } from '../../../../shared/cad/plan';
import type { PlanScene, PlanStyleMaps } from '../../../plans/planTypes';
import { buildPlanScene, buildViewScene } from '../../../plans/scene/buildPlanScene';
import { planStyleMaps } from '../../../plans/scene/planStyleMaps';
import { sceneWithout } from '../../../plans/scene/sceneWithout';
import { useArchicadSelector } from '../editorContext';
import { type PlannedChanges, plannedChanges } from '../edits/optimisticEdits';
import { withOwnedIds } from '../geometry/openings';
import {
  activeDatabaseId,
  activePlan,
  activeView,
  drawingScale,
  isPlanOrWorksheetView,
} from '../store/readers';

export interface ShownScene {
  /** Everything in the view. */
  readonly whole: PlanScene | null;
  /** The view without elements that are being dragged, or that an edit moves or deletes. */
  readonly shown: PlanScene | null;
  /** Elements that the user is dragging. */
  readonly moving: ReadonlySet<string>;
  /** Changes by edits that the plan doesn't contain yet. */
  readonly waiting: PlannedChanges;
}

const NONE: ReadonlySet<string> = new Set();
const NOTHING_WAITS: PlannedChanges = { movements: [], moved: [], deleted: [], added: [] };

/** Returns the styles with the layers that are hidden in Archicad or in this tab. */
export function stylesOf(plan: PlanDocument, hiddenLayers: readonly number[]): PlanStyleMaps {
  const styles = planStyleMaps(plan);
  if (hiddenLayers.length === 0) return styles;
  return { ...styles, hiddenLayers: new Set([...styles.hiddenLayers, ...hiddenLayers]) };
}

interface KnownScenes {
  readonly hiddenLayers: readonly number[];
  readonly maps: PlanStyleMaps;
  /** Keyed by story and scale. */
  readonly stories: Map<string, PlanScene>;
}

const known = new WeakMap<PlanDocument, KnownScenes>();

/** Returns the cached scenes of a plan, because users often switch between stories and tabs. */
function scenesOf(plan: PlanDocument, hiddenLayers: readonly number[]): KnownScenes {
  const last = known.get(plan);
  if (last?.hiddenLayers === hiddenLayers) return last;
  const scenes = { hiddenLayers, maps: stylesOf(plan, hiddenLayers), stories: new Map() };
  known.set(plan, scenes);
  return scenes;
}

/** Returns the floor plan of a story. */
export function sceneOfStory(
  plan: PlanDocument,
  hiddenLayers: readonly number[],
  story: number,
  scale: number,
): PlanScene {
  const { maps, stories } = scenesOf(plan, hiddenLayers);
  const place = `${story} 1:${scale}`;
  const scene = stories.get(place) ?? buildPlanScene(plan, story, maps, {}, scale);
  stories.set(place, scene);
  return scene;
}

/** Returns what the plan canvas draws for the active view. */
export function useShownScene(): ShownScene {
  const view = useArchicadSelector(activeView);
  const plan = useArchicadSelector((state) => state.plan);
  const shownPlan = useArchicadSelector(activePlan);
  const elements = shownPlan?.elements;
  const databaseId = useArchicadSelector(activeDatabaseId);
  const pending = useArchicadSelector((state) => state.pending);
  const sent = useArchicadSelector((state) => state.sent);
  const drawing = useArchicadSelector((state) =>
    view?.kind === 'database' ? state.databases.get(view.databaseId)?.view : undefined,
  );
  const scale = useArchicadSelector(drawingScale);
  const hiddenLayers = useArchicadSelector((state) => state.hiddenLayers);
  const movedIds = useArchicadSelector((state) => state.moved?.ids);

  // The plan stays as it was while the 3D view is active.
  const story = view?.kind === 'plan' ? view.story : plan?.activeStory;
  const isDatabase = view?.kind === 'database';
  const completeScene = useMemo(() => {
    if (!plan || story === undefined) return null;
    if (!isDatabase) return sceneOfStory(plan, hiddenLayers, story, scale);
    return drawing ? buildViewScene(drawing, scenesOf(plan, hiddenLayers).maps) : null;
  }, [plan, hiddenLayers, story, isDatabase, drawing, scale]);

  const moving = useMemo(
    () => (movedIds && elements ? withOwnedIds(elements, movedIds) : NONE),
    [movedIds, elements],
  );
  const isPlan = isPlanOrWorksheetView(view);
  const waiting = useMemo(() => {
    if (!shownPlan || pending.length + sent.length === 0) return NOTHING_WAITS;
    const changes = plannedChanges({ sent, pending }, shownPlan, databaseId);
    // A movement in the plan has another direction in a section or elevation.
    return isPlan ? changes : { ...changes, moved: [] };
  }, [pending, sent, shownPlan, databaseId, isPlan]);
  const shown = useMemo(() => {
    const { moved, deleted } = waiting;
    const omitted = new Set([...moving, ...deleted, ...moved.flatMap(({ ids }) => [...ids])]);
    return completeScene && sceneWithout(completeScene, omitted);
  }, [completeScene, moving, waiting]);
  return { whole: completeScene, shown, moving, waiting };
}
