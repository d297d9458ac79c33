import { guidOf } from '../../../../shared/cad/archicad/guids';
import { isRecord } from '../../../../shared/isRecord';
import { recordsOf } from '../../../../shared/read';
import { readArchicad } from '../archicadReads';

type Fields = Readonly<Record<string, unknown>>;

/** Field of an attribute that the Element Attributes dialog can change. */
export interface AttributeField {
  readonly key: string;
  readonly label: string;
  readonly kind: 'text' | 'number' | 'colour' | 'choice';
  readonly choices?: readonly string[];
  /** Largest allowed number. No number can be negative. */
  readonly max?: number;
}

/** Archicad's names for the types. */
export type AttributeType =
  'ZoneCategory' | 'BuildingMaterial' | 'Surface' | 'Fill' | 'Composite' | 'Profile';

export interface AttributeTab {
  readonly type: AttributeType;
  readonly label: string;
  readonly command: string;
  readonly list: string;
  readonly item: string;
  readonly fields: readonly AttributeField[];
  /** Fields of a new attribute, or null if none can be created. */
  readonly newItem: (Fields & { readonly name: string }) | null;
}

/** Components between 0 and 1. */
export interface AttributeColour {
  readonly red: number;
  readonly green: number;
  readonly blue: number;
}

const grey = (part: number): AttributeColour => ({ red: part, green: part, blue: part });
const text = (key: string, label: string): AttributeField => ({ key, label, kind: 'text' });
const number = (key: string, label: string, max = Number.POSITIVE_INFINITY): AttributeField => ({
  key,
  label,
  kind: 'number',
  max,
});
const colour = (key: string): AttributeField => ({ key, label: 'Color', kind: 'colour' });

export const attributeDialogTabs: readonly AttributeTab[] = [
  {
    type: 'ZoneCategory',
    label: 'Zone Categories',
    command: 'GetZoneCategories',
    list: 'zoneCategories',
    item: 'zoneCategory',
    fields: [text('name', 'Name'), text('categoryCode', 'Code'), colour('color')],
    newItem: { name: 'New Zone Category', categoryCode: '', color: grey(0.85) },
  },
  {
    type: 'BuildingMaterial',
    label: 'Building Materials',
    command: 'GetBuildingMaterials',
    list: 'buildingMaterials',
    item: 'buildingMaterial',
    fields: [
      text('name', 'Name'),
      text('id', 'ID'),
      text('manufacturer', 'Manufacturer'),
      text('description', 'Description'),
      number('density', 'Density (kg/m³)'),
    ],
    newItem: { name: 'New Building Material' },
  },
  {
    type: 'Surface',
    label: 'Surfaces',
    command: 'GetSurfaces',
    list: 'surfaces',
    item: 'surface',
    fields: [
      text('name', 'Name'),
      {
        key: 'materialType',
        label: 'Type',
        kind: 'choice',
        choices: ['General', 'Simple', 'Matte', 'Metal', 'Plastic', 'Glass', 'Glowing', 'Constant'],
      },
      number('transparency', 'Transparency (%)', 100),
      colour('surfaceColor'),
    ],
    newItem: { name: 'New Surface', materialType: 'Matte', transparency: 0, surfaceColor: grey(0.9) },
  },
  {
    type: 'Fill',
    label: 'Fills',
    command: 'GetFills',
    list: 'fills',
    item: 'fill',
    fields: [],
    newItem: null,
  },
  {
    type: 'Composite',
    label: 'Composites',
    command: 'GetComposites',
    list: 'composites',
    item: 'composite',
    fields: [],
    newItem: null,
  },
  {
    type: 'Profile',
    label: 'Profiles',
    command: 'GetProfiles',
    list: 'profiles',
    item: 'profile',
    fields: [],
    newItem: null,
  },
];

/** Returns the attributes of a tab, keyed by GUID in upper case, or null if Archicad does not respond. */
export async function readAttributes(
  path: string,
  { type, command, list, item }: AttributeTab,
): Promise<ReadonlyMap<string, Fields> | null> {
  const known = await readArchicad(path, 'GetAttributesByType', { attributeType: type });
  if (!known) return null;
  const ids = recordsOf(known?.attributes).filter((entry) => guidOf(entry) !== null);
  if (ids.length === 0) return new Map();
  const attributeIds = ids.map((entry) => ({ attributeId: entry?.attributeId }));
  const answer = await readArchicad(path, command, { attributeIds });
  if (!answer) return null;
  return new Map(
    recordsOf(answer?.[list]).flatMap((entry) => {
      const record = isRecord(entry?.[item]) ? entry[item] : entry;
      const guid = guidOf(record);
      return !record || entry?.error || guid === null ? [] : [[guid, record]];
    }),
  );
}

export function attributeColourHex({ red, green, blue }: Partial<AttributeColour>): string {
  const digits = [red, green, blue].map((part = 0) =>
    Math.round(Math.min(1, Math.max(0, part)) * 255)
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${digits.join('')}`;
}

/** Expects a colour such as "#a0b1c2". */
export function attributeColourFromHex(hex: string): AttributeColour {
  const part = (at: number) => Number.parseInt(hex.slice(at, at + 2), 16) / 255;
  return { red: part(1), green: part(3), blue: part(5) };
}
