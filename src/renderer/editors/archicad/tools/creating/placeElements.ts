import type { CreatedType } from '../../../../../shared/cad/archicad/operations';
import type { PlanStory } from '../../../../../shared/cad/plan';
import { number } from '../../../../../shared/read';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import { placementStatus, refusedEdit } from '../../../kit/edits/outcome';
import type { ArchicadToolContext, CreateResult, CreateSpec, SettingValues } from '../../editorTypes';
import { activeDatabaseId } from '../../store/readers';
import type { CreatedItem } from './createdItem';

type Fields = Readonly<Record<string, unknown>>;

/** Data from which new elements are built. */
export interface PayloadContext<Name extends string = string> {
  readonly story: PlanStory;
  /** Settings that the user has changed. Archicad uses its defaults for all others. */
  readonly values: SettingValues<Name>;
  /**
   * The user's settings, completed with Archicad's defaults. For values that are calculated in the editor.
   */
  readonly resolved: SettingValues<Name>;
  /** Whether the plugin can set the library part of new openings without changing Archicad's defaults. */
  readonly keepsOpeningDefaults: boolean;
}

/** Drawing that receives new elements. */
export interface DrawingPlace {
  readonly story: PlanStory;
  /** Worksheet, or null for the floor plan. */
  readonly databaseId: string | null;
}

/** Returns null if there is no story to draw on. */
export function activePlace({
  story: activeStory,
  store,
}: Pick<ArchicadToolContext, 'story' | 'store'>): DrawingPlace | null {
  const story = activeStory();
  return story && { story, databaseId: activeDatabaseId(store.getState()) };
}

const payloadContext = <Name extends string>(
  context: ArchicadToolContext<Name>,
  { story }: DrawingPlace,
): PayloadContext<Name> => ({
  story,
  values: context.settings().values,
  resolved: context.values(),
  keepsOpeningDefaults: context.supports('openingDefaultsRestored'),
});

/** Shows the layer of new elements if it is hidden in this tab. */
function showLayer({ store }: Pick<ArchicadToolContext, 'store'>, layerIndex: number | undefined): void {
  const { hiddenLayers, toggleLayer } = store.getState();
  if (layerIndex !== undefined && hiddenLayers.includes(layerIndex)) toggleLayer(layerIndex);
}

export interface Creation<Name extends string, Item> {
  /** Type of the new elements. Tools that create none have no type. */
  readonly kind: CreatedType | null | undefined;
  readonly label: string;
  /** Returns the data of each new element. */
  readonly items: (context: PayloadContext<Name>) => readonly CreatedItem<Item>[];
  /** Shapes drawn until Archicad has created the elements. */
  readonly ghost: readonly PreviewShape[];
  readonly isKept?: boolean;
  /** Elements that the new ones are placed in, such as the wall of a door. */
  readonly hostIds?: readonly string[];
  /** Default: the active drawing. Null if there was none. */
  readonly place?: DrawingPlace | null;
}

/**
 * Creates elements in Archicad. Tools don't have to wait for the result: the user can draw the next element
 * meanwhile.
 */
export async function placeElements<Name extends string, Item extends Fields>(
  context: ArchicadToolContext<Name>,
  creation: Creation<Name, Item>,
): Promise<CreateResult> {
  const { kind, label, items, ghost, isKept = false, hostIds = [], place = activePlace(context) } = creation;
  const payload = place && payloadContext(context, place);
  const newItems = payload ? items(payload) : [];
  if (!payload || !kind || newItems.length === 0) {
    const outcome = refusedEdit('There is no story to draw on.', true);
    return { status: placementStatus(outcome), created: [], outcome };
  }
  const spec: CreateSpec = {
    op: 'create',
    key: crypto.randomUUID(),
    label,
    kind,
    items: newItems,
    ghost,
    story: payload.story.index,
    ...(isKept && { isKept }),
    ...(hostIds.length > 0 && { hostIds }),
  };
  context.creates();
  const result = await context.edits.runCreate(spec, place.databaseId);
  const created = result.created.filter((id) => id !== null);
  context.placed(created);
  const resolved: Fields = payload.resolved;
  if (created.length > 0) showLayer(context, number(resolved.layerIndex));
  context.redraw();
  return result;
}
