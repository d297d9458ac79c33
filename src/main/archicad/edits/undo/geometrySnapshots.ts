import type { OpLine } from '../../../../shared/cad/archicad/operations';
import { isRecord } from '../../../../shared/isRecord';
import { numberOr, recordsOf, textOr } from '../../../../shared/read';
import { geometrySnapshotFields, writablePolygon } from '../kinds/elementTypes';
import type { EditedArchicad } from '../kinds/operationKind';
import { exactPoint, ifRefused, readConnected, readDetails } from '../replies';

type Fields = Readonly<Record<string, unknown>>;

/** Type and geometry of an element, in a form that can be written back. */
export interface GeometrySnapshot {
  readonly type: string;
  readonly fields: Fields;
}

/**
 * Returns the geometry of the elements, keyed by the given ids, or null if one of them could not be restored.
 */
export async function snapshotGeometry(
  archicad: EditedArchicad,
  ids: readonly string[],
): Promise<ReadonlyMap<string, GeometrySnapshot> | null> {
  const entries = await readDetails(archicad, ids);
  const all = new Map<string, GeometrySnapshot>();
  for (const id of ids) {
    const snapshot = geometryOf(entries.get(id));
    if (!snapshot) return null;
    all.set(id, snapshot);
  }
  return all;
}

/**
 * Defaults for fields that Archicad omits for an element without holes or curves. Writing them back removes
 * the first hole or curve that an edit has added.
 */
const LEFT_OUT: Fields = { holes: [], arcs: [], polygonArcs: [], arcAngle: 0 };

/** Returns the geometry in an element's entry of `readDetails`, or null if it can't be written back. */
export function geometryOf(entry: Fields | undefined): GeometrySnapshot | null {
  const type = textOr(entry?.type, '');
  const details = isRecord(entry?.details) ? entry.details : {};
  const names = geometrySnapshotFields[type] ?? [];
  if (names.length === 0 || Object.keys(details).length === 0) return null;
  const all: Fields = { ...LEFT_OUT, ...details };
  const present = names.filter((name) => all[name] !== undefined);
  const fields = Object.fromEntries(present.map((name) => [name, all[name]]));
  return { type, fields: writableGeometry(type, details, fields) };
}

function writableGeometry(type: string, details: Fields, fields: Fields): Fields {
  if (type === 'Arc' && details.isWhole === true) {
    const { begAngle, endAngle, ...circle } = fields;
    return circle;
  }
  if (type !== 'Spline') return writablePolygon(type, fields);
  const { bezierDirections, ...spline } = fields;
  if (details.autoSmooth !== false || !Array.isArray(bezierDirections)) return spline;
  return {
    ...spline,
    bezierDirections: recordsOf(bezierDirections).map((direction) => ({
      lenPrev: direction.lenPrev ?? direction.previousLength,
      lenNext: direction.lenNext ?? direction.nextLength,
      dirAng: direction.dirAng ?? direction.angle,
    })),
  };
}

/**
 * Whether writing this geometry to a piece restores the original element. The outline of a mesh can't be
 * written, and a circle that was cut remains an arc.
 */
export function undoesCut({ type, fields }: GeometrySnapshot): boolean {
  return type !== 'Mesh' && type !== 'Circle' && !(type === 'Arc' && fields.begAngle === undefined);
}

/** Returns the doors and windows of each wall. */
export async function readWallOpenings(
  archicad: EditedArchicad,
  walls: readonly string[],
): Promise<ReadonlyMap<string, readonly string[]>> {
  const doors = await readConnected(archicad, walls, 'Door');
  const windows = await readConnected(archicad, walls, 'Window');
  return new Map(walls.map((id) => [id, [...(doors.get(id) ?? []), ...(windows.get(id) ?? [])]]));
}

/** Whether undoing a split would lose doors or windows, because they move to a piece that is then deleted. */
export async function openingsBeyondSplit(
  archicad: EditedArchicad,
  snapshots: ReadonlyMap<string, GeometrySnapshot>,
  line: OpLine,
): Promise<boolean> {
  const walls = [...snapshots].filter(([, { type }]) => type === 'Wall');
  const openings = await readWallOpenings(
    archicad,
    walls.map(([id]) => id),
  );
  const all = [...openings.values()].flat();
  if (all.length === 0) return false;
  const entries = await readDetails(archicad, all, ['details']);
  return walls.some(([id, { fields }]) => {
    const own = openings.get(id) ?? [];
    if (own.length === 0) return false;
    const kept = lengthKept(fields, line);
    return own.some((opening) => {
      const details = entries.get(opening)?.details;
      const offset = isRecord(details) ? numberOr(details.centerOffset, Infinity) : Infinity;
      return offset > kept - 1e-6;
    });
  });
}

/**
 * Returns the length of a wall, from its start, that remains after a split. This is infinite if the line is
 * parallel to the wall, and negative if the length is unknown.
 */
function lengthKept({ begCoordinate, endCoordinate, arcAngle }: Fields, [from, to]: OpLine): number {
  const begin = exactPoint(begCoordinate);
  const end = exactPoint(endCoordinate);
  if (!begin || !end || numberOr(arcAngle, 0) !== 0) return -Infinity;
  const dx = end[0] - begin[0];
  const dy = end[1] - begin[1];
  const mx = to[0] - from[0];
  const my = to[1] - from[1];
  const cross = dx * my - dy * mx;
  if (Math.abs(cross) < 1e-12) return Infinity;
  return (((from[0] - begin[0]) * my - (from[1] - begin[1]) * mx) / cross) * Math.hypot(dx, dy);
}

/** Whether undoing a trim might lose doors or windows. A trim may remove any piece, so all of them count. */
export async function trimTouchesOpenings(
  archicad: EditedArchicad,
  ids: readonly string[],
): Promise<boolean> {
  for (const type of ['Door', 'Window'] as const) {
    // Archicad refuses this request for some types of elements.
    const connected = await readConnected(archicad, ids, type).catch(ifRefused(null));
    if (connected && [...connected.values()].some((openings) => openings.length > 0)) return true;
  }
  return false;
}
