import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  LineBasicMaterial,
  type LineSegments,
  type Material,
  Mesh,
} from 'three';
import { uuidToIfcGuid } from '../../../shared/cad/ifcGuid';
import { foldedText } from '../../../shared/foldedText';
import type { PrepareResult } from '../../../shared/records/models';
import { drawEdgeLines, isTooLargeForLines } from '../../models/elements/EdgeLines';
import type { MeshBucket } from '../../models/elements/MeshBucket';
import { type MergedMeshes, mergeMeshes } from '../../models/elements/mergeMeshes';
import type { SceneElement } from '../../models/elements/SceneElement';
import { showRanges } from '../../models/elements/showRanges';
import { emptyObject } from '../../models/emptyObject';
import type { ElementDescriptor, PreparedModel } from '../../models/preparedModel';
import { splitByMaterial } from '../../models/viewer/splitByMaterial';
import { readCurves } from './curves';
import { CODE_ATTRIBUTE, elementCode } from './elementCodes';

/** Maximum number of meshes for which edges are drawn. */
const MAX_OUTLINED_MESHES = 6000;

const LINE_COLOUR = '#2b2f3a';
const LINE_OPACITY = 0.7;

export interface LookElement extends ElementDescriptor {
  /** Undefined if the element has no visible geometry. */
  readonly shape: SceneElement | undefined;
}

/** Identifies a version of a model. */
export interface LookModelSource {
  readonly key: string;
  /** The path as requested. */
  readonly path: string;
  readonly prepared: PrepareResult;
}

/**
 * A model from which shots are drawn. Its meshes are merged by material and never change; each shot draws
 * parts of them.
 */
export class LookModel {
  readonly elements: readonly LookElement[];
  readonly #indexes: ReadonlyMap<string, number>;
  readonly #named = new Map<string, number[]>();
  /** Shapes that belong to no element. */
  readonly rest: readonly SceneElement[];
  readonly bounds = new Box3();
  /** Edge lines, or null if the model has none. Undefined until a shot needs them. */
  #lines: LineSegments<BufferGeometry, LineBasicMaterial> | null | undefined;

  constructor(
    readonly source: LookModelSource,
    readonly model: PreparedModel,
    readonly merged: MergedMeshes,
  ) {
    const shapes = new Map(merged.elements.map((shape) => [shape.id, shape]));
    this.elements = model.elements.map((element) => ({ ...element, shape: shapes.get(element.id) }));
    this.#indexes = new Map(model.elements.map(({ id }, index) => [id, index]));
    model.elements.forEach(({ name = '' }, index) => {
      const same = this.#named.get(nameKey(name));
      if (same) same.push(index);
      else this.#named.set(nameKey(name), [index]);
    });
    this.rest = merged.elements.filter(({ id }) => !this.#indexes.has(id));
    for (const { box } of merged.elements) this.bounds.union(box);
    this.#writeElementCodes();
  }

  /** Writes a colour for each vertex that identifies its element. */
  #writeElementCodes(): void {
    const codes = this.merged.buckets.map(({ positions }) => new Uint8Array((positions.length / 3) * 4));
    this.elements.forEach(({ shape }, index) => {
      const code = elementCode(index);
      for (const { bucket, vertexStart, vertexCount } of shape?.parts ?? []) {
        const into = codes[bucket];
        for (let vertex = vertexStart; vertex < vertexStart + vertexCount; vertex += 1) {
          into?.set(code, vertex * 4);
        }
      }
    });
    for (const [index, { geometry }] of this.merged.buckets.entries()) {
      geometry.setAttribute(CODE_ATTRIBUTE, new BufferAttribute(codes[index] ?? new Uint8Array(), 4, true));
    }
  }

  /**
   * Returns the index of an element by its id. Also accepts the GUID that Archicad uses instead of the IFC
   * id.
   */
  indexOf(id: string): number | undefined {
    return this.#indexes.get(id) ?? this.#indexes.get(uuidToIfcGuid(id) ?? '');
  }

