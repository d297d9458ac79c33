import type {
  AnnotationBase,
  BoundingBox,
  Brep,
  Curve,
  DimensionStyle,
  Extrusion,
  File3dm,
  GeometryBase,
  InstanceReference,
  Mesh,
  Point,
  RhinoModule,
  SubD,
} from 'rhino3dm';
import type { RhinoPoint } from '../../../shared/cad/rhino/document';
import type { RhinoModelFrame } from '../../../shared/cad/rhino/glb';
import { choiceNames, itemsOf } from './catalog';
import { meshFaces } from './faces';
import {
  type Bounds,
  combined,
  isMirrored,
  joinedBounds,
  movedBounds,
  movePoints,
  NO_TRANSFORM,
  type Transform,
  toViewer,
  turnNormals,
} from './transforms';

const DEEPEST_BLOCK = 8;
const CURVE_SEGMENTS = 64;
const EDGE_SEGMENTS = 16;

/** Triangles in the units of the model. */
export interface MeshBuffers {
  readonly position: Float32Array | Float64Array;
  /** Normals of all vertices, or empty. */
  readonly normal: Float32Array | Float64Array;
  readonly index: Uint32Array;
}

/**
 * The geometry of one object or of one part of a block, and its position. Parts of a block are read only
 * once.
 */
interface Piece {
  readonly meshes: readonly MeshBuffers[];
  /** End points of separate line segments, two for each. */
  readonly segments: readonly number[];
  readonly transform: Transform;
}

export interface Shapes {
  readonly pieces: readonly Piece[];
  /** Whether the object has faces, even if the file has no meshes for them. */
  readonly hasFaces: boolean;
}

type Own = Omit<Piece, 'transform'> & { readonly hasFaces: boolean };

const NOTHING: Own = { meshes: [], segments: [], hasFaces: false };

/**
 * Reads the geometry of a file's objects. Contrary to its types, the library returns null for missing values.
 */
export class ShapeReader {
  readonly typeOf: (geometry: GeometryBase) => string;
  private readonly blocks: ReadonlyMap<string, readonly string[]>;
  private readonly dimensionStyles: ReadonlyMap<string, DimensionStyle>;
  private readonly members = new Map<string, GeometryBase>();
  private readonly ownOfMember = new Map<GeometryBase, Own>();
  private readonly meshes = new Map<GeometryBase, readonly Mesh[]>();
  private readonly boundsOfBlock = new Map<string, Bounds | null>();

  constructor(
    private readonly rhino: RhinoModule,
    file: File3dm,
  ) {
    const nameOf = choiceNames(rhino.ObjectType);
    this.typeOf = (geometry) => nameOf(geometry.objectType) ?? 'Object';
    this.blocks = new Map(
      itemsOf(file.instanceDefinitions()).map((block) => [
        block.id,
        block.getObjectIds() as readonly string[],
      ]),
    );
    this.dimensionStyles = new Map(itemsOf(file.dimstyles()).map((style) => [style.id, style]));
  }

  /** Adds an object that belongs to a block and is only drawn where the block is placed. */
  addMember(id: string, geometry: GeometryBase): void {
    this.members.set(id, geometry);
  }

  boundsOf(geometry: GeometryBase, depth = 0): Bounds | null {
    if (this.typeOf(geometry) === 'InstanceReference') {
      const { parentIdefId } = geometry as InstanceReference;
      const bounds = this.blockBounds(parentIdefId, depth);
      return bounds && movedBounds(transformOf(geometry as InstanceReference), bounds);
    }
    // Meshes are measured first, because a surface continues beyond the edges at which it was cut.
    const meshes = this.meshesOf(geometry).map((mesh) => plainBounds(mesh.getBoundingBox(true)));
    return joinedBounds(meshes) ?? plainBounds(this.boxOf(geometry));
  }

  /**
   * Returns the bounding box of an object. The size of texts and dimensions depends on their dimension style,
   * so they have none without it.
   */
  private boxOf(geometry: GeometryBase): BoundingBox | null {
    if (this.typeOf(geometry) !== 'Annotation') return geometry.getBoundingBox(true);
    const annotation = geometry as AnnotationBase;
    const style = this.dimensionStyles.get(annotation.dimensionStyleId);
    // The library's types lack this parameter.
    const measure = annotation.getBoundingBox as unknown as (style: DimensionStyle) => BoundingBox;
    return style ? measure.call(annotation, style) : null;
  }

  private blockBounds(id: string, depth: number): Bounds | null {
    const known = this.boundsOfBlock.get(id);
    if (known !== undefined || depth >= DEEPEST_BLOCK) return known ?? null;
    const members = (this.blocks.get(id) ?? []).flatMap((member) => this.members.get(member) ?? []);
    const bounds = joinedBounds(members.map((member) => this.boundsOf(member, depth + 1)));
    this.boundsOfBlock.set(id, bounds);
    return bounds;
  }

