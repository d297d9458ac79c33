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
import { placementKey } from '../../store/toolActions';
import type { PlacementDefaults } from './defaults';
import { nextRevitGridName, nextRevitLevelName, nextRevitRoomNumber } from './names';
import { revitCurrentLevel, selectionTypeIds } from './plan';
import { valueNamed } from './values';

/** The functions are also called if the tool has ended in the meantime. */
interface PlacementOptions {
  /** Called with all types that Revit offers, and the one that the tool uses. */
  readonly onTypes?: (types: readonly RevitPlaceableType[], picked: RevitPlaceableType | null) => void;
  readonly onFailure?: () => void;
}

const DEFAULT_SPACING = 4;
/** Minimum height in metres of a story that is used as a default for others. */
const MIN_HEIGHT = 0.5;

/**
 * Names and numbers must be unique, and each new level needs its own elevation, so these values are never
 * reused.
 */
const ALWAYS_FRESH = ['DATUM_TEXT', 'ROOM_NUMBER', 'LEVEL_ELEV'];
const SIZES = /WIDTH|HEIGHT|DIAMETER|SILL/;

/**
 * Restores the last settings of a tool, or proposes defaults that suit the model. The types are loaded
 * afterwards, and again whenever they may have changed in Revit.
 */
export function startRevitPlacement(
  context: RevitToolContext,
  { tool, label, categories = [], settings }: RevitToolSpec,
  { onTypes, onFailure }: PlacementOptions = {},
): void {
  const { store, edits } = context;
  const state = () => store.getState();
  const remembered = state().placementByTool.get(tool);
  // Create Similar stores only a type, without any values.
  const isFirstUse = Object.keys(remembered?.values ?? {}).length === 0;
  // Read now, because tools clear the selection after this call.
  const selectionTypes = selectionTypeIds(context);
  const isOffered = ({ category }: RevitPlaceableType) => isTypeOffered(category, categories);

  const lastType = state().placementByTool.get(placementKey({ tool, categories }))?.type ?? null;
  const type = lastType && isOffered(lastType) ? lastType : null;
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
    const picked = revitPickType(types, {
      plan: state().plan,
      selectionTypes,
      previousId: (present?.type ?? lastType)?.id,
      categories,
    });
    if (present) use(picked, present);
    onTypes?.(types, picked);
    context.publish();
    context.redraw();
  }

  function use(picked: RevitPlaceableType | null, present: RevitPlacementState): void {
    const { typeList: _, ...placement } = present;
    const sized =
      picked && isFirstUse
        ? Object.entries(settings?.values?.(model, picked.dims ?? {}) ?? {}).filter(
            // Sizes that the user has typed in the meantime are kept.
            ([key]) => SIZES.test(key) && valueNamed(placement.values, key) === valueNamed(values, key),
          )
        : [];
    const sizes = Object.fromEntries(sized);
    state().setPlacement({ ...placement, type: picked, values: { ...placement.values, ...sizes } });
  }

  const readTypes = async () =>
    (await edits.loadPlaceableTypes(categories)).map(revitPlaceableType).filter(isOffered);
  const stopFollowing = store.subscribe(({ listsVersion }, before) => {
    if (!context.placement()) stopFollowing();
    else if (listsVersion !== before.listsVersion) {
      readTypes().then(
        (types) => types.length > 0 && take(types),
        () => {},
      );
    }
  });
  readTypes().then(
    (types) => take(types),
    () => {
      if (context.placement()) {
        state().updatePlacement({ typeList: 'failed' });
        toast.error(`${label}: Revit did not list its types. Start the tool again to read them.`);
      }
      onFailure?.();
      context.publish();
    },
  );
}

/** Starts a placement for a tool that needs a level. Returns the reason if there is none. */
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
/** Values that default to the height of the story. */
const STORY_HEIGHTS = ['WALL_USER_HEIGHT_PARAM', 'colHeight'];
const UNCONNECTED = -1;

/**
 * Whether a remembered value also applies to the current level. Defaults proposed for another level don't
 * apply, nor does an upper level that is not above the current one.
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

/** Returns the levels by elevation. Until Revit has returned them, the stories of the plan are used. */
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
  const gap = top && below ? top.elevation_m - below.elevation_m : DEFAULT_SPACING;
  const spacing = gap > MIN_HEIGHT ? gap : DEFAULT_SPACING;
  const above = levels.filter(({ elevation_m }) => level && elevation_m > level.elevation + 1e-6);
  const height = context.story()?.height ?? 0;
  return {
    levelId: level?.id ?? null,
    levelsAbove: above.map(({ id }) => id),
    storyHeight: height > MIN_HEIGHT ? height : 3,
    gridName: nextRevitGridName(plan),
    roomNumber: nextRevitRoomNumber(plan, 'revit:room'),
    spaceNumber: nextRevitRoomNumber(plan, 'revit:space'),
    levelName: nextRevitLevelName(levels),
    levelElevation: Math.round(((top?.elevation_m ?? 0) + spacing) * 1000) / 1000,
  };
}

/** Placement methods of families that need a face or a view instead of a point. */
const NOT_ON_LEVELS: readonly (string | null)[] = ['FaceBased', 'WorkPlaneBased', 'ViewBased', 'Adaptive'];

export const isLevelBased = ({ placement }: Pick<RevitPlaceableType, 'placement'>): boolean =>
  !NOT_ON_LEVELS.includes(placement);

interface TypeHints {
  readonly plan: Pick<PlanDocument, 'elements'> | null;
  readonly selectionTypes: readonly number[];
  readonly previousId: number | undefined;
  readonly categories: readonly string[];
}

/**
 * Chooses a type: the last one used, that of the selection, Revit's default, or the most common one in the
 * model. The last two are taken from the first category that has types.
 */
export function revitPickType(
  types: readonly RevitPlaceableType[],
  { plan, selectionTypes, previousId, categories }: TypeHints,
): RevitPlaceableType | null {
  const byId = new Map(types.map((type) => [type.id, type]));
  for (const id of [previousId, ...selectionTypes]) {
    const known = id === undefined ? undefined : byId.get(id);
    if (known) return known;
  }
  const onLevels = types.filter(isLevelBased);
  const placeable = onLevels.length > 0 ? onLevels : types;
  const first = categories.find((key) => placeable.some(({ category }) => category === key));
  const usual = first ? placeable.filter(({ category }) => category === first) : placeable;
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
