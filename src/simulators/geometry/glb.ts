import { surfaceNamed } from '../house/surfaces';
import type { Solid } from './solids';
import { trianglesOf } from './triangles';

export interface GlbElement {
  readonly name: string;
  /** Additional data in the node of the element. */
  readonly extras: Readonly<Record<string, unknown>>;
  readonly solids: readonly Solid[];
}

interface Piece {
  readonly material: number;
  readonly corners: Float32Array;
}

/**
 * Returns a GLB file in metres with Y up. Each element is a node, with one primitive for each of its
 * surfaces.
 */
export function glbFile(elements: readonly GlbElement[]): Buffer {
  const surfaces = [...new Set(elements.flatMap(({ solids }) => solids.map(({ surface }) => surface)))];
  const pieces: Piece[] = [];
  const meshes = elements.map(({ solids }) => {
    const own = surfaces.flatMap((surface, material): readonly Piece[] => {
      const corners = cornersOf(solids.filter((solid) => solid.surface === surface));
      return corners.length > 0 ? [{ material, corners }] : [];
    });
    pieces.push(...own);
    const first = pieces.length - own.length;
    return {
      primitives: own.map(({ material }, index) => ({ attributes: { POSITION: first + index }, material })),
    };
  });
  const bytes = pieces.map(({ corners }) => Buffer.from(corners.buffer));
  let offset = 0;
  const bufferViews = bytes.map(({ length: byteLength }) => {
    offset += byteLength;
    return { buffer: 0, byteOffset: offset - byteLength, byteLength };
  });
  const document = {
    asset: { version: '2.0' },
    scene: 0,
    scenes: [{ nodes: [...elements.keys()] }],
    nodes: elements.map(({ name, extras }, mesh) => ({ name, extras, mesh })),
    meshes,
    materials: surfaces.map((name) => {
      const { red, green, blue, transparency } = surfaceNamed(name);
      return {
        name,
        pbrMetallicRoughness: {
          baseColorFactor: [red, green, blue, 1 - transparency],
          metallicFactor: 0,
          roughnessFactor: 0.9,
        },
        ...(transparency > 0 && { alphaMode: 'BLEND' }),
      };
    }),
    accessors: pieces.map(({ corners }, bufferView) => ({
      bufferView,
      componentType: 5126,
      count: corners.length / 3,
      type: 'VEC3',
      ...boundsOf(corners),
    })),
    bufferViews,
    buffers: [{ byteLength: offset }],
  };
  const json = Buffer.from(JSON.stringify(document));
  const padding = Buffer.alloc((4 - (json.length % 4)) % 4, ' ');
  const numbers = (...values: readonly number[]) => Buffer.from(Uint32Array.from(values).buffer);
  const length = json.length + padding.length;
  return Buffer.concat([
    Buffer.from('glTF'),
    numbers(2, 12 + 8 + length + 8 + offset),
    numbers(length),
    Buffer.from('JSON'),
    json,
    padding,
    numbers(offset),
    Buffer.from('BIN\0'),
    ...bytes,
  ]);
}

function cornersOf(solids: readonly Solid[]): Float32Array {
  const triangles = solids.flatMap(trianglesOf);
  const values = new Float32Array(triangles.length * 9);
  let position = 0;
  for (const triangle of triangles) {
    for (const { x, y, z } of triangle) {
      values[position] = x;
      values[position + 1] = z;
      values[position + 2] = -y;
      position += 3;
    }
  }
  return values;
}

function boundsOf(corners: Float32Array) {
  const axes = [0, 1, 2].map((axis) => {
    let least = Infinity;
    let most = -Infinity;
    for (let at = axis; at < corners.length; at += 3) {
      const value = corners[at] ?? 0;
      if (value < least) least = value;
      if (value > most) most = value;
    }
    return { least, most };
  });
  return { min: axes.map(({ least }) => least), max: axes.map(({ most }) => most) };
}
