import { toast } from 'sonner';
import type { PlanDocument } from '../../../../../shared/cad/plan';
import type {
  RevitDocState,
  RevitLevel,
  RevitPlaceableType,
  RevitPlacementState,
  RevitToolContext,
  RevitToolSpec,
} from '../../editorTypes';
import { isTypeOffered, revitPlaceableType } from '../../store/placeableType';
import type { PlacementDefaults } from './defaults';
import { nextRevitGridName, nextRevitLevelName, nextRevitRoomNumber } from './names';
import { revitCurrentLevel, selectionTypeIds } from './plan';
import { valueNamed } from './values';

interface PlacementOptions {
  readonly onTypes?: (types: readonly RevitPlaceableType[]) => void;
  readonly onFailure?: () => void;
}

const USUAL_SPACING = 4;
/** Levels or stories that lie nearer to each other are no model for others. */
const LEAST_HEIGHT = 0.5;

/** A new element needs a name of its own, and a new level a height. */
const ALWAYS_FRESH = ['DATUM_TEXT', 'ROOM_NUMBER', 'LEVEL_ELEV'];
const SIZES = /WIDTH|HEIGHT|DIAMETER|SILL/;

/** Puts what a tool was used with last, or what suits the model, into the store. The types follow. */
export function startRevitPlacement(
  context: RevitToolContext,
  { tool, categories = [], settings }: Pick<RevitToolSpec, 'tool' | 'categories' | 'settings'>,
  { onTypes, onFailure }: PlacementOptions = {},
): void {
  const { store, edits } = context;
  const state = () => store.getState();
  const remembered = state().placementByTool.get(tool);
  // A type alone may have been put there, to draw more of the same.
  const isFirstUse = Object.keys(remembered?.values ?? {}).length === 0;
  // Tools clear the selection as they begin.
  const selectionTypes = selectionTypeIds(context);
  const isOffered = ({ category }: RevitPlaceableType) => isTypeOffered(category, categories);

  const type = remembered?.type && isOffered(remembered.type) ? remembered.type : null;
  const model = modelDefaults(context);
  const fresh = settings?.values?.(model, type?.dims ?? {}) ?? {};
  const proposed = Object.fromEntries(
    Object.entries(fresh).filter(([key]) => ALWAYS_FRESH.includes(key) || !isChosen(model, key, remembered)),
  );
  const values = { ...fresh, ...remembered?.values, ...proposed };
  const placementNow = { tool, categories, type, values, proposed };
  if (categories.length === 0) {
    state().setPlacement(placementNow);
    return;
  }
  state().setPlacement({ ...placementNow, typeList: 'reading' });

  function take(types: readonly RevitPlaceableType[]): void {
    const present = context.placement();
    if (!present) return;
    const { typeList: _, ...placement } = present;
    const picked = revitPickType(types, {
      plan: state().plan,
      selectionTypes,
      previous: placement.type ? placement : (remembered ?? null),
    });
    const sized =
      picked && isFirstUse
        ? Object.entries(settings?.values?.(model, picked.dims ?? {}) ?? {}).filter(
            // Whoever has typed one meanwhile wants that.
            ([key]) => SIZES.test(key) && valueNamed(placement.values, key) === valueNamed(values, key),
          )
        : [];
    const sizes = Object.fromEntries(sized);
    state().setPlacement({ ...placement, type: picked, values: { ...placement.values, ...sizes } });
    onTypes?.(types);
    context.publish();
    context.redraw();
  }
  edits.loadPlaceableTypes(categories).then(
    (records) => take(records.map(revitPlaceableType).filter(isOffered)),
    () => {
      if (!context.placement()) return;
      state().updatePlacement({ typeList: 'failed' });
      toast.error(
        `${state().toolUi?.label}: Revit did not list its types. Start the tool again to read them.`,
      );
      onFailure?.();
      context.publish();
    },
  );
}

/** Sets up what a tool places that builds on the level of the story; answers why it can't, if so. */
export function startOnLevel(
  context: RevitToolContext,
  spec: RevitToolSpec,
  name = spec.label,
): string | undefined {
  if (!revitCurrentLevel(context)) return `${name}: this plan has no Revit level to place on`;
  startRevitPlacement(context, spec);
  context.store.getState().setSelected([]);
  return undefined;
}

const UPPER_LEVELS = ['WALL_HEIGHT_TYPE', 'colTop', 'stairTop', 'ROOM_UPPER_LEVEL'];
/** Proposed from the height of the story. */
const STORY_HEIGHTS = ['WALL_USER_HEIGHT_PARAM', 'colHeight'];
const UNCONNECTED = -1;

/**
 * Whether a remembered value also holds on the current level. One that was only proposed for another level
 * doesn't, nor does an upper level that isn't above the current one.
 */
