import { guidOf } from '../../../shared/cad/archicad/guids';
import {
  FILL_KINDS,
  type PlanAttribute,
  type PlanAttributes,
  type PlanComposite,
  type PlanFill,
  type PlanLayer,
  type PlanLineType,
  type PlanMaterial,
  type PlanPen,
  type PlanZoneCategory,
  type Rgb,
} from '../../../shared/cad/plan';
import { isRecord } from '../../../shared/isRecord';
import {
  fieldsOf,
  filledText,
  flag,
  itemsOf,
  number,
  numberOr,
  recordsOf,
  textOr,
} from '../../../shared/read';
import { ignoreFailure, type PlanCommandClient } from './client';

type Fields = Readonly<Record<string, unknown>>;
type Client = PlanCommandClient;
type OfficialClient = Pick<Client, 'official'>;

const AT_ONCE = 250;
const BUILT_OF_COMPOSITES = new Set<unknown>(['Wall', 'Slab', 'Roof', 'Shell']);
const NO_PATTERN = '0'.repeat(16);

/**
 * Reads each table of attributes separately. If one fails, the part that was read is kept and a warning is
 * added.
 */
export async function readPlanAttributes(client: Client, warnings: string[]): Promise<PlanAttributes> {
  let penTable = '';
  const pens: PlanPen[] = [];
  const fills: PlanFill[] = [];
  const materials: PlanMaterial[] = [];
  const composites: PlanComposite[] = [];
  const lineTypes: PlanLineType[] = [];
  const profiles: PlanAttribute[] = [];
  const surfaces: PlanAttribute[] = [];
  const zoneCategories: PlanZoneCategory[] = [];
  const layers: PlanLayer[] = [];

  const table = (label: string, read: () => Promise<void>) =>
    ignoreFailure(read, (message) => warnings.push(`${label} unavailable: ${message}`));
  await table('Pen table', async () => {
    const chosen = await choosePenTable(client);
    penTable = textOr(chosen?.name, '');
    pens.push(...recordsOf(chosen?.pens).flatMap(readPen));
  });
  await table('Fills', () => readFills(client, fills));
  await table('Building materials', async () => {
    const guids = await listOfficial(client, 'BuildingMaterial');
    await attributes(client, 'GetBuildingMaterialAttributes', guids, (guid, found) => {
      materials.push({
        guid,
        name: textOr(found.name, ''),
        id: filledText(found.id),
        cutFill: guidOf(found.cutFillId),
        cutFillPen: numberOr(found.cutFillPenIndex, 1),
      });
    });
  });
  await table('Composites', () => readComposites(client, composites, warnings));
  await table('Line types', async () => {
    lineTypes.push(...(await readLineTypes(client)));
  });
  await table('Profiles', async () => {
    profiles.push(...(await listByAddOn(client, 'Profile')));
  });
  await table('Surfaces', async () => {
    surfaces.push(...(await listByAddOn(client, 'Surface')));
  });
  await table('Zone categories', async () => {
    const guids = await listOfficial(client, 'ZoneCategory');
    await attributes(client, 'GetZoneCategoryAttributes', guids, (guid, found) => {
      const { name, categoryCode, color } = found;
      zoneCategories.push({
        guid,
        name: textOr(name, ''),
        code: textOr(categoryCode, ''),
        color: colorOf(color),
      });
    });
  });
  await table('Layers', async () => {
    const listed = await listByAddOn(client, 'Layer');
    const indices = new Map(listed.map(({ guid, index }) => [guid, index]));
    await attributes(
      client,
      'GetLayerAttributes',
      listed.map(({ guid }) => guid),
      (guid, found) => {
        layers.push({
          index: indices.get(guid) ?? 0,
          guid,
          name: textOr(found.name, ''),
          hidden: found.isHidden === true,
          intersectionGroup: number(found.intersectionGroupNr),
        });
      },
    );
  });
  return {
    penTable,
    pens,
    fills,
    materials,
    composites,
    lineTypes,
    profiles,
    surfaces,
    zoneCategories,
    layers,
  };
}

