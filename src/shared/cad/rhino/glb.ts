import type { RhinoColor, RhinoPoint } from './document';

/**
 * Position of a document's 3D model: the origin is subtracted from each point, and the result is scaled to
 * metres.
 */
export interface RhinoModelFrame {
  /** Length of one model unit in metres. */
  readonly scale: number;
  readonly origin: RhinoPoint;
}

/** Red, green, blue and opacity, from 0 to 1. */
export type GlbColor = readonly [red: number, green: number, blue: number, alpha: number];

export interface RhinoModelMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array | null;
  readonly indices: Uint32Array;
  readonly color: GlbColor;
}

/** Separate line segments with two points each. */
export interface RhinoModelLines {
  readonly positions: Float32Array;
  readonly color: GlbColor;
}

/** One object in the coordinates of the viewer: metres, with Y up. */
export interface RhinoModelNode {
  readonly id: string;
  readonly extras: {
    readonly id: string;
    readonly name: string;
    /** Full path of the layer. */
    readonly layer: string;
    readonly layer_id: string;
    readonly type: string;
    readonly hidden: boolean;
  };
  readonly meshes: readonly RhinoModelMesh[];
  readonly lines: readonly RhinoModelLines[];
}

export interface RhinoSceneExtras {
  readonly units: string;
  readonly unit_scale_m: number;
  readonly origin: RhinoPoint;
}

/**
 * Distance from the origin, in model units, beyond which rounding to single precision would become visible.
 * The model is then moved to the origin.
 */
const FAR = 100_000;

/**
 * Distance in metres from the viewer's origin beyond which shapes become visibly coarse, also in documents whose
 * unit is longer than a millimetre.
 */
export const MAX_DRAWN_DISTANCE_M = 5000;

/**
 * Returns the position of a model with these bounds as Rhino's plug-in chooses it. `maxDistance` is the maximum
 * distance in metres for which a model isn't moved.
 */
export function rhinoFrameAround(
  bounds: readonly [min: RhinoPoint, max: RhinoPoint] | null,
  scale: number,
  maxDistance = Infinity,
): RhinoModelFrame {
  const [min, max] = bounds ?? [
    [0, 0, 0],
    [0, 0, 0],
  ];
  const center = [(min[0] + max[0]) / 2, (min[1] + max[1]) / 2, (min[2] + max[2]) / 2] as const;
  const isNear = center.every((value) => Math.abs(value) < FAR && Math.abs(value) * scale <= maxDistance);
  const [x, y, z] = center;
  return { scale, origin: isNear ? [0, 0, 0] : [Math.round(x), Math.round(y), Math.round(z)] };
}

export function rhinoViewerPoint(
  { scale, origin }: RhinoModelFrame,
  x: number,
  y: number,
  z: number,
): RhinoPoint {
  return [(x - origin[0]) * scale, (z - origin[2]) * scale, -(y - origin[1]) * scale];
}

const UNCOLORED: RhinoColor = [200, 203, 210];
const EDGE_SHADE = 0.35;

const shown = ([red, green, blue]: RhinoColor): GlbColor => [red / 255, green / 255, blue / 255, 1];

/**
 * Returns the colours of faces, of their edges, and of other lines. New objects are black, which would hide
 * the shape of solids, so their faces are drawn in grey.
 */
export function rhinoDisplayColors(color: RhinoColor) {
  const faces = shown(color.every((part) => part === 0) ? UNCOLORED : color);
  const [red, green, blue] = faces;
  const edges: GlbColor = [red * EDGE_SHADE, green * EDGE_SHADE, blue * EDGE_SHADE, 1];
  return { faces, edges, lines: shown(color) };
}

const FLOATS = 5126;
const INTEGERS = 5125;
const VERTICES = 34_962;
const INDICES = 34_963;
const TRIANGLES = 4;
const LINES = 1;

