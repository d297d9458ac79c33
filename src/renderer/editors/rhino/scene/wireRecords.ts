import { Color, LineSegments, type Material, type Mesh, type Object3D, Vector3 } from 'three';
import { eachInSlices } from '../../../models/eachInSlices';
import { EdgeFinder } from '../../../models/elements/EdgeFinder';
import { isMesh } from '../../../models/loading/isMesh';

export type RhinoWireKind = 'edge' | 'curve' | 'point' | 'text';

export const rhinoWireKinds: readonly RhinoWireKind[] = ['edge', 'curve', 'point', 'text'];

/** The lines of an object as pairs of points, with three numbers per point. */
export interface WireRecord {
  readonly kind: RhinoWireKind;
  readonly positions: Float32Array;
  readonly color: Color;
}

const KINDS: Readonly<Record<string, RhinoWireKind>> = {
  Curve: 'curve',
  Hatch: 'curve',
  Point: 'point',
  PointSet: 'point',
  Annotation: 'text',
  TextDot: 'text',
};

const rhinoWireKindOf = (type: string | null): RhinoWireKind => KINDS[type ?? ''] ?? 'edge';

/**
 * Maximum size of a mesh whose edges are detected, because larger meshes would take too long. Also the maximum
 * number of triangles that are drawn of a mesh without edges.
 */
const MAX_TRIANGLES = 100_000;
const MESH_EDGE_SHADE = 0.35;

interface DrawnObject {
  readonly lines: LineSegments[];
  readonly meshes: Mesh[];
}

/**
 * Reads the lines of every object in a loaded model. For objects without lines, the edges of their meshes are
 * detected. Works in slices, so that the page stays responsive.
 */
export async function readWires(
  root: Object3D,
  signal?: AbortSignal,
): Promise<ReadonlyMap<string, WireRecord>> {
  root.updateWorldMatrix(true, true);
  const objects = new Map<string, DrawnObject>();
  root.traverse((object) => {
    const id = inherited(object, 'id');
    if (id === null) return;
    const known = objects.get(id) ?? { lines: [], meshes: [] };
    if (object instanceof LineSegments) known.lines.push(object);
    else if (isMesh(object)) known.meshes.push(object);
    objects.set(id, known);
  });

  const wires = new Map<string, WireRecord>();
  await eachInSlices(
    [...objects],
    ([id, object]) => {
      const wire = wireOf(object);
      if (wire) wires.set(id, wire);
    },
    signal ? { signal } : {},
  );
  return wires;
}

function wireOf({ lines, meshes }: DrawnObject): WireRecord | null {
  const [first] = lines;
  if (first) {
    return {
      kind: rhinoWireKindOf(inherited(first, 'type')),
      positions: concatenate(lines.map(pointsOf)),
      color: colorOf(first.material) ?? new Color('#444444'),
    };
  }
  const small = meshes.filter((mesh) => triangleCount(mesh) <= MAX_TRIANGLES);
  const edges = concatenate(small.map(edgesOf));
  // Trees, furniture and scans are so smooth that they have no edges.
  const positions = edges.length > 0 ? edges : concatenate(meshes.map(trianglesOf));
  if (positions.length === 0) return null;
  const color = (colorOf(meshes[0]?.material) ?? new Color('#777777')).multiplyScalar(MESH_EDGE_SHADE);
  return { kind: 'edge', positions, color };
}

/** Returns a property of a node or of its nearest ancestor that has one. */
function inherited(object: Object3D, key: 'id' | 'type'): string | null {
  for (let at: Object3D | null = object; at !== null; at = at.parent) {
    const value: unknown = at.userData[key];
    if (typeof value === 'string' && value !== '') return value;
  }
  return null;
}

function colorOf(material: Material | readonly Material[] | undefined): Color | null {
  const [first] = [material ?? []].flat();
  return first && 'color' in first && first.color instanceof Color ? first.color.clone() : null;
}

const triangleCount = ({ geometry }: Mesh) =>
  (geometry.index?.count ?? geometry.getAttribute('position')?.count ?? 0) / 3;

const point = new Vector3();

function pointsOf({ geometry, matrixWorld }: LineSegments): Float32Array {
  const { index } = geometry;
  const source = geometry.getAttribute('position');
  const count = index?.count ?? source.count;
  const positions = new Float32Array((count - (count % 2)) * 3);
  for (let at = 0; at * 3 < positions.length; at += 1) {
    point.fromBufferAttribute(source, index ? index.getX(at) : at);
    point.applyMatrix4(matrixWorld).toArray(positions, at * 3);
  }
  return positions;
}

function edgesOf({ geometry, matrixWorld }: Mesh): Float32Array {
  const source = geometry.getAttribute('position');
  const vertices = new Float32Array(source.count * 3);
  for (let at = 0; at < source.count; at += 1) {
    point.fromBufferAttribute(source, at).applyMatrix4(matrixWorld);
    point.toArray(vertices, at * 3);
  }
  const corners = geometry.index?.array ?? Array.from({ length: source.count }, (_, at) => at);
  const finder = new EdgeFinder();
  finder.find(vertices, Uint32Array.from(corners), {
    bucket: 0,
    vertexStart: 0,
    vertexCount: source.count,
    indexStart: 0,
    indexCount: corners.length - (corners.length % 3),
  });
  return finder.points;
}

/** Returns the sides of the triangles of a mesh. Of a large one, evenly spread triangles stand for the others. */
function trianglesOf(mesh: Mesh): Float32Array {
  const { index } = mesh.geometry;
  const source = mesh.geometry.getAttribute('position');
  const step = Math.max(1, Math.ceil(triangleCount(mesh) / MAX_TRIANGLES));
  const count = Math.floor(Math.floor(triangleCount(mesh)) / step);
  const positions = new Float32Array(count * 18);
  for (let triangle = 0; triangle < count; triangle += 1) {
    for (const [at, corner] of [0, 1, 1, 2, 2, 0].entries()) {
      const vertex = triangle * step * 3 + corner;
      point.fromBufferAttribute(source, index ? index.getX(vertex) : vertex);
      point.applyMatrix4(mesh.matrixWorld).toArray(positions, triangle * 18 + at * 3);
    }
  }
  return positions;
}

export function concatenate(parts: readonly Float32Array[]): Float32Array {
  const [first] = parts;
  if (parts.length === 1 && first) return first;
  const all = new Float32Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}
