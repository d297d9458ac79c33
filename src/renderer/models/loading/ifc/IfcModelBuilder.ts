import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Group,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  Mesh,
  MeshStandardMaterial,
} from 'three';
import { disposeObjectTree } from '../../disposeObjectTree';
import { setElementTag } from '../../elementTags';
import type { ElementDescriptor, PreparedModel } from '../../preparedModel';
import { buildPreparedModel } from '../buildPreparedModel';
import { storeyLevels } from '../levels';
import type { Colour, IfcBatch, IfcEnd, IfcPart, IfcProduct } from './records';

const NUMBERS_A_VERTEX = 6;

/** Builds a model while its file is being read, so that little is left to do at the end. */
export class IfcModelBuilder {
  readonly #root = new Group();
  readonly #materials = new Map<string, MeshStandardMaterial>();
  /** Geometries of each reader of the file, keyed by their id. */
  readonly #geometries: Map<number, BufferGeometry>[] = [];
  readonly #elements = new Map<string, ElementDescriptor>();
  /** Heights of the undersides of each storey's elements in metres, keyed by the storey's index. */
  readonly #bottoms = new Map<number, number[]>();

  /** Adds the products of a batch, and returns the group that holds them. */
  add({ geometries, products, vertices, indices }: IfcBatch, reader = 0): Group {
    const known = this.#geometries[reader] ?? new Map<number, BufferGeometry>();
    this.#geometries[reader] = known;
    for (const entry of geometries) {
      const geometry = geometryOf(vertices.subarray(...entry.vertices), indices.subarray(...entry.indices));
      known.set(entry.id, geometry);
    }
    const part = new Group();
    for (const product of products) part.add(this.#build(product, known));
    this.#root.add(part);
    return part;
  }

  #build({ element, storey, parts }: IfcProduct, geometries: ReadonlyMap<number, BufferGeometry>): Group {
    const group = new Group();
    for (const part of parts) group.add(this.#place(part, geometries));
    setElementTag(group, element.id);
    this.#elements.set(element.id, element);
    group.updateMatrixWorld();
    if (storey === undefined) return group;
    const bottom = new Box3().setFromObject(group).min.y;
    const bottoms = this.#bottoms.get(storey);
    if (bottoms) bottoms.push(bottom);
    else this.#bottoms.set(storey, [bottom]);
    return group;
  }

  finish(
    { storeys, frameOrigin, roomCount, zoneCount }: Omit<IfcEnd, 'kind'>,
    signal?: AbortSignal,
  ): Promise<PreparedModel> {
    return buildPreparedModel(this.#root, {
      describe: (_object, id) => this.#elements.get(id) ?? { id },
      levels: storeyLevels(storeys, this.#bottoms),
      frameOrigin,
      roomCount,
      zoneCount,
      signal,
    });
  }

  dispose(): void {
    disposeObjectTree(this.#root);
  }

  #place(
    { geometryId, colour, style, placement }: IfcPart,
    geometries: ReadonlyMap<number, BufferGeometry>,
  ): Mesh {
    const mesh = new Mesh(geometries.get(geometryId), this.#materialFor(colour, style));
    mesh.matrix.fromArray(placement);
    mesh.matrixAutoUpdate = false;
    return mesh;
  }

  #materialFor(colour: Colour, style: string): MeshStandardMaterial {
    const key = `${colourKey(colour)}|${style}`;
    const known = this.#materials.get(key);
    if (known) return known;
    const [red, green, blue, alpha] = colour;
    const opaque = alpha >= 1;
    const material = new MeshStandardMaterial({
      name: style,
      side: DoubleSide,
      transparent: !opaque,
      opacity: opaque ? 1 : Math.max(0.05, alpha),
      depthWrite: opaque,
    });
    material.color.setRGB(red, green, blue);
    this.#materials.set(key, material);
    return material;
  }
}

const colourKey = (colour: Colour) => colour.map((part) => part.toFixed(3)).join('|');

function geometryOf(vertices: Float32Array, indices: Uint32Array): BufferGeometry {
  const geometry = new BufferGeometry();
  const shared = new InterleavedBuffer(vertices, NUMBERS_A_VERTEX);
  geometry.setAttribute('position', new InterleavedBufferAttribute(shared, 3, 0));
  geometry.setAttribute('normal', new InterleavedBufferAttribute(shared, 3, 3));
  geometry.setIndex(new BufferAttribute(indices, 1));
  // Computed here, while the page is idle between two batches. At the end, all geometries would need it at
  // once.
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  return geometry;
}
