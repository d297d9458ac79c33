import { toast } from 'sonner';
import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';
import { useElementDetails } from '../archicadReads';
import { shownElements } from '../canvas/selectionHandles';
import { commandOf, runCommand } from '../commands/table';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { EditSpec, FieldContext, InfoField } from '../editorTypes';
import { VARIES_TEXT } from '../fields/fields';
import {
  commonEditType,
  fieldEditSpec,
  refusalOfValue,
  selectionFields,
  sharedFieldValue,
  sharedOf,
} from '../fields/selectionFields';
import { REFERENCE_LINE_OPTIONS } from '../geometry/openings';
import { activePlan, activeView, isWorksheetView, liveWriteBlock } from '../store/readers';
import { bySettingKey, type InfoSubject, type ShownSetting } from './settings';

export interface SelectionSubject extends InfoSubject {
  readonly elements: readonly PlanElement[];
  /** Under which they can be changed together; null where they have nothing in common. */
  readonly type: string | null;
  /** Also those for which the Info Box has no place. */
  readonly allSettings: readonly { readonly field: InfoField; readonly setting: ShownSetting }[];
  run(spec: EditSpec, after?: () => string | null): Promise<boolean>;
}

/** The selected elements that the view has, with their settings; null without any. */
export function useSelection(): SelectionSubject | null {
  const editor = useArchicad();
  const plan = useArchicadSelector(activePlan);
  const selected = useArchicadSelector((state) => state.selected);
  const lookup = useArchicadSelector(shownElements);
  const writeBlock = useArchicadSelector(({ live }) => liveWriteBlock(live));
  const addonVersion = useArchicadSelector(({ live }) => live?.addon?.version);
  const revision = useArchicadSelector(({ live }) => live?.revision ?? null);
  const isWorksheet = useArchicadSelector((state) => isWorksheetView(activeView(state)));
  const elements = selected.flatMap((id) => lookup.get(id) ?? []);
  const ids = elements.map(({ guid }) => guid);
  const dimensions = elements.filter(({ type }) => type === 'Dimension').map(({ guid }) => guid);
  const details = useElementDetails(editor.src, ids, revision, dimensions);
  if (!plan || elements.length === 0) return null;

  const context: FieldContext = { plan, elements, details };
  const types = [...new Set(elements.map((element) => element.type))];
  const type = commonEditType(types);
  const fields = type === null ? [] : selectionFields(type, addonVersion, context);

  async function run(spec: EditSpec, after?: () => string | null): Promise<boolean> {
    const outcome = await editor.edits.runEdit(spec, ids);
    const message = outcome?.status === 'ok' ? after?.() : null;
    if (message) toast.message(message);
    // Without an outcome it waits for the agent, or the user has been told why not.
    return outcome === null || outcome.status === 'ok';
  }

  const ofField = (field: InfoField): ShownSetting => {
    const { key, label, kind, options, blocked, clearable } = field;
    const shared = sharedFieldValue(field, context);
    const value = shared.kind === 'known' ? shared.value : null;
    const isOff = clearable === true && value === '';
    return {
      ...{ key, label, kind, value: isOff ? null : value },
      placeholder: isOff ? 'Off' : shared.kind === 'varies' ? VARIES_TEXT : '—',
      options: options?.(context) ?? [],
      blocked: writeBlock ?? blocked?.(context) ?? null,
      ...(clearable && { emptyLabel: 'Off' }),
      async commit(next) {
        const wished = typeof next === 'boolean' ? String(next) : (next ?? '');
        const refusal = refusalOfValue(field, wished, context);
        if (refusal) toast.message(refusal);
        if (refusal !== null) return false;
        return run(
          fieldEditSpec(field, types, wished, context),
          () => field.after?.(wished, context) ?? null,
        );
      },
    };
  };

  const allSettings = fields.map((field) => ({ field, setting: ofField(field) }));
  const common = commonSettings({ plan, elements, isWorksheet }, writeBlock, run);
  const walls = elements.every(({ wall }) => wall) ? wallSettings(elements, writeBlock, editor) : [];
  const shown = allSettings.filter(({ field }) => field.info).map(({ setting }) => setting);
  return {
    ...{ kind: 'selection', plan, elements, type, allSettings, run },
    settings: bySettingKey([...common, ...walls, ...shown]),
  };
}

interface Selected {
  readonly plan: PlanDocument;
  readonly elements: readonly PlanElement[];
  readonly isWorksheet: boolean;
}

/** What every element has. */
function commonSettings(
  { plan, elements, isWorksheet }: Selected,
  blocked: string | null,
  run: SelectionSubject['run'],
): readonly ShownSetting[] {
  const layer: ShownSetting = {
    ...{ key: 'layerIndex', label: 'Layer', kind: 'layer', blocked, placeholder: VARIES_TEXT },
    value: sharedOf(elements, (element) => element.layer),
    options: plan.layers.map(({ index, name }) => ({ value: String(index), label: name })),
    commit: (index) => run({ type: 'header', set: { layerIndex: Number(index) } }),
  };
  const id: ShownSetting = {
    ...{ key: 'id', label: 'Element ID', kind: 'text', blocked, placeholder: VARIES_TEXT, options: [] },
    value: sharedOf(elements, (element) => element.id),
    commit: (text) => run({ type: 'header', set: { id: String(text ?? '') } }),
  };
  const story: ShownSetting = {
    ...{ key: 'floorIndex', label: 'Home Story', kind: 'select', blocked, placeholder: VARIES_TEXT },
    value: sharedOf(elements, (element) => element.story),
    options: plan.stories.toReversed().map(({ index, name }) => ({
      value: String(index),
      label: `${index}. ${name}`,
    })),
    commit: (index) => run({ type: 'header', set: { floorIndex: Number(index) } }),
  };
  return isWorksheet ? [layer, id] : [layer, story, id];
}

/** Both are commands of the menus, too. */
function wallSettings(
  elements: readonly PlanElement[],
  blocked: string | null,
  editor: ReturnType<typeof useArchicad>,
): readonly ShownSetting[] {
  const runs = (id: string) => {
    runCommand(editor, commandOf(id));
    return true;
  };
  return [
    {
      ...{ key: 'referenceLineLocation', label: 'Reference Line Location', kind: 'refLine', blocked },
      ...{ placeholder: VARIES_TEXT, options: REFERENCE_LINE_OPTIONS },
      value: sharedOf(elements, ({ wall }) => wall?.refLine ?? null),
      commit: (value) => runs(`edit.refLine.${value}`),
    },
    {
      ...{ key: 'flipped', label: 'Flip Wall', kind: 'bool', blocked, placeholder: '', options: [] },
      value: sharedOf(elements, ({ wall }) => wall?.flipped ?? null),
      commit: () => runs('edit.refLine.flip'),
    },
  ];
}
