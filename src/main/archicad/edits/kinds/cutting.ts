import type {
  ArchicadOp,
  GeometryCommand,
  OpLine,
  OpPoint,
} from '../../../../shared/cad/archicad/operations';
import type { PlanRing } from '../../../../shared/cad/plan';
import {
  arcEndAfter,
  ellipseArcPoints,
  expandArcs,
  polylineWithArcs,
} from '../../../../shared/geometry/arcs';
import { pointSegmentDistance } from '../../../../shared/geometry/rings';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, filledOr, itemsOf, numberOr } from '../../../../shared/read';
import { elementGuids, elementsOf } from '../../bridge';
import { arcsOf, pointOf, ringOf } from '../../values';
import { errorMessage, exactPoint, perIdOutcome, readDetails, sentPoint, uniqueIds } from '../replies';
import { geometryOf, readWallOpenings, undoesCut } from '../undo/geometrySnapshots';
import { modifyElements } from './elementTypes';
import type { EditedArchicad, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

export type GeometryOp<Command extends GeometryCommand['command'] = GeometryCommand['command']> = Extract<
  ArchicadOp<'ac.geom'>,
  { readonly command: Command }
>;

export const sentLine = ([from, to]: OpLine) => ({
  begCoordinate: sentPoint(from),
  endCoordinate: sentPoint(to),
});

interface CutElement {
  readonly id: string;
  /** GUIDs of the pieces, usually including the element's own. Empty if the element was not cut. */
  readonly pieces: readonly string[];
  /** The reason if there are no pieces. */
  readonly refusal: string;
}

async function cutElements(
  archicad: EditedArchicad,
  ids: readonly string[],
  line: OpLine,
): Promise<readonly CutElement[]> {
  const parameters = { elements: elementsOf(ids), splitLine: sentLine(line) };
  const entries = itemsOf((await archicad.tapir('SplitElements', parameters)).piecesOfElements);
  return ids.map((id, index) => {
    const entry = entries[index];
    const pieces = isRecord(entry) ? elementGuids(entry.elements) : [];
    return { id, pieces, refusal: errorMessage(entry, 'The split line does not cross it') };
  });
}

export async function split(
  archicad: EditedArchicad,
  { ids, line }: GeometryOp<'split'>,
): Promise<Partial<OpResult>> {
  const elements = await cutElements(archicad, ids, line);
  const cut = elements.filter(({ pieces }) => pieces.length > 0);
  return {
    ok: cut.map(({ id }) => id),
    failed: elements
      .filter(({ pieces }) => pieces.length === 0)
      .map(({ id, refusal }) => ({ id, message: refusal })),
    created: cut.flatMap(({ id, pieces }) => pieces.filter((piece) => piece !== id)),
    originalGone: cut.some(({ id, pieces }) => !pieces.includes(id)),
  };
}

export async function insertWallNode(
  archicad: EditedArchicad,
  { ids: [id = ''], line, at }: GeometryOp<'wallNode'>,
): Promise<Partial<OpResult>> {
  const [element] = await cutElements(archicad, [id], line);
  if (!element || element.pieces.length < 2) return { failed: [{ id, message: element?.refusal ?? '' }] };
  const { pieces } = element;
  const entries = await readDetails(archicad, pieces);
  const changes = pieces.flatMap((piece) => {
    const end = endAtCut(entries.get(piece)?.details, line);
    return end ? [{ id: piece, fields: { [end]: sentPoint(at) } }] : [];
  });
  const type = filledOr(entries.get(pieces[0] ?? '')?.type, 'Wall');
  const { failed } = await modifyElements(archicad, type, changes);
  return {
    ok: [id],
    created: pieces.filter((piece) => piece !== id),
    originalGone: !pieces.includes(id),
    warnings: failed.map(({ message }) => `The new node did not move: ${message}`),
  };
}

/** Returns which end of a piece the cut has created. */
function endAtCut(details: unknown, [from, to]: OpLine): 'begCoordinate' | 'endCoordinate' | null {
  const { begCoordinate, endCoordinate } = fieldsOf(details);
  const begin = exactPoint(begCoordinate);
  const end = exactPoint(endCoordinate);
  if (!begin || !end) return null;
  const away = ([x, y]: OpPoint) =>
    Math.abs((to[0] - from[0]) * (y - from[1]) - (to[1] - from[1]) * (x - from[0]));
  return away(begin) <= away(end) ? 'begCoordinate' : 'endCoordinate';
}

export async function trim(
  archicad: EditedArchicad,
  { ids: [id = ''], cuts, at }: GeometryOp<'trim'>,
): Promise<Partial<OpResult>> {
  let pieces: readonly string[] = [id];
  for (const line of cuts) {
    const cut = await cutElements(archicad, pieces, line);
    pieces = uniqueIds(cut.flatMap((piece) => (piece.pieces.length > 0 ? piece.pieces : [piece.id])));
  }
  const entries = await readDetails(archicad, pieces);
  const clicked = nearestPiece(pieces, entries, at) ?? id;
  const [heir] = pieces.filter((piece) => piece !== clicked);
  if (heir === undefined) {
    return { failed: [{ id, message: 'Nothing crosses it there to trim to' }] };
  }
  // Other data refers to the element by its id, so the element should remain. It gets the geometry of another
  // piece, which is deleted instead.
  const staysItself = clicked === id && (await takePlace(archicad, id, entries.get(heir), pieces));
  const unwanted = staysItself ? heir : clicked;
  const reply = await archicad.tapir('DeleteElements', { elements: elementsOf([unwanted]) });
  const { ok: deleted, failed } = perIdOutcome(reply, [unwanted]);
  const left = pieces.filter((piece) => !deleted.includes(piece));
  const isGone = !left.includes(id);
  return {
    ok: [id],
    failed: failed.map(({ message }) => ({ id, message })),
    created: left.filter((piece) => piece !== id),
    replaced: isGone ? [[id, heir]] : [],
    originalGone: isGone,
  };
}

/**
 * Copies the geometry of a piece to the element. Returns false if the element would lose data, or if Archicad
 * refuses.
 */
async function takePlace(
  archicad: EditedArchicad,
  id: string,
  entry: Fields | undefined,
  pieces: readonly string[],
): Promise<boolean> {
  const geometry = geometryOf(entry);
  if (!geometry || !undoesCut(geometry)) return false;
  const { type, fields } = geometry;
  // Doors and windows stay in the piece that contains them, and would be deleted with it.
  if (type === 'Wall' && (await haveOpenings(archicad, pieces))) return false;
  return (await modifyElements(archicad, type, [{ id, fields }])).failed.length === 0;
}

async function haveOpenings(archicad: EditedArchicad, walls: readonly string[]): Promise<boolean> {
  const openings = await readWallOpenings(archicad, walls).catch(() => null);
  return !openings || [...openings.values()].some((own) => own.length > 0);
}

function nearestPiece(
  pieces: readonly string[],
  entries: ReadonlyMap<string, Fields>,
  [x, y]: OpPoint,
): string | undefined {
  const distances = pieces.map((piece) => distanceToElementPath({ x, y }, entries.get(piece)?.details));
  return pieces[distances.indexOf(Math.min(...distances))];
}

/** Returns infinity for elements that don't follow a line. */
function distanceToElementPath(point: PlanRing[number], details: unknown): number {
  const path = isRecord(details) ? elementPath(details) : [];
  return path.reduce(
    (least, to, index) => Math.min(least, pointSegmentDistance(point, path[index - 1] ?? to, to)),
    Infinity,
  );
}

function elementPath(details: Fields): PlanRing {
  const begin = pointOf(details.begCoordinate);
  const end = pointOf(details.endCoordinate);
  if (begin && end) return polylineWithArcs([begin, end], [numberOr(details.arcAngle, 0)], false);
  const origin = pointOf(details.origin);
  const radius = numberOr(details.radius, null);
  if (!origin || radius === null) return expandArcs(ringOf(details.coordinates), arcsOf(details.arcs), false);
  const from = numberOr(details.begAngle, 0);
  const to = arcEndAfter(from, numberOr(details.endAngle, from + 2 * Math.PI));
  return ellipseArcPoints(origin, radius, numberOr(details.ratio, 1), numberOr(details.angle, 0), from, to);
}
