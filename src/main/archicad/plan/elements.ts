import { guidOf, NULL_GUID } from '../../../shared/cad/archicad/guids';
import type { PlanElement } from '../../../shared/cad/plan';
import { roundTo } from '../../../shared/geometry/roundTo';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, filledOr, numberOr, recordsOf, textOr } from '../../../shared/read';
import { elementsOf } from '../bridge';
import { ringOf } from '../values';
import {
  askInBatches,
  countedProgress,
  ignoreFailure,
  type PlanCommandClient,
  planCommandClient,
} from './client';
import { readDimension } from './details/dimension';
import { readElementDetails } from './details/elementDetails';
import {
  ALWAYS_DETAILED,
  completeElementTypes,
  DETAILED_BY_PLUGIN,
  DETAILED_FOR_ALL,
  DRAWN_BY_ARCHICAD,
  FROM_LIBRARY,
  readElementTypes,
  SUB_ELEMENTS,
  TYPES_AT_ONCE,
  WITH_POLYGONS,
} from './elementTypes';

type Fields = Readonly<Record<string, unknown>>;

/** An element that is still being read. Several commands contribute to it. */
export type PlanRecord = { -readonly [Field in keyof PlanElement]: PlanElement[Field] };

export interface ElementReading {
  /** Elements keyed by GUID. They are grouped by type, ordered by the first occurrence of each type. */
  readonly elements: Map<string, PlanRecord>;
  /** Number of elements that were left out, keyed by type. */
  readonly undrawnTypes: Readonly<Record<string, number>>;
  /** Elements without details. A plan knows only their cut outline. */
  readonly polygonGuids: readonly string[];
  readonly unresolvedParts: UnresolvedParts;
}

/** Elements whose library part Archicad can't find, counted by element type and by name of the part. */
export interface UnresolvedParts {
  readonly byType: ReadonlyMap<string, number>;
  readonly names: ReadonlyMap<string, number>;
}

export interface ElementOptions {
  /** Whether to read the outlines that the floor plan cuts. It must be the active window. */
  readonly polygons?: boolean;
  readonly warnings: string[];
  readonly report?: (message: string) => void;
  /** Whether to include elements that only Archicad itself can draw. */
  readonly primitives?: boolean;
  readonly dolvaDetails?: boolean;
  readonly detailsForAll?: boolean;
  /** Whether to return a record for every element with a known type, even if it contains little data. */
  readonly allTypes?: boolean;
  readonly noDetailTypes?: ReadonlySet<string>;
  readonly subelements?: boolean;
  /** Receives the details as Archicad returns them, keyed by GUID. */
  readonly raw?: Map<string, Fields>;
}

const DETAILS_AT_ONCE = 40;
/** Number of morphs in one request. It is small, because each response contains their complete bodies. */
const MORPHS_AT_ONCE = 6;
const MAX_ELEMENT_WARNINGS = 20;
const BASE_FIELDS = ['type', 'id', 'floorIndex', 'layerIndex', 'drawIndex'] as const;

