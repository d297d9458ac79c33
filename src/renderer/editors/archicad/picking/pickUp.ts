import { toast } from 'sonner';
import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { recordsInPlace } from '../../../../shared/read';
import { countedNoun } from '../../../kit/text/text';
import { elementRefs, readArchicad } from '../archicadReads';
import { selectedElements } from '../commands/elementActions';
import type {
  ArchicadEditor,
  ArchicadEditorState,
  DrawSettings,
  EditSpec,
  EditSpecOf,
  FieldContext,
  FieldValue,
  InfoField,
} from '../editorTypes';
import { mergeEditSpecs, operationsOf } from '../edits/operations';
import { infoFieldsOf } from '../fields/infoFields';
import { activePlan } from '../store/readers';
import { initialDrawSettings, resolveToolValues } from '../tools/settings/toolSettings';
import { TOOLS } from '../tools/table';

type Fields = Readonly<Record<string, unknown>>;
type PlanElements = readonly PlanElement[];

/** Settings copied from one element for use with others, keyed by field. */
export interface PickedParameters {
  readonly type: string;
  readonly layer: number;
  readonly values: Readonly<Record<string, FieldValue>>;
}

const pickedIn = new WeakMap<ArchicadEditor, PickedParameters>();

/**
 * Returns the fields that can be transferred. Texts such as names identify an element, so they are excluded.
 */
const transferable = (fields: readonly InfoField[]) =>
  fields.filter(({ kind, inject }) => kind !== 'text' && inject !== false);

/**
 * Returns the settings of an element that can be transferred. Without `details`, only those that the plan
 * contains.
 */
export function pickUpFields(
  element: PlanElement,
  details: Fields | undefined,
  plan: PlanDocument,
  fields = infoFieldsOf(element.type),
): PickedParameters {
  const context: FieldContext = {
    plan,
    elements: [element],
    details: new Map(details ? [[element.guid, details]] : []),
  };
  const values: Record<string, FieldValue> = {};
  for (const { key, hidden, blocked, read } of transferable(fields)) {
    if (hidden?.(context) || blocked?.(context)) continue;
    const value = read(details, element);
    if (value !== undefined) values[key] = value;
  }
  return { type: element.type, layer: element.layer, values };
}

/**
 * Returns the tool that draws elements of this type, with the settings of an element as Archicad describes it.
 * Returns null if no tool draws them.
 */
export function pickedSettings(
  type: string,
  described: Fields,
  drawSettings: ArchicadEditorState['drawSettings'],
): { readonly tool: string; readonly label: string; readonly settings: DrawSettings } | null {
  const spec = TOOLS.find(({ draws }) => draws?.kind === type);
  if (!spec) return null;
  const { tool, label, draws } = spec;
  const before = drawSettings[tool] ?? initialDrawSettings(spec);
  // Archicad describes an element in the same form as its default settings.
  const picked = resolveToolValues(draws?.settings ?? [], {}, described);
  return { tool, label, settings: { ...before, values: { ...before.values, ...picked } } };
}

/**
 * Returns the operations that apply the copied settings to elements of the same type, or the reason if that
 * is impossible.
 */
export function injectParameters(
  { type, layer, values }: PickedParameters,
  targets: PlanElements,
  plan: PlanDocument,
  fields = infoFieldsOf(type),
): readonly ArchicadOp[] | string {
  const context: FieldContext = { plan, elements: targets, details: new Map() };
  const given = transferable(fields).flatMap((field) => {
    const value = values[field.key];
    return value === undefined ? [] : [{ field, value }];
  });
  for (const { field, value } of given) {
    const refusal = field.refuse?.(value, context);
    if (refusal) return refusal;
  }
  const edits = mergeEditSpecs(
    given
      .filter(({ field }) => !field.hidden?.(context))
      .map(({ field, value }) => field.edit(type, value, context)),
  );
  const settings = edits.flatMap((spec) => (spec.op === 'modify' ? withoutTopLink(spec) : []));
  const others = edits.filter((spec) => spec.op !== 'modify');
  const toLayer: readonly EditSpec[] = targets.some((element) => element.layer !== layer)
    ? [{ op: 'ac.header', set: { layerIndex: layer } }]
    : [];
  const ids = targets.map(({ guid }) => guid);
  const types = new Map(ids.map((id) => [id, type]));
  return [...settings, ...others, ...toLayer].flatMap((spec) => operationsOf(spec, ids, types));
}

/** A wall with a height of its own is no longer linked to an upper story. */
function withoutTopLink(spec: EditSpecOf<'modify'>): EditSpec {
  const { Wall: wall } = spec.fields;
  if (wall?.height === undefined) return spec;
  const { relativeTopStory, ...others } = wall;
  return { ...spec, fields: { ...spec.fields, Wall: others } };
}

export async function pickUp(editor: ArchicadEditor): Promise<void> {
  const { src, store } = editor;
  const plan = activePlan(store.getState());
  const [element, ...more] = selectedElements(editor);
  if (!plan || !element || more.length > 0) {
    toast.message('Pick Up Parameters: select one element.');
    return;
  }
  const answer = await readArchicad(src, 'GetDetailsOfElements', { elements: elementRefs([element.guid]) });
  const [entry] = recordsInPlace(answer?.detailsOfElements);
  const details = !entry?.error && isRecord(entry?.details) ? entry.details : undefined;
  const picked = pickUpFields(element, details, plan);
  pickedIn.set(editor, picked);
  const described = { ...entry, layerIndex: element.layer };
  const drawing = pickedSettings(element.type, described, store.getState().drawSettings);
  if (drawing) store.getState().setDrawSettings(drawing.tool, drawing.settings);
  const type = element.type.toLowerCase();
  const tool = drawing ? `: the ${drawing.label} tool draws with them` : '';
  toast.message(`Picked up the ${type}’s settings${tool}. Inject gives them to other ${type}s.`);
}

export function inject(editor: ArchicadEditor): void {
  const { store, edits } = editor;
  const state = store.getState();
  const plan = activePlan(state);
  const picked = pickedIn.get(editor);
  const showMessage = (text: string) => void toast.message(`Inject Parameters: ${text}`);
  if (!picked) {
    showMessage("pick up an element's settings first.");
    return;
  }
  const type = picked.type.toLowerCase();
  const targets = selectedElements(editor).filter((element) => element.type === picked.type);
  if (targets.length === 0) {
    showMessage(`select ${type}s (the picked settings are a ${type}’s).`);
    return;
  }
  const ops = plan ? injectParameters(picked, targets, plan) : [];
  if (typeof ops === 'string') showMessage(ops);
  else if (ops.length === 0) showMessage('nothing to change.');
  else {
    const ids = targets.map(({ guid }) => guid);
    void edits.runEdit(
      { op: 'batch', specs: ops, label: `Inject parameters into ${countedNoun(ids.length, type)}` },
      ids,
    );
  }
}
