import { namedGuidOf } from '../../../../shared/cad/archicad/guids';
import type { OpPoint } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, filledText, itemsOf, recordsOf } from '../../../../shared/read';
import { elementsOf } from '../../bridge';
import { elementId, exactPoint, readDetails, sentPoint, uniqueIds } from '../replies';
import {
  type Creation,
  createElement,
  createElements,
  deleteReplaced,
  type Made,
  refusalsOf,
} from './createElements';
import { modifyElements } from './elementTypes';
import type { EditedArchicad, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

/**
 * Maximum distance in metres between a dimension's point and a point of its element for them to count as the
 * same.
 */
const SAME_PLACE = 0.002;
const MAX_VERTICES = 64;

interface DimensionPoint {
  readonly at: OpPoint;
  /** Id of the element that the point lies on. */
  readonly element: string | undefined;
  /** Archicad's reference to this point of the element, if known. */
  readonly ref: Fields | null;
}

/** Archicad's references to the points of elements that dimensions are attached to. */
type Anchors = ReadonlyMap<DimensionPoint, Fields>;

function pointsOf({ points }: Fields): readonly DimensionPoint[] {
  return recordsOf(points).flatMap(({ at, element, ref }) => {
    const [x, y] = itemsOf(at);
    const position = exactPoint({ x, y });
    const id = filledText(element);
    return position
      ? [{ at: position, element: id, ref: id !== undefined && isRecord(ref) ? ref : null }]
      : [];
  });
}

export async function createDimensions(
  archicad: EditedArchicad,
  items: readonly Fields[],
): Promise<Creation> {
  const points = items.map(pointsOf);
  const isEnough = (list: readonly DimensionPoint[]) => list.length >= 2;
  const anchors = await anchorWitnessPoints(archicad, points.filter(isEnough).flat());
  const made: Made[] = [];
  const warnings: string[] = [];
  for (const [index, item] of items.entries()) {
    const own = points[index] ?? [];
    if (!isEnough(own)) {
      made.push({ id: null, message: 'A dimension needs two points.' });
      continue;
    }
    const dimension = await createAnchoredDimension(archicad, item, own, anchors);
    made.push(dimension.made);
    warnings.push(...dimension.warnings);
  }
  return { made, warnings };
}

/** Recreates a dimension with other points, because the points of an existing dimension can't be changed. */
export async function replaceDimension(
  archicad: EditedArchicad,
  id: string,
  item: Fields,
): Promise<Partial<OpResult>> {
  // Creating a new one would bring back a dimension that someone has deleted.
  if (!(await readDetails(archicad, [id], ['type'])).has(id)) {
    return { failed: [{ id, message: 'The dimension was deleted' }] };
  }
  const {
    made: [made],
    warnings,
  } = await createDimensions(archicad, [item]);
  if (!made?.id) {
    return { failed: [{ id, message: made?.message ?? 'Archicad did not make the dimension again' }] };
  }
  const failed = await deleteReplaced(archicad, id, made.id);
  if (failed.length > 0) return { failed };
  return {
    created: [made.id],
    createdByItem: [made.id],
    replaced: [[id, made.id]],
    warnings,
  };
}

/** Converts a position without checking it, because Archicad does that. */
const sentPosition = (position: unknown) => {
  const [x, y] = itemsOf(position);
  return { x, y };
};

interface Witness {
  readonly element: string | null;
  readonly at: OpPoint;
}

/** Returns the current points of dimensions, and the elements that they are attached to. */
async function readWitnesses(
  archicad: EditedArchicad,
  ids: readonly string[],
): Promise<readonly (readonly Witness[])[]> {
  const { dimensionsData } = await archicad.tapir('GetDimensionData', { elements: elementsOf(ids) });
  const entries = itemsOf(dimensionsData);
  return ids.map((_, index) => {
    const entry = entries[index];
    return recordsOf(isRecord(entry) ? entry.witnessPoints : null).flatMap((witness) => {
      const at = exactPoint(witness.coordinate);
      return at ? [{ at, element: namedGuidOf(witness.baseElementId) }] : [];
    });
  });
}

function nearest<Point extends { readonly at: OpPoint }>(
  [x, y]: OpPoint,
  points: readonly Point[],
): Point | null {
  let found: Point | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const point of points) {
    const distance = Math.hypot(point.at[0] - x, point.at[1] - y);
    if (distance > SAME_PLACE || distance >= least) continue;
    [found, least] = [point, distance];
  }
  return found;
}

/**
 * Determines for each dimension point which point of its element it is. Archicad doesn't report the positions
 * of these points, so a temporary dimension is attached to each of them, read and deleted again.
 */
async function anchorWitnessPoints(
  archicad: EditedArchicad,
  points: readonly DimensionPoint[],
): Promise<Anchors> {
  const unknown = points.filter(({ element, ref }) => element !== undefined && !ref);
  const candidates = await candidatesOn(archicad, uniqueIds(unknown.flatMap(({ element }) => element ?? [])));
  const elementPoints = await probe(archicad, candidates, unknown);
  return new Map(
    points.flatMap((point) => {
      const near = elementPoints.filter(({ element }) => element === point.element);
      const anchor = point.ref ?? nearest(point.at, near)?.anchor;
      return anchor ? [[point, anchor] as const] : [];
    }),
  );
}

interface Candidate {
  readonly element: string;
  readonly anchor: Fields;
}