async function readLineTypes(client: Client): Promise<readonly PlanLineType[]> {
  const listed = new Map((await listByAddOn(client, 'Line')).map((attribute) => [attribute.guid, attribute]));
  const fields = ['lineType', 'dashItems', 'scaleWithPlan'];
  const lineTypes: PlanLineType[] = [];
  for (const attributeIds of idBatches([...listed.values()].map(({ guid }) => guid))) {
    const { lines } = await client.tapir('GetLines', { attributeIds, fields });
    for (const entry of recordsOf(lines)) {
      const line = unwrap(entry);
      const attribute = listed.get(guidOf(line) ?? '');
      if (!line || !attribute) continue;
      lineTypes.push({
        ...attribute,
        kind: line.lineType === 'Dashed' || line.lineType === 'Symbol' ? line.lineType : 'Solid',
        dash: recordsOf(line.dashItems).flatMap(({ dash, gap }) => [numberOr(dash, 0), numberOr(gap, 0)]),
        scaleWithPlan: line.scaleWithPlan === true,
      });
    }
  }
  return lineTypes;
}

/** Returns all attributes of a type with the fields that Archicad's own commands report, keyed by GUID. */
export async function readAttributeRecords(
  client: OfficialClient,
  attributeType: 'Composite' | 'Profile',
): Promise<ReadonlyMap<string, Fields>> {
  const records = new Map<string, Fields>();
  const guids = await listOfficial(client, attributeType);
  await attributes(client, `Get${attributeType}Attributes`, guids, (guid, found) => records.set(guid, found));
  return records;
}

async function listOfficial(client: OfficialClient, attributeType: string): Promise<readonly string[]> {
  const { attributeIds } = await client.official('GetAttributesByType', { attributeType });
  return recordsOf(attributeIds).flatMap((reference) => guidOf(reference) ?? []);
}

/**
 * Lists attributes with the indexes that elements use to refer to them. Archicad's own command of the same
 * name doesn't return these.
 */
async function listByAddOn(client: Client, attributeType: string): Promise<readonly PlanAttribute[]> {
  const { attributes } = await client.tapir('GetAttributesByType', { attributeType });
  return recordsOf(attributes).flatMap((entry) => {
    const guid = guidOf(entry);
    return guid ? [{ guid, index: numberOr(entry.index, 0), name: textOr(entry.name, '') }] : [];
  });
}

function* idBatches(guids: readonly string[]) {
  for (let start = 0; start < guids.length; start += AT_ONCE) {
    yield guids.slice(start, start + AT_ONCE).map((guid) => ({ attributeId: { guid } }));
  }
}

/** Returns the attribute in an entry. Archicad wraps it in a field that is named after its type. */
const unwrap = (entry: Fields): Fields | undefined =>
  entry.attributeId
    ? entry
    : Object.values(entry)
        .filter(isRecord)
        .find(({ attributeId }) => attributeId);

async function attributes(
  client: OfficialClient,
  command: string,
  guids: readonly string[],
  take: (guid: string, attribute: Fields) => unknown,
): Promise<void> {
  for (const attributeIds of idBatches(guids)) {
    const answer = await client.official(command, { attributeIds });
    for (const entry of recordsOf(answer.attributes)) {
      const attribute = unwrap(entry);
      const guid = guidOf(attribute);
      if (attribute && guid) take(guid, attribute);
    }
  }
}

async function choosePenTable(client: Client): Promise<Fields | undefined> {
  let active: string | null = null;
  await ignoreFailure(async () => {
    const tables = Object.entries(await client.official('GetActivePenTables'));
    const [, table] = tables.find(([name]) => /model/i.test(name)) ?? tables[0] ?? [];
    active = guidOf(table);
  });
  const found: Fields[] = [];
  const guids = active ? [active] : await listOfficial(client, 'PenTable');
  await attributes(client, 'GetPenTableAttributes', guids, (_guid, table) => found.push(table));
  const named = (pattern: RegExp) => found.find(({ name }) => pattern.test(textOr(name, '')));
  return named(/model/i) ?? named(/documentation/i) ?? found[0];
}