  indexesNamed(name: string): readonly number[] {
    const key = nameKey(name);
    return key === '' ? [] : (this.#named.get(key) ?? []);
  }

  /** Detects the edges on first use. Returns the reason if edges can't be drawn. */
  async buildShotEdges(): Promise<string | null> {
    const { buckets, elements } = this.merged;
    const { meshCount } = this.model;
    if (meshCount > MAX_OUTLINED_MESHES) return `the model has ${meshCount} meshes`;
    if (isTooLargeForLines(buckets)) return 'the model has too many triangles';
    if (this.#lines === undefined) {
      const lines = await drawEdgeLines(buckets, elements, {});
      const material = new LineBasicMaterial({ color: LINE_COLOUR, transparent: true });
      this.#lines = lines && Object.assign(lines, { material });
    }
    return null;
  }

  /** Returns the edges of the given shapes. The result is valid until the next call. */
  linesOf(shapes: readonly SceneElement[], opacity = LINE_OPACITY): LineSegments | null {
    if (!this.#lines) return null;
    const ranges = shapes.map(({ edgeStart, edgeCount }) => [edgeStart, edgeCount] as const);
    this.#lines.visible = showRanges(this.#lines.geometry, ranges);
    this.#lines.material.opacity = opacity;
    return this.#lines;
  }

  /**
   * Returns meshes for the given shapes, in their own materials or in the given one. Each mesh must be passed
   * to `releasePart`.
   */
  partsOf(shapes: readonly SceneElement[], material?: Material): readonly Mesh[] {
    const { buckets } = this.merged;
    const ranges = buckets.map((): [number, number][] => []);
    for (const { parts } of shapes) {
      for (const { bucket, indexStart, indexCount } of parts) ranges[bucket]?.push([indexStart, indexCount]);
    }
    return buckets.flatMap((bucket, bucketIndex) => {
      const index = joinRanges(bucket, ranges[bucketIndex] ?? []);
      return index ? [partOf(bucket, index, material ?? bucket.material)] : [];
    });
  }

  readonly dispose = (): void => {
    this.#lines?.geometry.dispose();
    this.#lines?.material.dispose();
    this.model.dispose();
  };
}

const nameKey = (name: string): string => foldedText(name.trim());

export async function indexLookModel(source: LookModelSource, model: PreparedModel): Promise<LookModel> {
  try {
    splitByMaterial(model.root);
    const curves = readCurves(model.root, model.elements);
    const { buckets, elements } = await mergeMeshes(model, {});
    // The merged meshes are copies, so the original geometry is no longer needed.
    model.root.traverse((object) => (object as Partial<Mesh>).geometry?.dispose());
    emptyObject(model.root);
    const indexed = new LookModel(source, model, { buckets, elements: [...elements, ...curves] });
    if (indexed.bounds.isEmpty()) {
      // A warning may name the reason, such as texts that only Rhino can draw.
      throw new Error(['The model has no geometry to show.', ...model.warnings].join(' '));
    }
    return indexed;
  } catch (error) {
    model.dispose();
    throw error;
  }
}

function joinRanges(
  { fullIndex }: MeshBucket,
  ranges: readonly (readonly [start: number, count: number])[],
): Uint32Array | null {
  const index = new Uint32Array(ranges.reduce((sum, [, count]) => sum + count, 0));
  let end = 0;
  for (const [start, count] of ranges) {
    index.set(fullIndex.subarray(start, start + count), end);
    end += count;
  }
  return end > 0 ? index : null;
}

function partOf({ geometry: whole }: MeshBucket, index: Uint32Array, material: Material): Mesh {
  const geometry = new BufferGeometry();
  Object.assign(geometry.attributes, whole.attributes);
  geometry.setIndex(new BufferAttribute(index, 1));
  geometry.boundingSphere = whole.boundingSphere;
  const mesh = new Mesh(geometry, material);
  mesh.matrixAutoUpdate = false;
  return mesh;
}

export function releasePart({ geometry }: Mesh): void {
  // Otherwise `dispose` would also release the shared vertices, which the next shot needs.
  for (const name of Object.keys(geometry.attributes)) geometry.deleteAttribute(name);
  geometry.dispose();
}