/** Writes a GLB file with one node for each object that has something to draw. */
export function writeRhinoGlb(nodes: readonly RhinoModelNode[], extras: RhinoSceneExtras): Uint8Array {
  // Readers spend time on each buffer view, so all vectors share one view and all triangle indices another.
  const vectors = new ByteRow();
  const corners = new ByteRow();
  const accessors: object[] = [];
  const materials: object[] = [];
  const materialOf = new Map<string, number>();

  const addVectors = (array: Float32Array, more = {}) =>
    accessors.push({
      bufferView: 0,
      byteOffset: vectors.add(array),
      componentType: FLOATS,
      count: array.length / 3,
      type: 'VEC3',
      ...more,
    }) - 1;
  const addCorners = (array: Uint32Array) =>
    accessors.push({
      bufferView: 1,
      byteOffset: corners.add(array),
      componentType: INTEGERS,
      count: array.length,
      type: 'SCALAR',
    }) - 1;
  const material = (color: GlbColor) => {
    const key = color.map((part) => part.toFixed(3)).join();
    const known = materialOf.get(key);
    if (known !== undefined) return known;
    const pbrMetallicRoughness = { baseColorFactor: color, metallicFactor: 0, roughnessFactor: 0.8 };
    materialOf.set(key, materials.length);
    return materials.push({ pbrMetallicRoughness, doubleSided: true }) - 1;
  };

  const drawn = nodes.filter(({ meshes, lines }) => meshes.length + lines.length > 0);
  const meshes = drawn.map((node) => ({
    primitives: [
      ...node.meshes.map(({ positions, normals, indices, color }) => ({
        attributes: {
          POSITION: addVectors(positions, boundsOf(positions)),
          ...(normals && { NORMAL: addVectors(normals) }),
        },
        indices: addCorners(indices),
        material: material(color),
        mode: TRIANGLES,
      })),
      ...node.lines.map(({ positions, color }) => ({
        attributes: { POSITION: addVectors(positions, boundsOf(positions)) },
        material: material(color),
        mode: LINES,
      })),
    ],
  }));
  const byteLength = vectors.byteLength + corners.byteLength;
  const bufferViews = [
    { buffer: 0, byteLength: vectors.byteLength, byteStride: 12, target: VERTICES },
    { buffer: 0, byteOffset: vectors.byteLength, byteLength: corners.byteLength, target: INDICES },
  ].filter((view) => view.byteLength > 0);
  const json = JSON.stringify({
    asset: { version: '2.0', generator: 'Dolva rhinoFile' },
    scene: 0,
    scenes: [{ nodes: [...drawn.keys()], extras }],
    nodes: drawn.map(({ id, extras: own }, mesh) => ({ name: id, mesh, extras: own })),
    // The glTF format doesn't allow empty lists.
    ...(drawn.length > 0 && { meshes, materials, accessors, bufferViews, buffers: [{ byteLength }] }),
  });
  return joined(json, [...vectors.arrays, ...corners.arrays], byteLength);
}

/** Arrays stored one after the other. All of them hold 4-byte numbers, so each is aligned correctly. */
class ByteRow {
  readonly arrays: (Float32Array | Uint32Array)[] = [];
  byteLength = 0;

  /** Appends an array and returns its byte offset. */
  add(array: Float32Array | Uint32Array): number {
    const start = this.byteLength;
    this.arrays.push(array);
    this.byteLength += array.byteLength;
    return start;
  }
}

const HEADER = 12;
const CHUNK_HEADER = 8;
const SPACE = 0x20;

function joined(json: string, arrays: readonly (Float32Array | Uint32Array)[], byteLength: number) {
  const text = new TextEncoder().encode(json);
  const length = Math.ceil(text.length / 4) * 4;
  const binary = HEADER + CHUNK_HEADER + length;
  const file = new Uint8Array(binary + (byteLength > 0 ? CHUNK_HEADER + byteLength : 0));
  const numbers = new DataView(file.buffer);
  const write = (offset: number, ...values: readonly number[]) => {
    for (const [index, value] of values.entries()) numbers.setUint32(offset + 4 * index, value, true);
  };
  write(0, 0x46546c67, 2, file.length, length, 0x4e4f534a);
  file.fill(SPACE, HEADER + CHUNK_HEADER, binary);
  file.set(text, HEADER + CHUNK_HEADER);
  if (byteLength === 0) return file;
  write(binary, byteLength, 0x004e4942);
  let offset = binary + CHUNK_HEADER;
  for (const array of arrays) {
    file.set(new Uint8Array(array.buffer, array.byteOffset, array.byteLength), offset);
    offset += array.byteLength;
  }
  return file;
}

function boundsOf(positions: Float32Array) {
  const min = [Infinity, Infinity, Infinity];
  const max = [-Infinity, -Infinity, -Infinity];
  for (let index = 0; index < positions.length; index += 1) {
    const value = positions[index] ?? 0;
    const axis = index % 3;
    if (value < (min[axis] ?? 0)) min[axis] = value;
    if (value > (max[axis] ?? 0)) max[axis] = value;
  }
  return { min, max };
}