export async function readPlanElements(
  client: PlanCommandClient,
  guids: readonly string[],
  types: ReadonlyMap<string, string>,
  options: ElementOptions,
): Promise<ElementReading> {
  const { elements, undrawnTypes, detailed, polygonal, bare } = sortElements(guids, types, options);
  const total = elements.size;
  let done = 0;
  const unresolved = { byType: new Map<string, number>(), names: new Map<string, number>() };

  const read = async (records: readonly PlanRecord[], size: number, fieldsFor: FieldChoice) => {
    const ask = async (batch: readonly PlanRecord[]) => {
      const { detailsOfElements } = await client.tapir('GetDetailsOfElements', {
        elements: elementsOf(batch.map(({ guid }) => guid)),
        fields: [...BASE_FIELDS, ...fieldsFor(batch)],
      });
      done += batch.length;
      options.report?.(countedProgress('Reading elements', done, total));
      return detailsOfElements;
    };
    await askInBatches(records, size, ask, (record, answer) => {
      if (!answer) return;
      fillRecord(record, answer, options);
      noteMissingPart(record, answer, unresolved);
    });
  };
  const polygons = options.polygons ? ['floorPlanPolygons'] : [];
  const withDetails: FieldChoice = (batch) => [
    'details',
    ...(batch.some(({ type }) => WITH_POLYGONS.has(type)) ? polygons : []),
  ];
  await read(
    detailed.filter(({ type }) => type !== 'Morph'),
    DETAILS_AT_ONCE,
    withDetails,
  );
  await read(
    detailed.filter(({ type }) => type === 'Morph'),
    MORPHS_AT_ONCE,
    withDetails,
  );
  await read(polygonal, DETAILS_AT_ONCE, () => polygons);
  await read(bare, DETAILS_AT_ONCE, () => []);

  const all = [...elements.values()];
  await readParentsOfOpenings(
    client,
    all.filter(({ type }) => type === 'Opening'),
  );
  await readDimensions(
    client,
    all.filter(({ type }) => type === 'Dimension'),
  );
  return {
    elements,
    undrawnTypes,
    polygonGuids: polygonal.map(({ guid }) => guid),
    unresolvedParts: unresolved,
  };
}

type FieldChoice = (batch: readonly PlanRecord[]) => readonly string[];

/** Decides how much data is read for each element, depending on its type. */
function sortElements(guids: readonly string[], types: ReadonlyMap<string, string>, options: ElementOptions) {
  const groups = new Map<string, string[]>();
  for (const guid of guids) {
    const type = types.get(guid) ?? 'Unsupported';
    const group = groups.get(type);
    if (group) group.push(guid);
    else groups.set(type, [guid]);
  }
  const elements = new Map<string, PlanRecord>();
  const undrawnTypes: Record<string, number> = {};
  const detailed: PlanRecord[] = [];
  const polygonal: PlanRecord[] = [];
  const bare: PlanRecord[] = [];
  for (const [type, group] of groups) {
    if (SUB_ELEMENTS.has(type) && !options.subelements) continue;
    const list = isDetailed(type, options)
      ? detailed
      : WITH_POLYGONS.has(type)
        ? polygonal
        : (options.primitives && DRAWN_BY_ARCHICAD.has(type)) || (options.allTypes && type !== 'Unsupported')
          ? bare
          : null;
    if (!list) {
      undrawnTypes[type] = group.length;
      continue;
    }
    for (const guid of group) {
      const record = { guid, type, id: '', story: 0, layer: 0, drawIndex: 0 };
      elements.set(guid, record);
      list.push(record);
    }
  }
  return { elements, undrawnTypes, detailed, polygonal, bare };
}

const isDetailed = (type: string, options: ElementOptions): boolean =>
  (ALWAYS_DETAILED.has(type) ||
    (options.detailsForAll === true && DETAILED_FOR_ALL.has(type)) ||
    (options.dolvaDetails === true && DETAILED_BY_PLUGIN.has(type))) &&
  !options.noDetailTypes?.has(type);

function fillRecord(record: PlanRecord, answer: Fields, { warnings, raw }: ElementOptions): void {
  if (answer.error) {
    const message = isRecord(answer.error) ? filledOr(answer.error.message, 'no details') : 'no details';
    if (warnings.length < MAX_ELEMENT_WARNINGS) warnings.push(`${record.type} ${record.guid}: ${message}`);
    return;
  }
  record.type = filledOr(answer.type, record.type);
  record.id = textOr(answer.id, '');
  record.story = numberOr(answer.floorIndex, 0);
  record.layer = numberOr(answer.layerIndex, 0);
  record.drawIndex = numberOr(answer.drawIndex, 0);
  const cut = recordsOf(answer.floorPlanPolygons)
    .map(({ coordinates }) => ringOf(coordinates))
    .filter((ring) => ring.length >= 3);
  if (cut.length > 0) record.cut = cut;
  if (!isRecord(answer.details)) return;
  raw?.set(record.guid, answer.details);
  Object.assign(record, readElementDetails(record.type, answer.details));
}

