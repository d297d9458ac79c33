import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { crc32 } from 'node:zlib';
import loadLibrary, { type Brep, type GeometryBase, type ObjectAttributes, type RhinoModule } from 'rhino3dm';
import type { RhinoPoint } from '../../shared/cad/rhino/document';
import { Refusal } from '../frame/bridge';
import { signedArea } from '../geometry/points';
import { combined, type Matrix, moved, translation } from './matrix';
import { drawingIn } from './records';
import { type Drawing, drawingOf, type Shape } from './shapes';
import { emptyState, type State, type Thing } from './state';

/**
 * Last bytes of a file that the simulator has written. Before them are the document's state and its length.
 */
const MARK = Buffer.from('simulated by Dolva');

let library: Promise<RhinoModule> | undefined;

/** Reads the state that was saved in a file. Returns null if another program wrote the file. */
export function readDocumentFile(path: string): State | null {
  const file = readFileSync(path);
  const end = file.length - MARK.length - 4;
  if (end < 0 || !file.subarray(end + 4).equals(MARK)) return null;
  const state = JSON.parse(file.toString('utf8', end - file.readUInt32LE(end), end));
  // Files of earlier versions lack newer fields.
  return { ...emptyState, ...state, objects: new Map(state.objects) };
}

/** Files that were already created, keyed by their state. Most tests start with the same house. */
const written = new WeakMap<State, Uint8Array>();

/** Saves a document. Throws if the path contains a file of another program, which could be a real model. */
export async function saveDocumentFile(path: string, state: State): Promise<void> {
  if (existsSync(path) && !readDocumentFile(path)) {
    throw new Refusal(422, 'rejected', `${path} is a real model, so it isn’t overwritten`);
  }
  library ??= loadLibrary();
  const file = written.get(state) ?? withState(fileOf(await library, state), state);
  written.set(state, file);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, file);
}

/** Appends the state to a model file. Other readers ignore everything after the end of the model. */
function withState(model: Uint8Array, state: State): Uint8Array {
  const text = Buffer.from(JSON.stringify({ ...state, objects: [...state.objects] }));
  const length = Buffer.alloc(4);
  length.writeUInt32LE(text.length);
  return Buffer.concat([model, text, length, MARK]);
}

function fileOf(rhino: RhinoModule, state: State): Uint8Array {
  const file = new rhino.File3dm();
  // The cast is safe, because the unit has the name that Rhino gives it.
  const unit = state.units.name as keyof RhinoModule['UnitSystem'];
  file.settings().modelUnitSystem = rhino.UnitSystem[unit];
  file.settings().modelAbsoluteTolerance = 0.01;
  for (const { id, name, parent, color, visible, locked } of state.layers) {
    const layer = new rhino.Layer();
    Object.assign(layer, { id, name, visible, locked, color: rgba(color) });
    if (parent !== null) layer.parentLayerId = parent;
    file.layers().add(layer);
  }
  for (const { id, name, color, transparency } of state.materials) {
    const material = new rhino.Material();
    Object.assign(material, { id, name, transparency, diffuseColor: rgba(color) });
    file.materials().add(material);
  }
  const blocks = new Map(
    state.blocks.map(({ id, name, description, shapes }) => {
      const parts = shapes.flatMap(
        (shape) =>
          geometryOf(
            rhino,
            shape,
            drawingOf(shape, () => []),
          ) ?? [],
      );
      const attributes = parts.map(() => new rhino.ObjectAttributes());
      const index = file.instanceDefinitions().add(name, description, '', '', [0, 0, 0], parts, attributes);
      return [id, file.instanceDefinitions().findIndex(index).id];
    }),
  );
  const ids = [...state.objects.values()].flatMap((thing) => {
    const attributes = attributesOf(rhino, state, thing);
    const { shape } = thing;
    if (shape.kind === 'instance') {
      const place = xform(rhino, shape.matrix);
      const reference = made(rhino.InstanceReference, blocks.get(shape.block) ?? '', place);
      return [[file.objects().addInstanceObject(reference, attributes), thing.id] as const];
    }
    const geometry = geometryOf(rhino, shape, drawingIn(state, thing));
    return geometry ? [[file.objects().add(geometry, attributes), thing.id] as const] : [];
  });
  const bytes = Buffer.from(file.toByteArray());
  // The garbage collector doesn't free the memory of the library's objects.
  (file as unknown as { delete(): void }).delete();
  return withIds(bytes, ids);
}

/** Calls a constructor whose parameters are missing in the library's type declarations. */
const made = <Made>(what: new () => Made, ...from: readonly unknown[]): Made => Reflect.construct(what, from);

const rgba = ([r, g, b]: readonly number[]) => ({ r, g, b, a: 255 });

