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
import { countLabel } from '../../../kit/text/text';
import { disposeObjectTree } from '../../disposeObjectTree';
import { setElementTag } from '../../elementTags';
import type { ElementDescriptor, PreparedModel } from '../../preparedModel';
import { buildPreparedModel } from '../buildPreparedModel';
import { storeyLevels } from '../levels';
import type { Colour, IfcBatch, IfcEnd, IfcPart, IfcProduct } from './records';

const NUMBERS_A_VERTEX = 6;

/** An element with its objects. */
interface BuiltElement {
  readonly element: ElementDescriptor;
  readonly group: Group;
  /** Id of its line in the file. */
  readonly lineId: number;
}

/** Builds a model while its file is being read, so that little is left to do at the end. */
export class IfcModelBuilder {
  readonly #root = new Group();
  readonly #materials = new Map<string, MeshStandardMaterial>();
  /** Geometries of each reader of the file, keyed by their id. */
  readonly #geometries: Map<number, BufferGeometry>[] = [];
  readonly #elements = new Map<string, BuiltElement>();
  /** Number of elements that the file describes without a body, keyed by type. */
  readonly #shapeless = new Map<string, number>();
  /** Number of elements whose body the reader can't build, keyed by type. */
  readonly #failed = new Map<string, number>();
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
    for (const product of products) {
      if (product.parts.length > 0) part.add(this.#build(product, known));
      else countType(product.isShapeless ? this.#shapeless : this.#failed, product.element);
    }
    this.#root.add(part);
    return part;
  }

  #build(
    { lineId, element, storey, parts }: IfcProduct,
    geometries: ReadonlyMap<number, BufferGeometry>,
  ): Group {
    const group = new Group();
    for (const part of parts) group.add(this.#place(part, geometries));
    this.#keep({ element, group, lineId });
    group.updateMatrixWorld();
    if (storey === undefined) return group;
    const bottom = new Box3().setFromObject(group).min.y;
    const bottoms = this.#bottoms.get(storey);
    if (bottoms) bottoms.push(bottom);
    else this.#bottoms.set(storey, [bottom]);
    return group;
  }

  /**
   * Stores an element by its id. If several elements have the same GlobalId, the first one in the file keeps it,
   * and the others get the ids of their lines.
   */
  #keep(built: BuiltElement): void {
    const { id } = built.element;
    const same = this.#elements.get(id);
    const [first, other] = same && same.lineId < built.lineId ? [same, built] : [built, same];
    this.#elements.set(id, first);
    setElementTag(first.group, id);
    if (!other) return;
    const ownId = String(other.lineId);
    this.#elements.set(ownId, { ...other, element: { ...other.element, id: ownId } });
    setElementTag(other.group, ownId);
  }

  async finish(
    { storeys, frameOrigin, roomCount, zoneCount, north }: Omit<IfcEnd, 'kind'>,
    signal?: AbortSignal,
  ): Promise<PreparedModel> {
    const model = await buildPreparedModel(this.#root, {
      describe: (_object, id) => this.#elements.get(id)?.element ?? { id },
      levels: storeyLevels(storeys, this.#bottoms),
      // A road or a terrain has none, and a plan of it would be cut at a random height.
      hasLevels: storeys.length > 0,
      frameOrigin,
      signal,
    });
    if (this.#failed.size > 0) model.warnings.push(failureWarning(this.#failed));
    return {
      ...model,
      north,
      emptyStoreys: storeys.filter((_, at) => !this.#bottoms.has(at)).map(({ name }) => name),
      undrawn: {
        ...(roomCount > 0 && { 'IfcSpace (rooms, not drawn)': roomCount }),
        ...(zoneCount > 0 && { 'IfcSpatialZone (zones, not drawn)': zoneCount }),
        ...labelled(this.#shapeless, 'no shape of its own'),
        ...labelled(this.#failed, 'can’t be drawn'),
      },
    };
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

function countType(counts: Map<string, number>, { type = 'Element' }: ElementDescriptor): void {
  counts.set(type, (counts.get(type) ?? 0) + 1);
}

const labelled = (counts: ReadonlyMap<string, number>, reason: string) =>
  Object.fromEntries(Array.from(counts, ([type, count]) => [`${type} (${reason})`, count]));

function failureWarning(counts: ReadonlyMap<string, number>): string {
  const total = [...counts.values()].reduce((sum, count) => sum + count, 0);
  const types = Array.from(counts, ([type, count]) => {
    const name = type.replace(/^Ifc/, '');
    return count === 1 ? name : `${name} (${count})`;
  });
  return `${countLabel(total, 'element')} can’t be drawn and ${total === 1 ? 'is' : 'are'} missing here: ${types.join(', ')}.`;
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
