import { guidOf, NULL_GUID, namedGuidOf } from '../../../shared/cad/archicad/guids';
import { fieldsOf, filledOr, numberOr, recordsOf, textOr } from '../../../shared/read';
import type { IndexPropKey } from '../../modelIndex/batch';
import { elementsOf } from '../bridge';
import { listIn } from '../values';
import { type ArchicadCommandSession, askAbout, byElement, type Fields } from './ArchicadCommandSession';
import { booleanCell } from './properties';
import { humanizeKey, type KeyedValue, type ValueCell } from './values';

export interface Quantities {
  readonly values: ReadonlyMap<string, number>;
  readonly skins: readonly SkinQuantity[];
}

export interface SkinQuantity {
  readonly material: string;
  readonly volume: number | null;
  readonly area: number | null;
  readonly core: boolean;
  readonly finish: boolean;
}

const MAX_ARRAY_TEXT = 500;
const DEGREE = Math.PI / 180;

/**
 * Returns the quantities that Archicad calculates for elements. One call for all of them is much faster, but
 * can fail for all because of a single element. They are then calculated one by one.
 */
export async function readQuantities(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, Quantities>> {
  if (ids.length === 0) return new Map();
  const elements = elementsOf(ids);
  const command = 'GetQuantitiesOfElements';
  const atOnce = await io.tryTapir(command, { elements, calculateInOneCall: true });
  const isSpoiled = atOnce !== null && listIn(atOnce).every((entry) => fieldsOf(entry).error !== undefined);
  return byElement(ids, isSpoiled ? await io.tryTapir(command, { elements }) : atOnce, quantitiesOf);
}

function quantitiesOf({ quantities }: Fields): Quantities {
  const fields = fieldsOf(quantities);
  const values = Object.entries(fields).flatMap(([name, value]) =>
    typeof value === 'number' && Number.isFinite(value) ? [[name, value] as const] : [],
  );
  const skins = recordsOf(fields.skins).flatMap((skin) => {
    const material = namedGuidOf(skin.buildingMaterialId);
    if (!material) return [];
    const volume = numberOr(skin.volume, null);
    const area = numberOr(skin.projectedArea, null);
    return [{ material, volume, area, core: skin.isCore === true, finish: skin.isFinish === true }];
  });
  return { values: new Map(values), skins };
}

export function quantityKey(name: string): IndexPropKey {
  return {
    key: `qty:${name}`,
    name: humanizeKey(name),
    group: 'Quantities',
    unit: /volume/i.test(name)
      ? 'm3'
      : /surface|area/i.test(name)
        ? 'm2'
        : /length|perimeter|height/i.test(name)
          ? 'm'
          : null,
    storage: /number$/i.test(name) ? 'integer' : 'double',
  };
}

const GDL_UNITS: Readonly<Record<string, string>> = { Length: 'm', Angle: 'rad' };
const GDL_INTEGERS = new Set<unknown>([
  'Integer',
  'Boolean',
  'LineType',
  'Material',
  'FillPattern',
  'PenColor',
  'BuildingMaterial',
  'Profile',
  'LightSwitch',
]);
/**
 * Parameters for the size of a library part. They are included even though many library parts hide them from
 * users.
 */
const GDL_SIZES = new Set(['A', 'B', 'ZZYZX']);

export function readGdlParameters(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, readonly KeyedValue[]>> {
  return askAbout(io, 'GetGDLParametersOfElements', ids, ({ parameters }) =>
    recordsOf(parameters).flatMap((parameter) => gdlValue(parameter) ?? []),
  );
}

export function gdlValue(parameter: Fields): KeyedValue | null {
  const { type, value, flags } = parameter;
  const name = filledOr(parameter.name, null);
  const isHidden = Array.isArray(flags) && flags.includes('Hidden');
  if (name === null || type === 'Title' || type === 'Separator') return null;
  if (isHidden && !GDL_SIZES.has(name)) return null;
  const cell = gdlCell(type, value, filledOr(parameter.valueDescription, null));
  if (!cell) return null;
  const key = {
    key: `gdl:${name}`,
    name: filledOr(parameter.displayName, name),
    group: 'GDL parameters',
    unit: GDL_UNITS[textOr(type, '')] ?? null,
    storage: type === 'String' ? 'string' : GDL_INTEGERS.has(type) ? 'integer' : 'double',
    extra: { gdl: name },
  };
  return { key, cell };
}

function gdlCell(type: unknown, value: unknown, description: string | null): ValueCell | null {
  if (Array.isArray(value)) return { num: null, text: JSON.stringify(value).slice(0, MAX_ARRAY_TEXT) };
  if (typeof value === 'boolean') return { num: value ? 1 : 0, text: description };
  if (typeof value !== 'number') {
    const text = filledOr(value, null);
    return text === null ? null : { num: null, text };
  }
  return { num: type === 'Angle' ? value * DEGREE : value, text: description };
}

export function readIfcProperties(
  io: ArchicadCommandSession,
  ids: readonly string[],
): Promise<ReadonlyMap<string, readonly KeyedValue[]>> {
  return askAbout(io, 'GetIFCPropertiesOfElements', ids, (entry) =>
    recordsOf(listIn(entry)).flatMap((property) => ifcValue(property) ?? []),
  );
}

export function ifcValue(property: Fields): KeyedValue | null {
  const name = filledOr(property.name, null);
  const { value } = property;
  const text =
    typeof value === 'number' || typeof value === 'boolean' ? String(value) : filledOr(value, null);
  if (name === null || text === null) return null;
  const set = textOr(property.propertySetName, '');
  const ifcType = filledOr(property.valueType, null);
  const isNumeric =
    /real|integer|measure|count|number/i.test(ifcType ?? '') && /^-?\d+(\.\d+)?(e-?\d+)?$/i.test(text.trim());
  const key = {
    key: `ifc:${set}.${name}`,
    name,
    group: set ? `IFC: ${set}` : 'IFC',
    storage: isNumeric ? 'double' : 'string',
    extra: { ifcType },
  };
  return { key, cell: { num: isNumeric ? Number(text) : null, text } };
}

export interface SettingValue extends KeyedValue {
  /** Id of the item that the setting refers to, or null. */
  readonly ref: string | null;
}

/** Fields that the index contains as geometry instead. */
const SHAPE_FIELDS = new Set([
  'polygonOutline',
  'polygonArcs',
  'floorPlanPolygons',
  'holes',
  'coordinates',
  'contour',
  'points',
  'arcs',
  'segmentHeights',
]);
const MAX_LISTED = 12;
const DEEPEST = 3;

/** Prefixes for the ids of items that settings refer to, each with a pattern for the name of the setting. */
const REFERENCES: readonly (readonly [name: RegExp, prefix: string])[] = [
  [/buildingMaterial/i, 'mat'],
  [/composite/i, 'comp'],
  [/profile/i, 'profile'],
  [/material|surface/i, 'surface'],
  [/lineType/i, 'line'],
  [/fill/i, 'fill'],
  [/zoneCategory/i, 'zonecat'],
  [/mepSystem/i, 'mepsys'],
];

/** Returns all type-specific settings of an element, as values with dotted names. */
export function readElementSettings(details: Fields): readonly SettingValue[] {
  const found: SettingValue[] = [];
  const walk = (fields: Fields, path: string, depth: number) => {
    for (const [name, value] of Object.entries(fields)) {
      if (SHAPE_FIELDS.has(name) || value === null || value === undefined || namesNothing(value)) continue;
      const at = path ? `${path}.${name}` : name;
      const setting = settingOf(at, name, value);
      if (setting) found.push(setting);
      else if (typeof value === 'object' && !Array.isArray(value) && depth < DEEPEST) {
        walk(fieldsOf(value), at, depth + 1);
      }
    }
  };
  walk(details, '', 0);
  return found;
}

const namesNothing = (value: unknown): boolean => guidOf(value) === NULL_GUID;

function settingOf(path: string, name: string, value: unknown): SettingValue | null {
  const setting = (storage: string, cell: ValueCell, ref: string | null = null): SettingValue => ({
    key: {
      key: `detail:${path}`,
      name: humanizeKey(path.replaceAll('.', ' ')),
      group: 'Element settings',
      unit: storage === 'double' ? settingUnit(path) : null,
      storage,
    },
    cell,
    ref,
  });
  if (typeof value === 'number') {
    const isCounted = Number.isInteger(value) && /index|pen|count|number|priority|sequence/i.test(name);
    return setting(isCounted ? 'integer' : 'double', { num: value, text: null });
  }
  if (typeof value === 'boolean') return setting('integer', booleanCell(value));
  if (typeof value === 'string') return value === '' ? null : setting('string', { num: null, text: value });
  if (Array.isArray(value)) {
    const isShort = value.length > 0 && value.length <= MAX_LISTED;
    const isPlain = value.every((item) => typeof item === 'number' || typeof item === 'string');
    return isShort && isPlain ? setting('string', { num: null, text: value.join('; ') }) : null;
  }
  const record = fieldsOf(value);
  const guid = Object.keys(record).length <= 2 ? namedGuidOf(record) : null;
  if (guid === null) return null;
  const prefix = REFERENCES.find(([pattern]) => pattern.test(name))?.[1];
  return setting('ref', { num: null, text: guid }, prefix ? `${prefix}:${guid}` : guid);
}

function settingUnit(path: string): string | null {
  if (/angle|alpha|beta|rotation|slant|pitch/i.test(path)) return 'rad';
  const isLength =
    /height|thickness|offset|width|length|depth|radius|elevation|level|coordinate|size|distance|gap/i.test(
      path,
    );
  return isLength || /((^|\.)[xyz]|[a-z][XYZ])$/.test(path) ? 'm' : null;
}