function xform(rhino: RhinoModule, matrix: Matrix) {
  const transform = new rhino.Transform(1);
  const cells = matrix.map((value, index) => [`m${Math.floor(index / 4)}${index % 4}`, value]);
  return Object.assign(transform, Object.fromEntries(cells));
}

function attributesOf(rhino: RhinoModule, state: State, thing: Thing): ObjectAttributes {
  const attributes = new rhino.ObjectAttributes();
  const { color_source, object_color } = thing.attributes;
  attributes.name = thing.name;
  attributes.visible = !thing.hidden;
  attributes.layerIndex = state.layers.findIndex(({ id }) => id === thing.layer);
  Object.assign(attributes, { objectColor: rgba(object_color) });
  if (color_source === 'object') attributes.colorSource = rhino.ObjectColorSource.ColorFromObject;
  for (const [key, value] of Object.entries(thing.userText)) attributes.setUserString(key, value);
  return attributes;
}

/** Returns the geometry of a shape for the file, or null if the library can't write it. */
function geometryOf(rhino: RhinoModule, shape: Shape, drawing: Drawing): GeometryBase | null {
  const at = (point: RhinoPoint) => [...moved(shape.matrix, point)];
  switch (shape.kind) {
    case 'point':
      return new rhino.Point(at([0, 0, 0]));
    case 'dot':
      return made(rhino.TextDot, shape.text, at([0, 0, 0]));
    case 'curve':
      return new rhino.PolylineCurve(shape.points.map(at));
    case 'prism':
      return prismOf(rhino, shape, drawing);
    case 'sphere':
    case 'cone':
      return meshOf(rhino, drawing);
    case 'instance':
      return null;
  }
}

function prismOf(
  rhino: RhinoModule,
  { outline, holes, height, matrix }: Extract<Shape, { kind: 'prism' }>,
  drawing: Drawing,
): Brep {
  // An extrusion loses its holes if it is far from the origin, so it is created there and then moved.
  const { x: left = 0, y: front = 0 } = outline[0] ?? {};
  const ring = (points: typeof outline) => {
    // An outline that runs clockwise would be extruded downwards.
    const turned = signedArea(points) > 0 ? points : points.toReversed();
    return new rhino.PolylineCurve(
      [...turned, ...turned.slice(0, 1)].map(({ x, y }) => [x - left, y - front, 0]),
    );
  };
  const extrusion = rhino.Extrusion.create(ring(outline), height, true);
  for (const hole of holes) extrusion.addInnerProfile(ring(hole));
  const brep = extrusion.toBrep(true);
  brep.transform(xform(rhino, combined(matrix, translation([left, front, 0]))));
  // Rhino also stores render meshes in the file, but with a separate mesh for each face.
  const face = brep.faces().get(0) as unknown as { setMesh(mesh: unknown, type: unknown): boolean };
  face.setMesh(meshOf(rhino, drawing), rhino.MeshType.Render);
  return brep;
}

function meshOf(rhino: RhinoModule, { triangles }: Drawing) {
  const mesh = new rhino.Mesh();
  const vertices = mesh.vertices();
  // Far from the origin, Rhino keeps vertices in double precision as well.
  const isFar = triangles.flat(2).some((value) => Math.abs(value) > FAR);
  for (const [index, triangle] of triangles.entries()) {
    for (const [x, y, z] of triangle) {
      if (isFar) vertices.addPoint3d(x, y, z);
      else vertices.add(x, y, z);
    }
    mesh.faces().addTriFace(index * 3, index * 3 + 1, index * 3 + 2);
  }
  mesh.normals().computeNormals();
  return mesh;
}

/** Distance from the origin in units of the document beyond which single precision isn't enough. */
const FAR = 1_000_000;

const CHUNK_HEADER = 8;

/**
 * Replaces the ids in a file by those of the document. The library assigns a new id to each object that it
 * writes, whereas Rhino keeps the ids.
 */
function withIds(file: Buffer, ids: readonly (readonly [written: string, own: string])[]): Uint8Array {
  let from = 0;
  for (const [written, own] of ids) {
    const at = file.indexOf(bytesOf(written), from);
    if (at < 0) throw new Error('an object is missing in the file');
    bytesOf(own).copy(file, at);
    // The id is at the start of its record, after a byte with the version. The record ends with a checksum,
    // which has to be updated.
    const begin = at - 1;
    const end = begin + Number(file.readBigUInt64LE(begin - CHUNK_HEADER)) - 4;
    file.writeUInt32LE(crc32(file.subarray(begin, end)), end);
    from = end;
  }
  return file;
}

/**
 * Returns the bytes of an id as they are stored in the file. Its first three groups are little-endian
 * numbers.
 */
function bytesOf(id: string): Buffer {
  const [a = '', b = '', c = '', ...others] = id.split('-').map((part) => Buffer.from(part, 'hex'));
  return Buffer.concat([...[a, b, c].map((part) => Buffer.from(part).reverse()), ...others]);
}
