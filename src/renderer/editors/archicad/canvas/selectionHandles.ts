import type { PlanElement, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { pointInRing } from '../../../../shared/geometry/rings';
import { hitsOf, piecesOfElement } from '../../../plans/draw/pieces';
import type { ElementLookup, PlanScene } from '../../../plans/planTypes';
import type { ArchicadEditorState, EditHit } from '../editorTypes';
import { isReshaping } from '../edits/operations';
import { plannedChanges } from '../edits/optimisticEdits';
import { hitTestElement } from '../geometry/hits';
import { elementHotspots, textBoxCorners } from '../geometry/hotspots';
import { hitGeometryOf } from '../picking/hitGeometry';
import { activeDatabaseId, activePlan, activeView, isPlanOrWorksheetView } from '../store/readers';
import { shownStory } from '../tools/toolSession';

const USUAL_SCALE = 100;
/** A shared constant, so that components don't render again for a new empty list. */
const NO_ELEMENTS: readonly PlanElement[] = [];
const lookups = new WeakMap<readonly PlanElement[], ElementLookup>();

/** Returns the elements of the active view, keyed by GUID. */
export function shownElements(state: ArchicadEditorState): ElementLookup {
  const elements = activePlan(state)?.elements ?? NO_ELEMENTS;
  const known = lookups.get(elements);
  if (known) return known;
  const made = new Map(elements.map((element) => [element.guid, element]));
  lookups.set(elements, made);
  return made;
}

/** Returns the length in metres of one millimetre on paper. */
export function paperMillimetre(state: ArchicadEditorState): number {
  return (state.windowScale || shownStory(state)?.viewScale || USUAL_SCALE) / 1000;
}

/**
 * Returns the selected elements that the view draws, in the order in which they were selected. Elements that
 * an edit moves or deletes are left out, because the plan still has them in their old position. So are those that a
 * held edit reshapes: another one would start from the old shape and revert it. Sections and elevations have none,
 * because they don't show the elements at their position in the plan.
 */
export function selectedIn(state: ArchicadEditorState, scene: PlanScene | null): readonly PlanElement[] {
  const plan = activePlan(state);
  if (!plan || !scene || !isPlanOrWorksheetView(activeView(state))) return [];
  const elements = shownElements(state);
  const { moved, deleted } = plannedChanges(state, plan, activeDatabaseId(state));
  const reshaped = state.pending.flatMap(({ spec, ids }) => (isReshaping(spec) ? ids : []));
  const changing = new Set([...deleted, ...reshaped, ...moved.flatMap(({ ids }) => [...ids])]);
  return state.selected.flatMap((id) => {
    const element = elements.get(id);
    return element && !changing.has(id) && isDrawn(scene, id) ? [element] : [];
  });
}

/**
 * Whether the scene draws an element. Uses data that the canvas has already prepared for drawing the
 * selection.
 */
const isDrawn = (scene: PlanScene, id: string): boolean =>
  hitsOf(scene, id).length > 0 || piecesOfElement(scene, id).length > 0;

export interface SelectionHandles {
  readonly nodes: PlanRing;
  readonly special: PlanRing;
  readonly outlines: readonly PlanRing[];
}

/** Returns the points at which the selection can be grabbed. */
export function selectionHandles(state: ArchicadEditorState, scene: PlanScene | null): SelectionHandles {
  const elements = shownElements(state);
  const scale = paperMillimetre(state);
  const hotspots = selectedIn(state, scene).map((element) =>
    elementHotspots(element, elements, pickedContour(state, element), scale),
  );
  return {
    nodes: hotspots.flatMap(({ nodes }) => nodes),
    special: hotspots.flatMap(({ special }) => special),
    outlines: hotspots.flatMap(({ outline }) => (outline ? [outline] : [])),
  };
}

/**
 * Returns the selected feature at a point. Nodes take precedence over lines, also over those of other
 * elements.
 */
export function featureAt(
  state: ArchicadEditorState,
  scene: PlanScene | null,
  point: PlanPoint,
  tolerance: number,
): EditHit | null {
  const elements = shownElements(state);
  const scale = paperMillimetre(state);
  let line: EditHit | null = null;
  for (const element of selectedIn(state, scene)) {
    const hit = hitTestElement(element, point, tolerance, pickedContour(state, element), elements, scale);
    if (hit && !['edge', 'body', 'dimLine'].includes(hit.kind)) return hit;
    line ??= hit;
  }
  return line;
}

function pickedContour({ pickedHole }: ArchicadEditorState, { guid }: PlanElement): number | undefined {
  return pickedHole?.id === guid ? pickedHole.contour : undefined;
}

/** Whether a point lies on the text of an element. Without a known text size, its hit areas are used. */
export function pointOnElementText(
  element: PlanElement,
  point: PlanPoint,
  scale: number,
  scene: PlanScene,
): boolean {
  const box = textBoxCorners(element, scale);
  if (box) return pointInRing(point, box.corners);
  const rings = hitGeometryOf(scene).get(element.guid)?.covers.flat() ?? [];
  return rings.some((ring) => ring.length >= 3 && pointInRing(point, ring));
}
