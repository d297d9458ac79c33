import { open } from 'node:fs/promises';
import type { RhinoPoint } from '../../../shared/cad/rhino/document';
import { MAX_DRAWN_DISTANCE_M } from '../../../shared/cad/rhino/glb';
import { fieldsOf, numberOr } from '../../../shared/read';
import { rhinoPointOf } from '../answers/document';
import { type Bounds, mainBounds } from '../reader/transforms';

type Fields = Readonly<Record<string, unknown>>;

/** Length of the header of a GLB file and of its first chunk, in bytes. */
const HEADER = 20;
const JSON_LENGTH = 12;

/**
 * Returns the origin with which Rhino should export a model again, in the unit of the document, or null if the
 * exported model is near enough to its origin. Rhino chooses the middle of all objects, which one object left
 * far away moves.
 */
export async function betterOrigin(glb: string): Promise<RhinoPoint | null> {
  const { scenes, nodes, meshes, accessors } = await readGlbJson(glb);
  const extras = fieldsOf(fieldsOf(listOf(scenes)[0]).extras);
  const scale = numberOr(extras.unit_scale_m, 0);
  if (scale <= 0 || !Array.isArray(extras.origin)) return null;
  // The boxes of shapes that their node moves would have to be moved, too.
  const isMoved = listOf(nodes).some((node) =>
    ['matrix', 'translation', 'rotation', 'scale'].some((name) => name in fieldsOf(node)),
  );
  if (isMoved) return null;

  const boxes = listOf(accessors).map((accessor): Bounds | null => {
    const { min, max } = fieldsOf(accessor);
    return Array.isArray(min) && Array.isArray(max) ? [rhinoPointOf(min), rhinoPointOf(max)] : null;
  });
  const main = mainBounds(
    listOf(meshes).flatMap((mesh) =>
      listOf(fieldsOf(mesh).primitives).map((primitive) => {
        const position = numberOr(fieldsOf(fieldsOf(primitive).attributes).POSITION, -1);
        return boxes[position] ?? null;
      }),
    ),
  );
  if (!main) return null;
  const [min, max] = main;
  const [right, up, back] = [0, 1, 2].map((axis) => ((min[axis] ?? 0) + (max[axis] ?? 0)) / 2);
  const middle = [right ?? 0, -(back ?? 0), up ?? 0] as const;
  if (middle.every((value) => Math.abs(value) <= MAX_DRAWN_DISTANCE_M)) return null;
  const [x, y, z] = rhinoPointOf(extras.origin);
  return [
    Math.round(x + middle[0] / scale),
    Math.round(y + middle[1] / scale),
    Math.round(z + middle[2] / scale),
  ];
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Reads the description of a GLB file without its geometry. */
async function readGlbJson(path: string): Promise<Fields> {
  const file = await open(path);
  try {
    const header = Buffer.alloc(HEADER);
    await file.read(header, 0, HEADER, 0);
    const { size } = await file.stat();
    const json = Buffer.alloc(Math.min(header.readUInt32LE(JSON_LENGTH), size - HEADER));
    await file.read(json, 0, json.length, HEADER);
    return fieldsOf(JSON.parse(json.toString('utf8')));
  } finally {
    await file.close();
  }
}
