import type { PlanBox, PlanDocument, PlanElement } from '../../../shared/cad/plan';
import { floorPlanGuids } from '../bridge';
import { type PlanCommandClient, planCommandClient } from './client';
import { addHotspotSymbol, attachDrawingPrimitives } from './drawings';
import { readElementMaterials } from './elementMaterials';
import { measurePlanElements, type PlanRecord, readPlanElements } from './elements';
import { completeElementTypes, readElementTypes, WITH_POLYGONS } from './elementTypes';
import { floorPlanInFront } from './floorPlanWindow';
import type { PlanPatch } from './plans';
import { dependentsOf, openingsOf, wallsTouching } from './related';

const SAME_PLACE = 0.001;

export interface PatchRequest {
  readonly port: number;
  readonly plan: PlanDocument;
  readonly changed: readonly string[];
  readonly deleted: readonly string[];
  /** Elements that Dolva's editor has created. They are known to be on the floor plan. */
  readonly created: ReadonlySet<string>;
  readonly hasPlugin: boolean;
}

export interface PatchReading extends Omit<PlanPatch, 'isKept' | 'isFromNewerPlan'> {
  readonly plan: PlanDocument;
}

/**
 * Reads changed elements again, and all elements that look different because of them. The caller must hold
 * the port's lock.
 */
export async function readPatch(request: PatchRequest): Promise<PatchReading> {
  const { port, plan, created, hasPlugin } = request;
  const known = new Map(plan.elements.map((element) => [element.guid, element]));
  const removed = new Set(request.deleted);
  const changed = new Set(request.changed.filter((guid) => !removed.has(guid)));
  const old = [...changed, ...removed].flatMap((guid) => known.get(guid) ?? []);
  const result = { pendingPolygons: [], elsewhere: [], undecided: [] };
  if (changed.size === 0 && old.length === 0) {
    return { ...result, plan, elements: [], removed: [...removed] };
  }

  const client = planCommandClient(port);
  const hasPolygons = await floorPlanInFront(port);
  const read = await readElements(client, [...changed], hasPolygons, hasPlugin);
  const related = relatedTo(plan.elements, [...old, ...read.elements.values()], [...changed, ...removed]);
  const further = [...related.all].filter((guid) => !read.elements.has(guid) && !removed.has(guid));
  const beside = await readElements(client, further, hasPolygons, hasPlugin);
  for (const [guid, record] of beside.elements) read.elements.set(guid, record);
  for (const guid of related.dependents) if (!read.elements.has(guid)) removed.add(guid);

  const { elements } = read;
  await measurePlanElements(client, elements, []);
  if (hasPlugin) await attachDrawingPrimitives(client, elements, []);
  for (const record of elements.values()) addHotspotSymbol(record, plan.stories[0]?.viewScale);
  const polygonGuids = [...read.polygonGuids, ...beside.polygonGuids];
  if (polygonGuids.length > 0) await readElementMaterials(client, elements, polygonGuids, plan, []);

  const unknown = [...elements.keys()].filter((guid) => !known.has(guid) && !created.has(guid));
  const { elsewhere, undecided } = await findOnFloorPlan(port, unknown);
  const heldBack = new Set([...elsewhere, ...undecided]);
  for (const guid of heldBack) elements.delete(guid);
  for (const guid of changed) if (!elements.has(guid) && !heldBack.has(guid)) removed.add(guid);

  const pendingPolygons = hasPolygons ? [] : keepCuts(elements, known, changed);
  return {
    plan: { ...plan, elements: mergeElements(plan.elements, elements, removed) },
    elements: [...elements.values()],
    removed: [...removed],
    pendingPolygons,
    elsewhere,
    undecided,
  };
}

async function readElements(
  client: PlanCommandClient,
  guids: readonly string[],
  polygons: boolean,
  hasPlugin: boolean,
) {
  const types = await readElementTypes(client, guids, false);
  await completeElementTypes(client, guids, types);
  return readPlanElements(client, guids, types, {
    polygons,
    warnings: [],
    primitives: hasPlugin,
    dolvaDetails: hasPlugin,
  });
}

function relatedTo(
  elements: readonly PlanElement[],
  records: readonly PlanElement[],
  guids: readonly string[],
): { readonly all: ReadonlySet<string>; readonly dependents: readonly string[] } {
  const hosts = records.flatMap(({ opening }) => opening?.owner ?? []);
  // Doors and windows keep their position within the wall, so Archicad doesn't report them as changed when
  // the wall moves.
  const openings = openingsOf(elements, new Set(guids));
  const neighbours = new Set([...hosts, ...wallsTouching(elements, records), ...openings]);
  const dependents = [...dependentsOf(elements, new Set([...guids, ...neighbours])), ...openings];
  return { all: new Set([...neighbours, ...dependents]), dependents };
}

/**
 * Finds elements that are not on the floor plan. Archicad also reports changes in sections and on layouts.
 */
async function findOnFloorPlan(
  port: number,
  guids: readonly string[],
): Promise<Pick<PlanPatch, 'elsewhere' | 'undecided'>> {
  if (guids.length === 0) return { elsewhere: [], undecided: [] };
  try {
    const listed = new Set(await floorPlanGuids(port));
    return { elsewhere: guids.filter((guid) => !listed.has(guid)), undecided: [] };
  } catch {
    return { elsewhere: [], undecided: guids };
  }
}

/**
 * Keeps the previous cut of elements as long as it may still be correct, because Archicad only cuts them
 * while the floor plan is the active window. Returns the elements that have to be read again.
 */
function keepCuts(
  elements: ReadonlyMap<string, PlanRecord>,
  known: ReadonlyMap<string, PlanElement>,
  changed: ReadonlySet<string>,
): readonly string[] {
  const pending: string[] = [];
  for (const [guid, record] of elements) {
    if (!WITH_POLYGONS.has(record.type)) continue;
    const before = known.get(guid);
    const isSame = haveSameBox(record.box, before?.box);
    const isRelated = !changed.has(guid);
    if (before?.cut && (isSame || isRelated)) record.cut = before.cut;
    if (!before?.cut || !isSame || isRelated) pending.push(guid);
  }
  return pending;
}

const haveSameBox = (one: PlanBox | undefined, other: PlanBox | undefined): boolean =>
  one !== undefined &&
  other !== undefined &&
  (['xMin', 'yMin', 'zMin', 'xMax', 'yMax', 'zMax'] as const).every(
    (side) => Math.abs(one[side] - other[side]) < SAME_PLACE,
  );

function mergeElements(
  elements: readonly PlanElement[],
  read: ReadonlyMap<string, PlanElement>,
  removed: ReadonlySet<string>,
): readonly PlanElement[] {
  const added = new Map(read);
  const merged: PlanElement[] = [];
  for (const element of elements) {
    added.delete(element.guid);
    if (!removed.has(element.guid)) merged.push(read.get(element.guid) ?? element);
  }
  return [...merged, ...[...added.values()].filter(({ guid }) => !removed.has(guid))];
}