  /**
   * Returns the geometry of an object, with all parts of a block. `pointSize` is half the length of the cross
   * that marks a point.
   */
  shapesOf(geometry: GeometryBase, pointSize: number): Shapes {
    const pieces: Piece[] = [];
    let hasFaces = false;
    const collect = (part: GeometryBase, transform: Transform, depth: number) => {
      if (this.typeOf(part) === 'InstanceReference') {
        if (depth >= DEEPEST_BLOCK) return;
        const reference = part as InstanceReference;
        const inner = combined(transform, transformOf(reference));
        for (const id of this.blocks.get(reference.parentIdefId) ?? []) {
          const member = this.members.get(id);
          if (member) collect(member, inner, depth + 1);
        }
        return;
      }
      const own = depth === 0 ? this.ownShapes(part, pointSize) : this.memberShapes(part, pointSize);
      hasFaces ||= own.hasFaces;
      if (own.meshes.length + own.segments.length > 0) pieces.push({ ...own, transform });
    };
    collect(geometry, NO_TRANSFORM, 0);
    return { pieces, hasFaces };
  }

  private memberShapes(geometry: GeometryBase, pointSize: number): Own {
    const known = this.ownOfMember.get(geometry);
    if (known) return known;
    const own = this.ownShapes(geometry, pointSize);
    this.ownOfMember.set(geometry, own);
    return own;
  }

  private ownShapes(geometry: GeometryBase, pointSize: number): Own {
    switch (this.typeOf(geometry)) {
      case 'Curve':
        return {
          ...NOTHING,
          segments: addSegments(this.curvePoints(geometry as Curve, CURVE_SEGMENTS), []),
        };
      case 'Point':
        return { ...NOTHING, segments: crossAt((geometry as Point).location, pointSize) };
      case 'Brep':
      case 'Surface':
      case 'Extrusion':
      case 'SubD':
      case 'Mesh': {
        const kept = this.meshesOf(geometry)
          .map(buffersOf)
          .filter(({ index }) => index.length > 0);
        const brep = this.brepOf(geometry, kept.length > 0);
        if (!brep) return { meshes: kept, segments: [], hasFaces: true };
        const edges = itemsOf(brep.edges()).map((edge) => this.curvePoints(edge, EDGE_SEGMENTS));
        const segments: number[] = [];
        for (const edge of edges) addSegments(edge, segments);
        const meshes = kept.length > 0 ? kept : (meshFaces(brep, edges) ?? []);
        return { meshes, segments, hasFaces: true };
      }
      default:
        return NOTHING;
    }
  }

  private meshesOf(geometry: GeometryBase): readonly Mesh[] {
    const known = this.meshes.get(geometry);
    if (known) return known;
    const found = this.findMeshes(geometry);
    this.meshes.set(geometry, found);
    return found;
  }

  private findMeshes(geometry: GeometryBase): readonly Mesh[] {
    // Returns the render mesh if there is one, or else any other mesh.
    const { Any } = this.rhino.MeshType;
    const kept = (body: Pick<Extrusion, 'getMesh'>) => (body.getMesh(Any) as Mesh | null) ?? [];
    switch (this.typeOf(geometry)) {
      case 'Mesh':
        return [geometry as Mesh];
      case 'Extrusion':
        return [kept(geometry as Extrusion)].flat();
      case 'Brep':
        return itemsOf((geometry as Brep).faces()).flatMap(kept);
      case 'SubD':
        return this.controlNetOf(geometry as SubD);
      default:
        return [];
    }
  }

  private controlNetOf(subd: SubD): readonly Mesh[] {
    // The library's types lack these parameters.
    const make = this.rhino.Mesh.createFromSubDControlNet as (from: SubD, hasTexture: boolean) => Mesh | null;
    try {
      const mesh = make(subd, false);
      return mesh ? [mesh] : [];
    } catch {
      return [];
    }
  }

  /**
   * Returns an object's body, which has its edges. An extrusion is only converted if it has no mesh, because
   * that takes time.
   */
  private brepOf(geometry: GeometryBase, isMeshed: boolean): Brep | null {
    const type = this.typeOf(geometry);
    if (type === 'Brep') return geometry as Brep;
    // Rhino itself saves no bare surfaces, but other programs and scripts do.
    if (type === 'Surface') return this.rhino.Brep.tryConvertBrep(geometry);
    return type === 'Extrusion' && !isMeshed ? (geometry as Extrusion).toBrep(true) : null;
  }