async function candidatesOn(
  archicad: EditedArchicad,
  elements: readonly string[],
): Promise<readonly Candidate[]> {
  if (elements.length === 0) return [];
  const types = await readDetails(archicad, elements, ['type']);
  const polylines = elements.filter((element) => types.get(element)?.type === 'PolyLine');
  const details = polylines.length > 0 ? await readDetails(archicad, polylines, ['details']) : new Map();
  return elements.flatMap((element) => {
    const polyline: unknown = details.get(element)?.details;
    const vertices = isRecord(polyline) ? itemsOf(polyline.coordinates).length : 0;
    const anchors = witnessCandidates(types.get(element)?.type, vertices);
    return anchors.map((anchor) => ({ element, anchor }));
  });
}

const counted = (count: number, name: (inIndex: number) => readonly Fields[]): readonly Fields[] =>
  Array.from({ length: count }, (_, index) => name(index + 1)).flat();

const plain = (inIndex: number) => [{ inIndex }];
const special = (inIndex: number) => [{ inIndex, special: 1 }];
const either = (inIndex: number) => [...plain(inIndex), ...special(inIndex)];

/** Returns the references that the points of an element may have, depending on its type. */
function witnessCandidates(type: unknown, vertices: number): readonly Fields[] {
  switch (type) {
    case 'Wall':
      return [...counted(2, plain), ...counted(12, special)];
    case 'Line':
      return counted(3, plain);
    case 'PolyLine':
      return counted(Math.min(vertices, MAX_VERTICES), plain);
    case 'Arc':
    case 'Circle':
      return [{ inIndex: 0, nodeId: 1 }, { inIndex: -2 }, { inIndex: -1 }];
    case 'Door':
    case 'Window':
      return counted(4, either);
    case 'Column':
    case 'Beam':
    case 'Object':
    case 'Lamp':
    case 'Skylight':
      return counted(8, either);
    default:
      return [];
  }
}

/** Returns the positions of the elements' points. References to points that don't exist are left out. */
async function probe(
  archicad: EditedArchicad,
  candidates: readonly Candidate[],
  near: readonly DimensionPoint[],
): Promise<readonly (Candidate & { readonly at: OpPoint })[]> {
  if (candidates.length === 0) return [];
  const probes = candidates.map(({ element, anchor }) => {
    const [x, y] = near.find((point) => point.element === element)?.at ?? [0, 0];
    const referencePoint = { x: x - 3, y: y - 4 };
    const witnessPoints = [{ ...elementId(element), ...anchor }, { coordinate: referencePoint }];
    return { referencePoint, direction: { x: 1, y: 0 }, witnessPoints };
  });
  const { made } = await createElements(archicad, 'Dimension', probes);
  const held = candidates.flatMap((candidate, index) => {
    const id = made[index]?.id;
    return id ? [{ ...candidate, id }] : [];
  });
  if (held.length === 0) return [];
  const ids = held.map(({ id }) => id);
  try {
    const witnesses = await readWitnesses(archicad, ids);
    return held.flatMap(({ element, anchor }, index) => {
      const at = witnesses[index]?.find((witness) => witness.element === element)?.at;
      return at ? [{ element, anchor, at }] : [];
    });
  } finally {
    await archicad.run({ op: 'ac.delete', ids });
  }
}

/**
 * Creates a dimension that is attached to the elements below its points, so that it follows them. Points that
 * can't be attached stay fixed.
 */
async function createAnchoredDimension(
  archicad: EditedArchicad,
  { linePos, direction, floorIndex, layerIndex, settings: given }: Fields,
  points: readonly DimensionPoint[],
  anchors: Anchors,
): Promise<{ readonly made: Made; readonly warnings: readonly string[] }> {
  const { appearance, ...settings } = fieldsOf(given);
  const make = (isTied: boolean): Promise<Made> =>
    createElement(archicad, 'Dimension', {
      referencePoint: sentPosition(linePos),
      direction: sentPosition(direction),
      witnessPoints: points.map((point) => {
        const anchor = isTied && anchors.get(point);
        return anchor && point.element
          ? { ...elementId(point.element), ...anchor }
          : { coordinate: sentPoint(point.at) };
      }),
      ...(typeof appearance === 'string' && { appearance }),
      ...(!archicad.isWorksheet && floorIndex !== undefined && { floorIndex }),
    });

  const warnings: string[] = [];
  const onElements = points.filter(({ element }) => element !== undefined);
  let tied = points.filter((point) => anchors.has(point));
  let made = await make(tied.length > 0);
  if (tied.length > 0 && !(made.id && (await holds(archicad, made.id, tied)))) {
    if (made.id) await archicad.run({ op: 'ac.delete', ids: [made.id] });
    tied = [];
    made = await make(false);
  }
  if (!made.id) return { made, warnings };
  if (tied.length < onElements.length)
    warnings.push('Some points could not be tied to their elements: they stay fixed.');
  const fields = { ...settings, ...(layerIndex !== undefined && { layerIndex }) };
  if (Object.keys(fields).length > 0) {
    const writing = modifyElements(archicad, 'Dimension', [{ id: made.id, fields }]);
    warnings.push(...(await refusalsOf('Settings', writing)));
  }
  return { made, warnings };
}

/**
 * Whether the dimension is attached to the given points. Archicad may confuse one point of an element with
 * another, and would then measure something else.
 */
async function holds(
  archicad: EditedArchicad,
  id: string,
  points: readonly DimensionPoint[],
): Promise<boolean> {
  const free = new Set((await readWitnesses(archicad, [id]))[0]);
  return points.every(({ at, element }) => {
    const witness = nearest(
      at,
      [...free].filter((each) => each.element === element),
    );
    return witness !== null && free.delete(witness);
  });
}
