import {
  BackSide,
  type Box3,
  BufferAttribute,
  BufferGeometry,
  type Material,
  Matrix3,
  type Matrix4,
  Mesh,
  Texture,
  Vector3,
} from 'three';
import { BEHIND_LINES } from './materials';
import type { ElementPart } from './SceneElement';
import { planarTextureCoordinates, textureFrameOf } from './TextureFrame';
import { writeVector } from './writeVector';

/** A vertex attribute that a material needs besides position and normal. */
interface Extra {
  readonly name: string;
  readonly size: number;
  values: Float32Array;
}

const vector = new Vector3();
const normalMatrix = new Matrix3();

/**
 * Merges all meshes of one material into a single mesh in world space. Every mesh is announced first, so that
 * the arrays are allocated once at their final length. Then each mesh is added.
 */
export class MeshBucket {
  readonly geometry = new BufferGeometry();
  readonly mesh: Mesh;
  positions = new Float32Array();
  normals = new Float32Array();
  /** Triangles of all elements. The index of the geometry holds only those that are shown. */
  fullIndex = new Uint32Array();
  #insides: Mesh | null = null;
  readonly #extras: readonly Extra[];
  #vertexCount = 0;
  #indexCount = 0;

  constructor(
    readonly index: number,
    readonly material: Material,
  ) {
    this.mesh = new Mesh(this.geometry, material);
    this.mesh.matrixAutoUpdate = false;
    this.#extras = extrasOf(material);
  }

  /**
   * Sets whether the undersides of solids that are cut open cover the floor on which they stand. Both have the
   * same height, so walls would otherwise be filled with random patches of the floor.
   */
  showInsides(areShown: boolean): void {
    if (areShown && !this.#insides && !this.material.transparent) {
      const material = this.material.clone();
      material.setValues({ side: BackSide, polygonOffset: false });
      this.#insides = new Mesh(this.geometry, material);
      this.mesh.add(this.#insides);
    }
    if (this.#insides) this.#insides.visible = areShown;
  }

  announce(source: BufferGeometry): void {
    this.#vertexCount += source.getAttribute('position').count;
    this.#indexCount += indexCountOf(source);
  }

  allocate(): void {
    this.positions = new Float32Array(this.#vertexCount * 3);
    this.normals = new Float32Array(this.#vertexCount * 3);
    this.fullIndex = new Uint32Array(this.#indexCount);
    for (const extra of this.#extras) extra.values = new Float32Array(this.#vertexCount * extra.size);
    this.#vertexCount = 0;
    this.#indexCount = 0;
  }

  /** Adds a mesh with its world transform, and expands the box to contain it. */
  add(source: BufferGeometry, transform: Matrix4, box: Box3): ElementPart {
    const part: ElementPart = {
      bucket: this.index,
      vertexStart: this.#vertexCount,
      vertexCount: source.getAttribute('position').count,
      indexStart: this.#indexCount,
      indexCount: indexCountOf(source),
    };
    this.#vertexCount += part.vertexCount;
    this.#indexCount += part.indexCount;
    this.#addVertices(source, transform, part, box);
    this.#addIndices(source, transform, part);
    this.#addExtras(source, part);
    return part;
  }

  #addVertices(source: BufferGeometry, transform: Matrix4, part: ElementPart, box: Box3): void {
    if (!source.hasAttribute('normal')) source.computeVertexNormals();
    const position = source.getAttribute('position');
    const normal = source.getAttribute('normal');
    normalMatrix.getNormalMatrix(transform);
    for (let vertex = 0; vertex < part.vertexCount; vertex += 1) {
      const at = (part.vertexStart + vertex) * 3;
      writeVector(vector.fromBufferAttribute(position, vertex).applyMatrix4(transform), this.positions, at);
      box.expandByPoint(vector);
      vector.fromBufferAttribute(normal, vertex).applyNormalMatrix(normalMatrix);
      writeVector(vector, this.normals, at);
    }
  }

  #addIndices({ index }: BufferGeometry, transform: Matrix4, part: ElementPart): void {
    // Mirroring turns faces inside out, which also breaks their lighting. Swapping two corners turns them
    // back.
    const corners = transform.determinant() < 0 ? [0, 2, 1] : [0, 1, 2];
    let at = part.indexStart;
    for (let triangle = 0; triangle < part.indexCount; triangle += 3) {
      for (const corner of corners) {
        const vertex = triangle + corner;
        this.fullIndex[at] = part.vertexStart + (index ? index.getX(vertex) : vertex);
        at += 1;
      }
    }
  }

  #addExtras(source: BufferGeometry, { vertexStart, vertexCount }: ElementPart): void {
    const frame = textureFrameOf(this.material);
    const range = [vertexStart * 3, (vertexStart + vertexCount) * 3] as const;
    for (const { name, size, values } of this.#extras) {
      if (frame) {
        const positions = this.positions.subarray(...range);
        const normals = this.normals.subarray(...range);
        values.set(planarTextureCoordinates(positions, normals, frame), vertexStart * size);
        continue;
      }
      const given = source.getAttribute(name);
      for (let at = 0; at < vertexCount * size; at += 1) {
        const component = at % size;
        const isGiven = given && component < given.itemSize;
        values[vertexStart * size + at] = isGiven ? given.getComponent(Math.floor(at / size), component) : 1;
      }
    }
  }

  finish(): void {
    this.geometry.setAttribute('position', new BufferAttribute(this.positions, 3));
    this.geometry.setAttribute('normal', new BufferAttribute(this.normals, 3));
    for (const { name, size, values } of this.#extras) {
      this.geometry.setAttribute(name, new BufferAttribute(values, size));
    }
    this.geometry.setIndex(new BufferAttribute(this.fullIndex.slice(), 1));
    this.geometry.computeBoundingSphere();
    this.geometry.computeBoundingBox();
    this.material.setValues(BEHIND_LINES);
  }
}

/** Returns the number of indices in complete triangles. */
function indexCountOf(source: BufferGeometry): number {
  const count = source.index?.count ?? source.getAttribute('position').count;
  return count - (count % 3);
}

function extrasOf(material: Material): Extra[] {
  const sizes = new Map<string, number>();
  if (textureFrameOf(material)) sizes.set('uv', 2);
  else {
    for (const value of Object.values(material)) {
      if (value instanceof Texture) sizes.set(value.channel ? `uv${value.channel}` : 'uv', 2);
    }
    if (material.vertexColors) sizes.set('color', 4);
  }
  return [...sizes].map(([name, size]) => ({ name, size, values: new Float32Array() }));
}
