import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { SurfaceBox } from '../../../../shared/cad/archicad/surfaces';
import { roundTo } from '../../../../shared/geometry/roundTo';
import { isRecord } from '../../../../shared/isRecord';
import { fieldsOf, itemsOf, numberOr, recordsOf } from '../../../../shared/read';
import { elementGuids, elementsOf } from '../../bridge';

/**
 * A plane with its surface. The plane contains all points p for which normal · p = offset, in metres, with
 * the Z axis pointing up.
 */
interface PaintedPlane {
  readonly surface: string;
  readonly normal: Point;
  readonly offset: number;
}

/** An element, and the surfaces of the planes that its faces lie on. */
export interface PaintedFace {
  readonly guid: string;
  readonly box: SurfaceBox;
  readonly planes: readonly PaintedPlane[];
}

type Point = readonly [x: number, y: number, z: number];

/** Runs a command of the add-on in one Archicad. */
export type AddOnCall = (
  name: string,
  parameters?: Readonly<Record<string, unknown>>,
) => Promise<Readonly<Record<string, unknown>>>;

const TYPES = ['Wall', 'Slab', 'Roof', 'Beam', 'Column', 'Mesh', 'Shell'];
const MAX_ELEMENTS = 10_000;
const ELEMENTS_A_CALL = 100;
/** Time limit in ms. After it, the model is shown with the faces that were read so far. */
const BUDGET_MS = 60_000;

/** Reads the surface of each face from Archicad. The exported model only has one surface for each element. */
export async function readPaintedFaces(
  call: AddOnCall,
  /** Names of the surfaces, keyed by GUID. */
  surfaceNames: ReadonlyMap<string, string>,
): Promise<readonly PaintedFace[]> {
  // The time limit includes the lists, because an Archicad that hangs would delay each of them by a minute.
  const end = Date.now() + BUDGET_MS;
  const guids: string[] = [];
  for (const elementType of TYPES) {
    if (Date.now() >= end) break;
    const { elements } = await call('GetElementsByType', { elementType }).catch(() => ({ elements: [] }));
    guids.push(...elementGuids(elements).slice(0, MAX_ELEMENTS - guids.length));
  }
  const faces: PaintedFace[] = [];
  const failures: unknown[] = [];
  for (let start = 0; start < guids.length && Date.now() < end; start += ELEMENTS_A_CALL) {
    const batch = guids.slice(start, start + ELEMENTS_A_CALL);
    try {
      const { geometries3D } = await call('Get3DGeometryOfElements', { elements: elementsOf(batch) });
      for (const [index, geometry] of itemsOf(geometries3D).entries()) {
        const guid = batch[index];
        const face = guid !== undefined && isRecord(geometry) && facesOf(guid, geometry.bodies, surfaceNames);
        if (face) faces.push(face);
      }
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length > 0) {
    console.warn('[archicad] painted faces not read', `${failures.length} times`, failures[0]);
  }
  return faces;
}

interface FacePlane {
  readonly normal: Point;
  readonly offset: number;
  /** Twice the area that each surface covers on this plane, keyed by the surface's name. */
  readonly areas: Map<string, number>;
}

function facesOf(
  guid: string,
  bodies: unknown,
  surfaceNames: ReadonlyMap<string, string>,
): PaintedFace | null {
  const corners: Point[] = [];
  const planes = new Map<string, FacePlane>();
  for (const { vertices, polygons } of recordsOf(bodies)) {
    const points = itemsOf(vertices).map(pointOf);
    for (const point of points) corners.push(point);
    for (const { surfaceId, vertexIds } of recordsOf(polygons)) {
      const surface = surfaceNames.get(guidOf(surfaceId) ?? '');
      const ring = itemsOf(vertexIds).flatMap((id) => {
        const point = points[Number(id)];
        return point ? [point] : [];
      });
      if (surface !== undefined && ring.length >= 3) addFace(planes, ring, surface);
    }
  }
  if (planes.size === 0) return null;
  return {
    guid,
    box: boxOf(corners),
    planes: [...planes.values()].map(({ normal, offset, areas }) => ({
      surface: largestOf(areas),
      normal,
      offset,
    })),
  };
}

function addFace(planes: Map<string, FacePlane>, ring: readonly Point[], surface: string): void {
  let nx = 0;
  let ny = 0;
  let nz = 0;
  for (const [at, [xi, yi, zi]] of ring.entries()) {
    const [xj, yj, zj] = ring[(at + 1) % ring.length] ?? [xi, yi, zi];
    nx += (yi - yj) * (zi + zj);
    ny += (zi - zj) * (xi + xj);
    nz += (xi - xj) * (yi + yj);
  }
  const area = Math.hypot(nx, ny, nz);
  if (area < 1e-9) return;
  const normal: Point = [roundTo(nx / area, 4), roundTo(ny / area, 4), roundTo(nz / area, 4)];
  const [x, y, z] = ring[0] ?? normal;
  const offset = roundTo(normal[0] * x + normal[1] * y + normal[2] * z, 4);
  // `toFixed` is not used here, because it returns "-0.000" for values just below zero.
  const key = [...normal, roundTo(offset, 3)].join();
  const plane = planes.get(key) ?? { normal, offset, areas: new Map<string, number>() };
  plane.areas.set(surface, (plane.areas.get(surface) ?? 0) + area);
  planes.set(key, plane);
}

/** Returns the surface with the largest area. If several have the same area, the first one counts. */
function largestOf(areas: ReadonlyMap<string, number>): string {
  const [first = ['', 0] as const, ...others] = areas;
  return others.reduce((best, one) => (one[1] > best[1] ? one : best), first)[0];
}

function boxOf(points: readonly Point[]): SurfaceBox {
  const box: [...SurfaceBox] = [Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity];
  for (const [x, y, z] of points) {
    box[0] = Math.min(box[0], x);
    box[1] = Math.min(box[1], y);
    box[2] = Math.min(box[2], z);
    box[3] = Math.max(box[3], x);
    box[4] = Math.max(box[4], y);
    box[5] = Math.max(box[5], z);
  }
  const [minX, minY, minZ, maxX, maxY, maxZ] = box;
  const round = (value: number) => roundTo(value, 4);
  return [round(minX), round(minY), round(minZ), round(maxX), round(maxY), round(maxZ)];
}

function pointOf(value: unknown): Point {
  const { x, y, z } = fieldsOf(value);
  return [numberOr(x, 0), numberOr(y, 0), numberOr(z, 0)];
}