function isChosen(
  { levelId, levelsAbove }: PlacementDefaults,
  key: string,
  remembered: RevitPlacementState | undefined,
): boolean {
  const isUpperLevel = UPPER_LEVELS.includes(key);
  if (!isUpperLevel && !STORY_HEIGHTS.includes(key)) return true;
  const value = valueNamed(remembered?.values ?? {}, key);
  if (value === valueNamed(remembered?.proposed ?? {}, key)) return false;
  if (!isUpperLevel || value === (key === 'ROOM_UPPER_LEVEL' ? levelId : UNCONNECTED)) return true;
  return typeof value === 'number' && levelsAbove.includes(value);
}

interface TypeWords {
  readonly reading: string;
  readonly choose: string;
  readonly noneLoaded: string;
  /** Told once, when the types have been read. */
  readonly noneLoadedToast?: string;
}

/** For a tool that places nothing without a type: answers what it waits for, null once it has one. */
export function startTypedPlacement(
  context: RevitToolContext,
  spec: RevitToolSpec,
  { reading, choose, noneLoaded, noneLoadedToast = noneLoaded }: TypeWords,
): () => string | null {
  let waitsFor: string | null = reading;
  startRevitPlacement(context, spec, {
    onTypes(types) {
      waitsFor = types.length > 0 ? choose : noneLoaded;
      if (types.length === 0) toast.message(noneLoadedToast);
    },
    onFailure() {
      waitsFor = 'Revit did not list the types: start the tool again to read them';
    },
  });
  return () => (context.placement()?.type && waitsFor !== noneLoaded ? null : waitsFor);
}

/** The stories stand in for levels that Revit has not told. */
export function revitLevelsOf({
  levels,
  plan,
}: Pick<RevitDocState, 'levels' | 'plan'>): readonly RevitLevel[] {
  const known =
    levels.length > 0
      ? levels
      : (plan?.stories ?? []).map(({ revitId, index, name, level }) => ({
          id: revitId ?? index,
          name,
          elevation_m: level,
        }));
  return known.toSorted((a, b) => a.elevation_m - b.elevation_m);
}

function modelDefaults(context: RevitToolContext): PlacementDefaults {
  const state = context.store.getState();
  const plan = state.plan ?? { elements: [] };
  const level = revitCurrentLevel(context);
  const levels = revitLevelsOf(state);
  const below = levels.at(-2);
  const top = levels.at(-1);
  const gap = top && below ? top.elevation_m - below.elevation_m : USUAL_SPACING;
  const spacing = gap > LEAST_HEIGHT ? gap : USUAL_SPACING;
  const above = levels.filter(({ elevation_m }) => level && elevation_m > level.elevation + 1e-6);
  const height = context.story()?.height ?? 0;
  return {
    levelId: level?.id ?? null,
    levelsAbove: above.map(({ id }) => id),
    storyHeight: height > LEAST_HEIGHT ? height : 3,
    gridName: nextRevitGridName(plan),
    roomNumber: nextRevitRoomNumber(plan, 'revit:room'),
    spaceNumber: nextRevitRoomNumber(plan, 'revit:space'),
    levelName: nextRevitLevelName(levels),
    levelElevation: Math.round(((top?.elevation_m ?? 0) + spacing) * 1000) / 1000,
  };
}

/** Families that sit on a face or in a view need more than a point. */
const NOT_ON_LEVELS: readonly (string | null)[] = ['FaceBased', 'WorkPlaneBased', 'ViewBased', 'Adaptive'];

export const isLevelBased = ({ placement }: Pick<RevitPlaceableType, 'placement'>): boolean =>
  !NOT_ON_LEVELS.includes(placement);

interface TypeHints {
  readonly plan: Pick<PlanDocument, 'elements'> | null;
  readonly selectionTypes: readonly number[];
  readonly previous: Pick<RevitPlacementState, 'type'> | null;
}

/** The type of last time, that of the selection, Revit's own choice, or the one that the model uses most. */
export function revitPickType(
  types: readonly RevitPlaceableType[],
  { plan, selectionTypes, previous }: TypeHints,
): RevitPlaceableType | null {
  const byId = new Map(types.map((type) => [type.id, type]));
  for (const id of [previous?.type?.id, ...selectionTypes]) {
    const known = id === undefined ? undefined : byId.get(id);
    if (known) return known;
  }
  const onLevels = types.filter(isLevelBased);
  const usual = onLevels.length > 0 ? onLevels : types;
  const uses = new Map<number, number>();
  for (const { typeId } of plan?.elements ?? []) {
    if (typeId !== undefined) uses.set(typeId, (uses.get(typeId) ?? 0) + 1);
  }
  const usesOf = ({ id }: RevitPlaceableType) => uses.get(id) ?? 0;
  return (
    usual.find(({ isDefault }) => isDefault) ??
    usual.reduce<RevitPlaceableType | null>(
      (most, type) => (most && usesOf(most) >= usesOf(type) ? most : type),
      null,
    )
  );
}
