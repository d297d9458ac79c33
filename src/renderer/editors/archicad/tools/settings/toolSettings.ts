import type { ElementFieldName } from '../../../../../shared/cad/archicad/elementFields';
import { guidOf } from '../../../../../shared/cad/archicad/guids';
import { isRecord } from '../../../../../shared/isRecord';
import type { ArchicadToolSpec, DrawSettings, ToolSetting } from '../../editorTypes';
import { lineTypeOptions, lineTypesBlock, STRUCTURE_PREFIX, structureChoices } from '../../fields/choices';
import type { CreatedField } from '../creating/createdItem';

type Fields = Readonly<Record<string, unknown>>;

/** Names of the details in which Archicad stores the defaults of its tools. */
type KeptDetail = CreatedField | ElementFieldName | 'begThickness' | 'penIndex';

interface SettingOptions extends Omit<ToolSetting, 'key' | 'label' | 'kind'> {
  /** Detail that contains Archicad's default value. */
  readonly from?: KeptDetail;
}

export function toolSetting<const Name extends string>(
  kind: ToolSetting['kind'],
  key: Name,
  label: string,
  { from, ...options }: SettingOptions = {},
): ToolSetting<Name> {
  const reads = from !== undefined && { fromDefaults: (defaults: Fields) => detailsOf(defaults)[from] };
  return { kind, key, label, ...reads, ...options };
}

/** Creates a setting for a length that must be greater than 0. */
export const sizeSetting = <const Name extends string>(
  key: Name,
  label: string,
  options: SettingOptions = {},
) => toolSetting('length', key, label, { positive: true, ...options });

/** Creates a setting for the size of a text or marker in mm on paper, which must be greater than 0. */
export const paperSizeSetting = <const Name extends string>(
  key: Name,
  label: string,
  options: SettingOptions = { info: true },
) => toolSetting('number', key, label, { positive: true, ...options });

/** Returns the details of an element. Its layer is not among them: Archicad returns it separately. */
const detailsOf = ({ details }: Fields): Fields => (isRecord(details) ? details : {});

export const LAYER_SETTING = toolSetting('layer', 'layerIndex', 'Layer', {
  info: true,
  fromDefaults: ({ layerIndex }) => layerIndex,
});

export const structureSetting = (elementType: string) =>
  toolSetting('structure', 'structure', 'Structure', {
    info: true,
    options: (plan) => structureChoices(plan, elementType),
    fromDefaults: (defaults) => structureIn(detailsOf(defaults)),
  });

/** Returns the structure in the format of the choices, such as "composite:" followed by a GUID. */
function structureIn(details: Fields): string | undefined {
  const { structureType, compositeId, profileId, buildingMaterialId } = details;
  const composite = structureType === 'Composite' && guidOf(compositeId);
  if (composite) return `${STRUCTURE_PREFIX.Composite}:${composite}`;
  const profile = structureType === 'Profile' && guidOf(profileId);
  if (profile) return `${STRUCTURE_PREFIX.Profile}:${profile}`;
  const material = guidOf(buildingMaterialId);
  return material === null ? undefined : `${STRUCTURE_PREFIX.Basic}:${material}`;
}

export const penSetting = <const Name extends KeptDetail>(
  key: Name,
  label: string,
  options: SettingOptions = {},
) => toolSetting('pen', key, label, { info: true, min: 1, max: 255, from: key, ...options });

export const LIBRARY_PART_SETTING = toolSetting('library', 'libraryPartName', 'Library Part', {
  info: true,
  fromDefaults(defaults) {
    const { libPart } = detailsOf(defaults);
    return isRecord(libPart) ? libPart.name : undefined;
  },
});

/** Settings that all tools for lines have in common. */
export const LINE_SETTINGS = [
  toolSetting('select', 'lineTypeId', 'Line Type', {
    info: true,
    options: lineTypeOptions,
    blocked: lineTypesBlock,
    fromDefaults: (defaults) => guidOf(detailsOf(defaults).lineTypeId) ?? undefined,
  }),
  penSetting('linePenIndex', 'Pen'),
  LAYER_SETTING,
];

export function initialDrawSettings({ draws }: Pick<ArchicadToolSpec, 'draws'>): DrawSettings {
  return { method: draws?.defaultMethod ?? draws?.methods[0]?.id ?? '', values: {} };
}

/** Returns the user's value, or else Archicad's default. Returns undefined if neither is known. */
export function toolValue(setting: ToolSetting, values: Fields, defaults: Fields | null): unknown {
  return values[setting.key] ?? (defaults ? setting.fromDefaults?.(defaults) : undefined);
}

export function resolveToolValues(
  settings: readonly ToolSetting[],
  values: Fields,
  defaults: Fields | null,
): Fields {
  const known = settings.map((setting) => [setting.key, toolValue(setting, values, defaults)]);
  return { ...values, ...Object.fromEntries(known.filter(([, value]) => value !== undefined)) };
}