function noteMissingPart(
  record: PlanRecord,
  { type, details }: Fields,
  { byType, names }: { readonly byType: Map<string, number>; readonly names: Map<string, number> },
): void {
  if (typeof type !== 'string' || !FROM_LIBRARY.has(type)) return;
  const part = fieldsOf(fieldsOf(details).libPart);
  const name = textOr(part.name, '');
  if (name === '' || guidOf(part.ownUnID) !== NULL_GUID) return;
  byType.set(type, (byType.get(type) ?? 0) + 1);
  names.set(name, (names.get(name) ?? 0) + 1);
  record.missingPart = true;
}

async function readParentsOfOpenings(
  client: PlanCommandClient,
  openings: readonly PlanRecord[],
): Promise<void> {
  const ask = async (batch: readonly PlanRecord[]) =>
    (await client.tapir('GetOpeningDetails', { elements: elementsOf(batch.map(({ guid }) => guid)) }))
      .openings;
  await ignoreFailure(() =>
    askInBatches(openings, DETAILS_AT_ONCE, ask, (record, answer) => {
      record.parent = guidOf(answer?.parentElementId) ?? undefined;
    }),
  );
}

async function readDimensions(client: PlanCommandClient, dimensions: readonly PlanRecord[]): Promise<void> {
  const ask = async (batch: readonly PlanRecord[]) => {
    let answers: unknown;
    await ignoreFailure(async () => {
      const elements = elementsOf(batch.map(({ guid }) => guid));
      answers = (await client.tapir('GetDimensionData', { elements })).dimensionsData;
    });
    return answers;
  };
  await askInBatches(dimensions, DETAILS_AT_ONCE, ask, (record, answer) => {
    record.dimension = (answer && !answer.error && readDimension(answer)) || undefined;
  });
}

/** Adds the bounding boxes to the elements. Elements without an extent in space, such as texts, get none. */
export async function measurePlanElements(
  client: PlanCommandClient,
  elements: ReadonlyMap<string, PlanRecord>,
  warnings: string[],
): Promise<void> {
  const ask = async (batch: readonly PlanRecord[]) =>
    (await client.official('Get3DBoundingBoxes', { elements: elementsOf(batch.map(({ guid }) => guid)) }))
      .boundingBoxes3D;
  await ignoreFailure(
    () =>
      askInBatches([...elements.values()], TYPES_AT_ONCE, ask, (record, answer) => {
        record.box = readBox(answer?.boundingBox3D) ?? undefined;
      }),
    (message) => warnings.push(`Bounding boxes unavailable: ${message}`),
  );
}

function readBox(value: unknown): PlanElement['box'] | null {
  if (!isRecord(value)) return null;
  const side = (field: unknown) => roundTo(numberOr(field, Number.NaN), 4);
  const box = {
    xMin: side(value.xMin),
    yMin: side(value.yMin),
    xMax: side(value.xMax),
    yMax: side(value.yMax),
    zMin: side(value.zMin),
    zMax: side(value.zMax),
  };
  return Object.values(box).some(Number.isNaN) ? null : box;
}

const WITHOUT_BODY = new Set(['Morph']);

/**
 * Reads everything that Archicad reports about the elements for an index, including their unprocessed
 * details.
 */
export async function readPlanElementsFull(
  port: number,
  guids: readonly string[],
  { detailsForAll }: { readonly detailsForAll?: boolean } = {},
): Promise<{
  readonly elements: ReadonlyMap<string, PlanElement>;
  readonly details: ReadonlyMap<string, Fields>;
  readonly warnings: readonly string[];
}> {
  const client = planCommandClient(port);
  const warnings: string[] = [];
  const details = new Map<string, Fields>();
  const types = await readElementTypes(client, guids, false);
  await completeElementTypes(client, guids, types);
  const { elements } = await readPlanElements(client, guids, types, {
    warnings,
    detailsForAll,
    allTypes: true,
    subelements: true,
    noDetailTypes: WITHOUT_BODY,
    raw: details,
  });
  await measurePlanElements(client, elements, warnings);
  return { elements, details, warnings };
}
