import type { PlanElement, PlanPoint, PlanStory } from '../../../../../shared/cad/plan';
import { isRoomBoundary } from '../../../../plans/rooms/roomRaster';
import { type WallHit, wallUnderPoint } from '../../../../plans/rooms/wallHits';
import { canvasScale } from '../../../../plans/tools/canvasScale';
import type { RevitToolContext } from '../../editorTypes';
import {
  activeRevitView,
  revitElementsById,
  revitPlanForView,
  usesViewPlan,
  visibleRevitPlan,
} from '../../store/readers';
import { levelProjectElevation } from './values';

/** Functions with which tools read the plan. */

type Context = Pick<RevitToolContext, 'store' | 'story'>;

/** Returns the scale of the canvas in pixels per metre. */
export const toolScale = ({ canvas }: Pick<RevitToolContext, 'canvas'>): number => canvasScale(canvas());

/**
 * Returns an element as shown in the active view, or from the plan of the model if the view doesn't include
 * it.
 */
export function revitToolElement({ store, story }: Context, id: string): PlanElement | undefined {
  const state = store.getState();
  const index = story()?.index ?? null;
  return (
    revitElementsById(revitPlanForView(state), index).get(id) ?? revitElementsById(state.plan, index).get(id)
  );
}

/** Cached, because tools need the elements on every pointer move. */
const storyElements = new WeakMap<readonly PlanElement[], Map<number | undefined, readonly PlanElement[]>>();

function ofStory(elements: readonly PlanElement[] = [], index: number | undefined): readonly PlanElement[] {
  const known = storyElements.get(elements) ?? new Map<number | undefined, readonly PlanElement[]>();
  storyElements.set(elements, known);
  const found = known.get(index) ?? elements.filter(({ story }) => story === index);
  known.set(index, found);
  return found;
}

/** Returns the elements of the current story in the active view, also those that are hidden. */
export const storyViewElements = ({ store, story }: Context): readonly PlanElement[] =>
  ofStory(revitPlanForView(store.getState())?.elements, story()?.index);

/** Returns the elements that the user sees. Only these react to clicks. */
export const visibleViewElements = ({ store, story }: Context): readonly PlanElement[] =>
  ofStory(visibleRevitPlan(store.getState())?.elements, story()?.index);

export const storyPlanElements = ({ store, story }: Context): readonly PlanElement[] =>
  ofStory(store.getState().plan?.elements, story()?.index);

/** Returns the visible wall at a point. The tolerance is in metres. */
export const wallAt = (context: Context, point: PlanPoint, tolerance: number): WallHit | null =>
  wallUnderPoint(visibleViewElements(context), point, tolerance);

/**
 * Returns a test for elements that enclose rooms. It finds categories by their built-in names, so it works in
 * all languages of Revit.
 */
export function roomBoundaryTest({ store }: Pick<Context, 'store'>): (element: PlanElement) => boolean {
  const { categories } = store.getState();
  const nameOf = (builtin: string) => categories.find((each) => each.builtin === builtin)?.name ?? null;
  const separators = nameOf('OST_RoomSeparationLines');
  const structural = nameOf('OST_StructuralColumns');
  return (element) =>
    element.category === separators || (element.category !== structural && isRoomBoundary(element));
}

/** Returns the types of the selected elements, in the order in which they were selected. */
export function selectionTypeIds(context: Context): readonly number[] {
  const { selected, details } = context.store.getState();
  return selected.flatMap((id) => {
    const type = details.get(id)?.record?.type?.id ?? revitToolElement(context, id)?.typeId;
    return typeof type === 'number' ? [type] : [];
  });
}

/** Level on which a tool places elements. */
export interface CurrentLevel {
  readonly id: number;
  readonly name: string;
  readonly elevation: number;
  /** Height of the level in model coordinates. */
  readonly z: number;
  readonly story: PlanStory;
}

export function revitCurrentLevel({ store, story: present }: Context): CurrentLevel | null {
  const story = present();
  if (!story) return null;
  const { levels } = store.getState();
  const id = story.revitId ?? levels.find(({ name }) => name === story.name)?.id;
  if (id === undefined) return null;
  const level = levels.find((each) => each.id === id);
  const { name, elevation_m } = level ?? { name: story.name, elevation_m: story.level };
  return { id, name, elevation: elevation_m, z: level ? levelProjectElevation(level) : elevation_m, story };
}

/** Returns why the active view can't be searched yet for rooms or tags; null once its plan has been read. */
export function unreadPlanReason(context: Context): string | null {
  const state = context.store.getState();
  const view = activeRevitView(state);
  if (usesViewPlan(view)) {
    const status = state.viewPlans.get(view?.id ?? '')?.status ?? 'loading';
    if (status === 'ready') return null;
    return status === 'loading' ? STILL_READING : 'Revit returned no plan for this view';
  }
  return state.levelProgress && storyPlanElements(context).length === 0 ? STILL_READING : null;
}

const STILL_READING = 'This view is still being read from Revit. Try again when it is shown';

const CATEGORY_OF_TYPE: Readonly<Record<string, string>> = {
  Door: 'OST_Doors',
  Window: 'OST_Windows',
  Wall: 'OST_Walls',
  Column: 'OST_Columns',
  Slab: 'OST_Floors',
  Roof: 'OST_Roofs',
  Ceiling: 'OST_Ceilings',
  Stair: 'OST_Stairs',
  Railing: 'OST_StairsRailing',
};
const CATEGORY_OF_DOMAIN: Readonly<Record<string, string>> = {
  hvac: 'OST_DuctCurves',
  piping: 'OST_PipeCurves',
};

/** Returns the built-in name of the element's category, or null if it is unknown. */
export function revitElementCategory(
  { store }: Pick<RevitToolContext, 'store'>,
  { guid, zone, category, type, mep }: PlanElement,
): string | null {
  const { details, categories } = store.getState();
  const categoryFromDetails = details.get(guid)?.record?.category?.builtin;
  if (categoryFromDetails) return categoryFromDetails;
  if (zone) return zone.category === 'revit:space' ? 'OST_MEPSpaces' : 'OST_Rooms';
  const named = categories.find(({ name }) => name === category)?.builtin;
  return named ?? CATEGORY_OF_TYPE[type] ?? CATEGORY_OF_DOMAIN[mep?.domain ?? ''] ?? null;
}

/**
 * Reads a value from elements of a type on the plan, for data that Revit doesn't return for the type itself.
 */
export function shownOfType<Value>(
  { store }: Pick<RevitToolContext, 'store'>,
  type: { readonly id: number } | null | undefined,
  read: (element: PlanElement) => Value | null | undefined,
): Value | undefined {
  for (const element of type ? (store.getState().plan?.elements ?? []) : []) {
    const value = element.typeId === type?.id ? read(element) : null;
    if (value) return value;
  }
  return undefined;
}
