import { Color, LineSegments, type Material, type Mesh, type Object3D, Vector3 } from 'three';
import { EdgeFinder } from '../../../models/elements/EdgeFinder';
import { isMesh } from '../../../models/loading/isMesh';

export type RhinoWireKind = 'edge' | 'curve' | 'point' | 'text';

export const rhinoWireKinds: readonly RhinoWireKind[] = ['edge', 'curve', 'point', 'text'];

/** The lines of one object, as they are drawn: two points each, three numbers a point. */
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

/** To look for the edges of larger meshes takes too long. */
const MOST_TRIANGLES = 100_000;
const MESH_EDGE_SHADE = 0.35;

interface LinesOfObject {
  /** It tells the kind and the colour of all. */
  readonly first: LineSegments;
  readonly parts: Float32Array[];
}

/** The lines of every object in a loaded model; those without any get the edges of their meshes. */
export function readWires(root: Object3D, scale = 1): ReadonlyMap<string, WireRecord> {
  root.updateWorldMatrix(true, true);
  const lines = new Map<string, LinesOfObject>();
  const meshes = new Map<string, Mesh[]>();
  root.traverse((object) => {
    const id = inherited(object, 'id');
    if (id === null) return;
    if (object instanceof LineSegments) {
      const known: LinesOfObject = lines.get(id) ?? { first: object, parts: [] };
      known.parts.push(pointsOf(object, scale));
      lines.set(id, known);
    } else if (isMesh(object)) meshes.set(id, [...(meshes.get(id) ?? []), object]);
  });

  const wires = new Map<string, WireRecord>();
  for (const [id, { first, parts }] of lines) {
    const kind = rhinoWireKindOf(inherited(first, 'type'));
    wires.set(id, { kind, positions: joined(parts), color: colorOf(first.material) ?? new Color('#444444') });
  }
  for (const [id, all] of meshes) {
    if (lines.has(id)) continue;
    const small = all.filter((mesh) => triangleCount(mesh) <= MOST_TRIANGLES);
    const positions = joined(small.map((mesh) => edgesOf(mesh, scale)));
    if (positions.length === 0) continue;
    const color = (colorOf(small[0]?.material) ?? new Color('#777777')).multiplyScalar(MESH_EDGE_SHADE);
    wires.set(id, { kind: 'edge', positions, color });
  }
  return wires;
}

/** What the node or the nearest one above it says of itself. */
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

function pointsOf({ geometry, matrixWorld }: LineSegments, scale: number): Float32Array {
  const { index } = geometry;
  const source = geometry.getAttribute('position');
  const count = index?.count ?? source.count;
  const positions = new Float32Array((count - (count % 2)) * 3);
  for (let at = 0; at * 3 < positions.length; at += 1) {
    point.fromBufferAttribute(source, index ? index.getX(at) : at);
    point
      .applyMatrix4(matrixWorld)
      .multiplyScalar(scale)
      .toArray(positions, at * 3);
  }
  return positions;
}

function edgesOf({ geometry, matrixWorld }: Mesh, scale: number): Float32Array {
  const source = geometry.getAttribute('position');
  const vertices = new Float32Array(source.count * 3);
  for (let at = 0; at < source.count; at += 1) {
    point.fromBufferAttribute(source, at).applyMatrix4(matrixWorld).multiplyScalar(scale);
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

export function joined(parts: readonly Float32Array[]): Float32Array {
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
