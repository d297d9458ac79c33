import type { PlanDocument, PlanElement } from '../../../../../shared/cad/plan';
import { type CommandId, commandOf, runCommand } from '../../commands/table';
import type { ArchicadEditor } from '../../editorTypes';
import { storyOptions } from '../../fields/choices';
import { VARIES_TEXT } from '../../fields/fields';
import { infoUnits } from '../../fields/units';
import { REFERENCE_LINE_OPTIONS } from '../../geometry/openings';
import type { SelectionSubject, SettingValue, ShownSetting } from './settings';

/** The functions in this file create settings of selected elements that aren't fields of their type. */

/** Returns the common value of the elements, or a placeholder if they differ. */
function shared<Value extends SettingValue>(
  elements: readonly PlanElement[],
  read: (element: PlanElement) => Value | undefined,
): Pick<ShownSetting, 'value' | 'placeholder'> {
  const [value, ...others] = new Set(elements.map(read));
  return others.length > 0
    ? { value: null, placeholder: VARIES_TEXT }
    : { value: value ?? null, placeholder: '—' };
}

interface Selected {
  readonly plan: PlanDocument;
  readonly elements: readonly PlanElement[];
  readonly isWorksheet: boolean;
}

const IN_ITS_HOST = 'Doors, windows and skylights are on the story of what they are in';

/** Whether an opening would be moved to another story without the element that contains it. */
function leavesHost(elements: readonly PlanElement[]): boolean {
  const selected = new Set(elements.map(({ guid }) => guid));
  return elements.some(({ opening }) => opening && !selected.has(opening.owner ?? ''));
}

/** Returns the settings that every element has. */
export function commonSettings(
  { plan, elements, isWorksheet }: Selected,
  blocked: string | null,
  run: SelectionSubject['run'],
): readonly ShownSetting[] {
  const layer: ShownSetting = {
    key: 'layerIndex',
    label: 'Layer',
    kind: 'layer',
    blocked,
    ...shared(elements, (element) => element.layer),
    options: plan.layers.map(({ index, name }) => ({ value: String(index), label: name })),
    commit: (index) => run({ op: 'ac.header', set: { layerIndex: Number(index) } }),
  };
  const id: ShownSetting = {
    key: 'id',
    label: 'Element ID',
    kind: 'text',
    blocked,
    options: [],
    ...shared(elements, (element) => element.id),
    commit: (text) => run({ op: 'ac.header', set: { id: String(text ?? '') } }),
  };
  const story: ShownSetting = {
    key: 'floorIndex',
    label: 'Home Story',
    kind: 'select',
    blocked: leavesHost(elements) ? IN_ITS_HOST : blocked,
    options: storyOptions(plan),
    ...shared(elements, (element) => element.story),
    commit: (index) => run({ op: 'ac.header', set: { floorIndex: Number(index) } }),
  };
  return isWorksheet ? [layer, id] : [layer, story, id];
}

/** Returns the settings that are also available as menu commands. */
export function wallSettings(
  elements: readonly PlanElement[],
  blocked: string | null,
  editor: ArchicadEditor,
): readonly ShownSetting[] {
  const runs = (id: CommandId) => {
    runCommand(editor, commandOf(id));
    return true;
  };
  return [
    {
      key: 'referenceLineLocation',
      label: 'Reference Line Location',
      kind: 'refLine',
      blocked,
      options: REFERENCE_LINE_OPTIONS,
      ...shared(elements, ({ wall }) => wall?.refLine),
      commit(value) {
        const chosen = REFERENCE_LINE_OPTIONS.find((option) => option.value === value);
        return chosen !== undefined && runs(`edit.refLine.${chosen.value}`);
      },
    },
    {
      key: 'flipped',
      label: 'Flip Wall',
      kind: 'bool',
      blocked,
      options: [],
      ...shared(elements, ({ wall }) => wall?.flipped),
      commit: () => runs('edit.refLine.flip'),
    },
  ];
}

const readOnly = (key: string, label: string, value: string): ShownSetting => ({
  key,
  label,
  kind: 'text',
  value,
  placeholder: '—',
  options: [],
  blocked: `${label}: coming soon`,
  commit: () => false,
});

/** Returns the structure as read-only text, for elements whose structure can't be changed. */
export function structureOf(plan: PlanDocument, elements: readonly PlanElement[]): readonly ShownSetting[] {
  const hasGuid = (guid: SettingValue) => (attribute: { readonly guid: string }) =>
    attribute.guid === String(guid);
  const composite = shared(elements, (element) => element.composite);
  const material = shared(elements, (element) => element.material);
  if ([composite, material].some(({ placeholder }) => placeholder === VARIES_TEXT)) return [];
  const layered = plan.composites.find(hasGuid(composite.value));
  const name = layered
    ? `${layered.name} (${infoUnits.mm.toText(layered.totalThickness)})`
    : plan.materials.find(hasGuid(material.value))?.name;
  return name === undefined ? [] : [readOnly('structure', 'Structure', name)];
}

/** Returns the setting for the library part. It can only be changed for doors and windows. */
export function libraryPart(
  elements: readonly PlanElement[],
  types: readonly string[],
  writeBlock: string | null,
  run: SelectionSubject['run'],
): readonly ShownSetting[] {
  const part = shared(elements, ({ object, opening }) => object?.libPart ?? opening?.libPart);
  const [type, ...others] = types;
  if (type !== 'Door' && type !== 'Window') {
    return typeof part.value === 'string' ? [readOnly('libraryPartName', 'Library Part', part.value)] : [];
  }
  const mixed = others.length > 0 && 'Select only doors or only windows to change the library part';
  return [
    {
      key: 'libraryPartName',
      label: 'Library Part',
      kind: 'library',
      partsOf: type,
      options: [],
      ...part,
      blocked: writeBlock ?? (mixed || null),
      hint: 'Change the library part',
      commit: (name) => run({ op: 'ac.libPart', libraryPart: String(name) }),
    },
  ];
}