function readPen(entry: Fields): readonly PlanPen[] {
  const pen = isRecord(entry.pen) ? entry.pen : entry;
  const index = numberOr(pen.index, null);
  return index === null ? [] : [{ index, color: colorOf(pen.color), weight: numberOr(pen.weight, 0.1) }];
}

export function colorOf(value: unknown): Rgb {
  const { red, green, blue } = fieldsOf(value);
  return [numberOr(red, 0), numberOr(green, 0), numberOr(blue, 0)];
}

async function readFills(client: Client, fills: PlanFill[]): Promise<void> {
  const guids = await listOfficial(client, 'Fill');
  try {
    fills.push(...(await fillsByAddOn(client, guids)));
  } catch {
    // An older add-on lacks this command. Archicad's own command returns less data.
  }
  if (fills.length > 0) return;
  await attributes(client, 'GetFillAttributes', guids, (guid, { name, subType, pattern }) => {
    fills.push({
      guid,
      name: textOr(name, ''),
      kind: fillKind(subType),
      bitPattern: bitPatternOf(pattern),
    });
  });
}

async function fillsByAddOn(client: Client, guids: readonly string[]): Promise<readonly PlanFill[]> {
  const fields = ['subType', 'bitPattern', 'percent', 'useForWalls', 'useForDraft', 'useForCover'];
  const found: PlanFill[] = [];
  for (const attributeIds of idBatches(guids)) {
    const answer = await client
      .tapir('GetFills', { attributeIds, fields })
      .catch(() => client.tapir('GetFills', { attributeIds }));
    for (const entry of recordsOf(answer.fills)) {
      const fill = unwrap(entry);
      const guid = guidOf(fill);
      if (!fill || !guid) continue;
      found.push({
        guid,
        name: textOr(fill.name, ''),
        kind: fillKind(fill.subType),
        bitPattern: bitPatternOf(fill.bitPattern),
        percent: number(fill.percent),
        forDraft: flag(fill.useForDraft),
        forCut: flag(fill.useForWalls),
        forCover: flag(fill.useForCover),
      });
    }
  }
  return found;
}

const fillKind = (value: unknown): PlanFill['kind'] => FILL_KINDS.find((kind) => kind === value) ?? 'Unknown';

export function bitPatternOf(value: unknown): string {
  if (typeof value === 'string') return /^[\da-f]{16}$/i.test(value) ? value.toLowerCase() : NO_PATTERN;
  const number = numberOr(value, -1);
  return number < 0 ? NO_PATTERN : Math.round(number).toString(16).padStart(16, '0').slice(-16);
}

export const compositeOf = (guid: string, found: Fields): PlanComposite => ({
  guid,
  name: textOr(found.name, ''),
  totalThickness: numberOr(found.totalThickness, 0),
  skins: recordsOf(found.compositeSkins).map((entry) => {
    const skin = isRecord(entry.compositeSkin) ? entry.compositeSkin : entry;
    return {
      material: guidOf(skin.buildingMaterialId) ?? '',
      thickness: numberOr(skin.thickness, 0),
      core: skin.isCore === true,
    };
  }),
});

async function readComposites(client: Client, composites: PlanComposite[], warnings: string[]) {
  const records = await readAttributeRecords(client, 'Composite');
  composites.push(...[...records].map(([guid, found]) => compositeOf(guid, found)));
  await ignoreFailure(
    async () => {
      const indexes = new Map(composites.map(({ guid }, index) => [guid, index]));
      for (const attributeIds of idBatches([...records.keys()])) {
        const answer = await client.tapir('GetComposites', { attributeIds, fields: ['useWith'] });
        for (const entry of recordsOf(answer.composites)) {
          const found = unwrap(entry);
          const index = indexes.get(guidOf(found) ?? '') ?? -1;
          const composite = composites[index];
          if (!composite || !Array.isArray(found?.useWith)) continue;
          const useWith = itemsOf(found.useWith)
            .filter((type) => BUILT_OF_COMPOSITES.has(type))
            .map(String);
          composites[index] = { ...composite, useWith };
        }
      }
    },
    (message) => warnings.push(`What composites build unavailable: ${message}`),
  );
}
