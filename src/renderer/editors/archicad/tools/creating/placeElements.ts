import { toast } from 'sonner';
import type { CreatedType } from '../../../../../shared/cad/archicad/operations';
import type { PlanStory } from '../../../../../shared/cad/plan';
import { number } from '../../../../../shared/read';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import { placementStatus, refusedEdit } from '../../../kit/edits/outcome';
import type { ArchicadToolContext, CreateResult, SettingValues } from '../../editorTypes';
import type { CreatedItem } from './createdItem';

type Fields = Readonly<Record<string, unknown>>;

/** What the data of a new element are made from. */
export interface PayloadContext<Name extends string = string> {
  readonly story: PlanStory;
  /** What the user has set; Archicad adds its own settings to what is left out. */
  readonly values: SettingValues<Name>;
  /** With Archicad's own settings, for what has to be reckoned here. */
  readonly resolved: SettingValues<Name>;
  /** New openings can bring their library part without changing Archicad's own settings. */
  readonly keepsOpeningDefaults: boolean;
}

/** Null without a story to draw on. */
function payloadContext<Name extends string>(
  context: ArchicadToolContext<Name>,
): PayloadContext<Name> | null {
  const story = context.story();
  return (
    story && {
      story,
      values: context.settings().values,
      resolved: context.values(),
      keepsOpeningDefaults: context.supports('openingDefaultsRestored'),
    }
  );
}

/** For each selection of hidden layers, those that the user has been told of. */
const toldLayers = new WeakMap<readonly number[], Set<number>>();

/** New elements on a layer that is hidden in this tab can't be seen. Says so once, and offers to show the layer. */
function tellOfHiddenLayer(
  { store }: Pick<ArchicadToolContext, 'store'>,
  layerIndex: number | undefined,
): void {
  const { hiddenLayers, plan } = store.getState();
  const told = toldLayers.get(hiddenLayers) ?? new Set();
  if (layerIndex === undefined || !hiddenLayers.includes(layerIndex) || told.has(layerIndex)) return;
  toldLayers.set(hiddenLayers, told.add(layerIndex));
  const name = plan?.layers.find(({ index }) => index === layerIndex)?.name ?? 'its layer';
  const onClick = () => {
    if (store.getState().hiddenLayers.includes(layerIndex)) store.getState().toggleLayer(layerIndex);
  };
  toast.message(`What you draw can't be seen: the layer ${name} is hidden in this tab`, {
    action: { label: 'Show layer', onClick },
  });
}

export interface Creation<Name extends string, Item> {
  /** The type of the new elements; tools that make none have none. */
  readonly kind: CreatedType | null | undefined;
  readonly label: string;
  /** Answers the data of each new element. */
  readonly items: (context: PayloadContext<Name>) => readonly CreatedItem<Item>[];
  /** Drawn until Archicad has made them. */
  readonly ghost: readonly PreviewShape[];
  readonly isKept?: boolean;
  /** What they are placed in. */
  readonly hostIds?: readonly string[];
}

/** Tools need not wait for it: what comes next can be drawn meanwhile. */
export async function placeElements<Name extends string, Item extends Fields>(
  context: ArchicadToolContext<Name>,
  { kind, label, items, ghost, isKept = false, hostIds = [] }: Creation<Name, Item>,
): Promise<CreateResult> {
  const payload = payloadContext(context);
  const made = payload ? items(payload) : [];
  if (!payload || !kind || made.length === 0) {
    const outcome = refusedEdit('There is no story to draw on.', true);
    return { status: placementStatus(outcome), created: [], outcome };
  }
  const result = await context.edits.runCreate({
    op: 'create',
    key: crypto.randomUUID(),
    label,
    kind,
    items: made,
    ghost,
    story: payload.story.index,
    ...(isKept && { isKept }),
    ...(hostIds.length > 0 && { hostIds }),
  });
  const created = result.created.filter((id) => id !== null);
  context.placed(created);
  const resolved: Fields = payload.resolved;
  if (created.length > 0) tellOfHiddenLayer(context, number(resolved.layerIndex));
  context.redraw();
  return result;
}
