import type { PlanElement, PlanPoint, PlanStory } from '../../../../../shared/cad/plan';
import { isRoomBoundary } from '../../../../plans/rooms/roomRaster';
import { type WallHit, wallUnderPoint } from '../../../../plans/rooms/wallHits';
import { canvasScale } from '../../../../plans/tools/canvasScale';
import type { RevitToolContext } from '../../editorTypes';
import { activeRevitView, revitElementsById, revitPlanForView, usesViewPlan } from '../../store/views';
import { levelProjectElevation } from './values';

/** What tools find in the plan that they draw on. */

type Context = Pick<RevitToolContext, 'store' | 'story'>;

/** Pixels a metre. */
export const toolScale = ({ canvas }: Pick<RevitToolContext, 'canvas'>): number => canvasScale(canvas());

/** An element as the view shows it, else as the plan of the model has it. */
export function revitToolElement({ store, story }: Context, id: string): PlanElement | undefined {
  const state = store.getState();
  const index = story()?.index ?? null;
  return (
    revitElementsById(revitPlanForView(state), index).get(id) ?? revitElementsById(state.plan, index).get(id)
  );
}

/** Tools ask with every move of the pointer. */
const storyElements = new WeakMap<readonly PlanElement[], Map<number | undefined, readonly PlanElement[]>>();

function ofStory(elements: readonly PlanElement[] = [], index: number | undefined): readonly PlanElement[] {
  const known = storyElements.get(elements) ?? new Map<number | undefined, readonly PlanElement[]>();
  storyElements.set(elements, known);
  const found = known.get(index) ?? elements.filter(({ story }) => story === index);
  known.set(index, found);
  return found;
}

/** Those of the present story that the view shows. */
export const storyViewElements = ({ store, story }: Context): readonly PlanElement[] =>
  ofStory(revitPlanForView(store.getState())?.elements, story()?.index);

export const storyPlanElements = ({ store, story }: Context): readonly PlanElement[] =>
  ofStory(store.getState().plan?.elements, story()?.index);

/** The tolerance is metres. */
export const wallAt = (context: Context, point: PlanPoint, tolerance: number): WallHit | null =>
  wallUnderPoint(storyViewElements(context), point, tolerance);

/** What encloses rooms, in whatever language Revit names its categories. */
export function roomBoundaryTest({ store }: Pick<Context, 'store'>): (element: PlanElement) => boolean {
  const { categories } = store.getState();
  const nameOf = (builtin: string) => categories.find((each) => each.builtin === builtin)?.name ?? null;
  const separators = nameOf('OST_RoomSeparationLines');
  const structural = nameOf('OST_StructuralColumns');
  return (element) =>
    element.category === separators || (element.category !== structural && isRoomBoundary(element));
}

/** In the order in which their elements were selected. */
export function selectionTypeIds(context: Context): readonly number[] {
  const { selected, details } = context.store.getState();
  return selected.flatMap((id) => {
    const type = details.get(id)?.type?.id ?? revitToolElement(context, id)?.typeId;
    return typeof type === 'number' ? [type] : [];
  });
}

/** The level on which a tool places. */
export interface CurrentLevel {
  readonly id: number;
  readonly name: string;
  readonly elevation: number;
  /** Its height in the model. */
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

/**
 * Why nothing can be said yet about what the view in front lacks, such as rooms or tags; null once its plan has been
 * read.
 */
export function unreadPlanReason(context: Context): string | null {
  const state = context.store.getState();
  const view = activeRevitView(state);
  if (usesViewPlan(view)) {
    const status = state.viewPlans.get(view?.id ?? '')?.status ?? 'loading';
    if (status === 'ready') return null;
    return status === 'loading' ? STILL_READING : 'Revit gave no plan of this view';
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

/** Its built-in name; null where it can't be told. */
export function revitElementCategory(
  { store }: Pick<RevitToolContext, 'store'>,
  { guid, zone, category, type, mep }: PlanElement,
): string | null {
  const { details, categories } = store.getState();
  const told = details.get(guid)?.category?.builtin;
  if (told) return told;
  if (zone) return zone.category === 'revit:space' ? 'OST_MEPSpaces' : 'OST_Rooms';
  const named = categories.find(({ name }) => name === category)?.builtin;
  return named ?? CATEGORY_OF_TYPE[type] ?? CATEGORY_OF_DOMAIN[mep?.domain ?? ''] ?? null;
}

/** What the plan shows of the elements of a type, which stands in for what Revit doesn't tell of it. */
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