  /** Returns points along a curve. Straight lines and polylines need only their corners. */
  private curvePoints(curve: Curve, count: number): readonly (readonly number[])[] {
    // Contrary to the library's types, the method takes a tolerance.
    const isLinear = (curve.isLinear as (tolerance: number) => boolean).call(curve, 1e-9);
    if (isLinear) return [curve.pointAtStart, curve.pointAtEnd];
    const polyline = curve.tryGetPolyline() as (Table & object) | null;
    if (polyline) return itemsOf(polyline);
    const [from = 0, to = 0] = curve.domain;
    return Array.from({ length: count + 1 }, (_, step) => curve.pointAt(from + ((to - from) * step) / count));
  }
}

interface Table {
  readonly count: number;
  get(index: number): readonly number[];
}

function plainBounds(box: BoundingBox | null): Bounds | null {
  if (!box?.isValid) return null;
  const corner = ([x = 0, y = 0, z = 0]: readonly number[]): RhinoPoint => [x, y, z];
  return [corner(box.min), corner(box.max)];
}

function transformOf({ xform }: InstanceReference): Transform {
  return [
    xform.m00,
    xform.m01,
    xform.m02,
    xform.m03,
    xform.m10,
    xform.m11,
    xform.m12,
    xform.m13,
    xform.m20,
    xform.m21,
    xform.m22,
    xform.m23,
  ];
}

/** Distance from the origin in units of the model beyond which single precision is visibly coarse. */
const COARSE_FROM = 100_000;

/** Returns the triangles of a mesh, in double precision if it is far from the origin. */
function buffersOf(mesh: Mesh): MeshBuffers {
  const buffers = mesh.toThreejsBuffers(false) as MeshBuffers;
  const { position } = buffers;
  // Only the first vertex is checked, because copying all vertices in double precision is slow.
  if (!position.subarray(0, 3).some((value) => Math.abs(value) > COARSE_FROM)) return buffers;
  const exact = mesh.vertices().toPoint3dArray();
  return exact.length * 3 === position.length
    ? { ...buffers, position: Float64Array.from(exact.flat()) }
    : buffers;
}

/** Appends line segments to a shared list, because large files have millions of them. */
function addSegments(points: readonly (readonly number[])[], into: number[]): readonly number[] {
  for (let index = 1; index < points.length; index += 1) {
    const [a = 0, b = 0, c = 0] = points[index - 1] ?? [];
    const [d = 0, e = 0, f = 0] = points[index] ?? [];
    into.push(a, b, c, d, e, f);
  }
  return into;
}

function crossAt([x = 0, y = 0, z = 0]: readonly number[], size: number): readonly number[] {
  return [x - size, y, z, x + size, y, z, x, y - size, z, x, y + size, z, x, y, z - size, x, y, z + size];
}

/** Merges all meshes of an object into one, and all its lines into one, in the viewer's coordinates. */
export function drawnBuffers(pieces: readonly Piece[], frame: RhinoModelFrame) {
  const viewer = toViewer(frame);
  const sum = (sizes: readonly number[]) => sizes.reduce((all, size) => all + size, 0);
  const meshes = pieces.flatMap((piece) =>
    piece.meshes.map((mesh) => ({ mesh, transform: piece.transform })),
  );
  const size = sum(meshes.map(({ mesh }) => mesh.position.length));
  const hasNormals = meshes.every(({ mesh }) => mesh.normal.length === mesh.position.length);
  const positions = new Float32Array(size);
  const normals = hasNormals ? new Float32Array(size) : null;
  const indices = new Uint32Array(sum(meshes.map(({ mesh }) => mesh.index.length)));
  let vertex = 0;
  let index = 0;
  for (const { mesh, transform } of meshes) {
    const toView = combined(viewer, transform);
    movePoints(toView, mesh.position, positions, vertex);
    if (normals) turnNormals(toView, mesh.normal, normals, vertex);
    const first = vertex / 3;
    // Mirroring reverses the order of the corners, so without this the face would show its back.
    const [second, third] = isMirrored(toView) ? [2, 1] : [1, 2];
    for (let at = 0; at < mesh.index.length; at += 3) {
      indices[index + at] = first + (mesh.index[at] ?? 0);
      indices[index + at + 1] = first + (mesh.index[at + second] ?? 0);
      indices[index + at + 2] = first + (mesh.index[at + third] ?? 0);
    }
    vertex += mesh.position.length;
    index += mesh.index.length;
  }
  const lines = new Float32Array(sum(pieces.map(({ segments }) => segments.length)));
  let at = 0;
  for (const { segments, transform } of pieces) {
    movePoints(combined(viewer, transform), segments, lines, at);
    at += segments.length;
  }
  return { mesh: size > 0 ? { positions, normals, indices } : null, lines: at > 0 ? lines : null };
}
