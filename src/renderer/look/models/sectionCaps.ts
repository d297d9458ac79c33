import {
  BackSide,
  Box3,
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  type Camera,
  Color,
  DecrementWrapStencilOp,
  DoubleSide,
  FrontSide,
  IncrementWrapStencilOp,
  type Material,
  Mesh,
  MeshBasicMaterial,
  type MeshBasicMaterialParameters,
  NotEqualStencilFunc,
  Scene,
  Vector3,
  ZeroStencilOp,
} from 'three';
import type { SceneElement } from '../../models/elements/SceneElement';
import { sliceElements } from '../../models/elements/sliceElements';
import type { CutPlane } from './cuts';
import { CODE_ATTRIBUTE, codeMaterial, elementCode } from './elementCodes';
import type { LookModel } from './LookModel';
import type { Studio } from './Studio';

const MAX_CAPPED = 2000;
const OFFSET = 0.0005;
const MARGIN = 0.01;
const THIN_LAYER = 0.005;

const UNSEEN = { colorWrite: false, depthWrite: false, depthTest: false, stencilWrite: true } as const;
const FILLED = { side: DoubleSide, stencilWrite: true, stencilFunc: NotEqualStencilFunc } as const;

/** An element that a plane cuts. */
interface CutElement {
  readonly index: number;
  readonly shape: SceneElement;
}

/**
 * Fills the cut surfaces of elements, which are hollow.
 * Wherever a line of sight enters an element through the cut, it meets one back face more than front faces.
 * So back faces increment the stencil buffer, front faces decrement it, and the cap is drawn where the result
 * is not zero.
 * Gaps in an element leave wrong counts that must not affect other elements. So elements are processed in
 * groups that don't overlap in the image, and the buffer is cleared after each group.
 */
export class SectionCaps {
  readonly scene = new Scene();
  /** Whether only some elements are filled, because too many are cut. */
  readonly isPartial: boolean;
  readonly #caps: { readonly mesh: Mesh; readonly colour: Material; readonly code: Material }[] = [];
  #order = 0;

  constructor(
    model: LookModel,
    indexes: readonly number[],
    planes: readonly CutPlane[],
    camera: Camera,
    colourOf: (index: number) => string,
    studio: Pick<Studio, 'material'>,
  ) {
    const plain = (name: string, parameters: MeshBasicMaterialParameters) =>
      studio.material(name, () => new MeshBasicMaterial({ ...UNSEEN, ...parameters }));
    const cut = indexes.flatMap((index) => {
      const shape = model.elements[index]?.shape;
      return shape && planes.some((plane) => isThrough(plane, shape)) ? [{ index, shape }] : [];
    });
    this.isPartial = cut.length > MAX_CAPPED;
    const capped = cut.slice(0, MAX_CAPPED);
    const wipe = plain('wipe', { side: DoubleSide, stencilZPass: ZeroStencilOp });
    for (const [number, plane] of planes.entries()) {
      // An element cut by two planes is open on both sides. Each plane is therefore processed as if the other
      // one didn't exist.
      const others = planes.filter((one) => one !== plane).map((one) => one.plane);
      const back = plain(`back ${number}`, { side: BackSide, stencilZPass: IncrementWrapStencilOp });
      const front = plain(`front ${number}`, { side: FrontSide, stencilZPass: DecrementWrapStencilOp });
      const colour = studio.material(
        `cap ${number}`,
        () => new MeshBasicMaterial({ ...FILLED, vertexColors: true }),
      );
      const code = studio.material(`cap code ${number}`, () => codeMaterial(FILLED));
      for (const material of [back, front]) material.clippingPlanes = [plane.plane];
      for (const material of [colour, code]) material.clippingPlanes = others;

      const through = capped.filter(({ shape }) => isThrough(plane, shape));
      for (const group of groupsWithoutOverlap(through, camera)) {
        const shapes = group.map(({ shape }) => shape);
        const faces = sliceElements(model.merged.buckets, shapes);
        this.#add(faces, back);
        this.#add(faces, front);
        this.#caps.push({ mesh: this.#add(capsGeometry(group, plane, colourOf), colour), colour, code });
        this.#add(boxAround(shapes), wipe);
      }
    }
  }

  #add(geometry: BufferGeometry, material: Material): Mesh {
    const mesh = new Mesh(geometry, material);
    mesh.frustumCulled = false;
    mesh.renderOrder = this.#order;
    this.#order += 1;
    this.scene.add(mesh);
    return mesh;
  }

  /** Switches the caps between their visible colours and the colours that identify their elements. */
  show(as: 'colour' | 'code'): void {
    for (const cap of this.#caps) cap.mesh.material = cap[as];
  }

  dispose(): void {
    // The scene contains only meshes.
    for (const { geometry } of this.scene.children as Mesh[]) geometry.dispose();
    this.scene.clear();
  }
}

/**
 * Whether a plane cuts an element deeply enough to need a cap. If only a thin layer remains, its surface is
 * shown instead.
 */
function isThrough({ axis, at, keeps }: CutPlane, { box }: SceneElement): boolean {
  const below = at - box.min[axis];
  const above = box.max[axis] - at;
  return Math.min(below, above) > 0 && (keeps > 0 ? above : below) > THIN_LAYER;
}

/**
 * Groups elements that don't overlap in the image. If two elements overlap, the later one belongs to a later
 * group.
 */
function groupsWithoutOverlap(
  elements: readonly CutElement[],
  camera: Camera,
): readonly (readonly CutElement[])[] {
  camera.updateMatrixWorld();
  const groups: CutElement[][] = [];
  const placed: { readonly area: Box3; readonly group: number }[] = [];
  for (const element of elements) {
    const area = areaInPicture(element.shape.box, camera);
    const group = placed.reduce(
      (first, other) => (other.group >= first && other.area.intersectsBox(area) ? other.group + 1 : first),
      0,
    );
    placed.push({ area, group });
    const together = groups[group] ?? [];
    groups[group] = together;
    together.push(element);
  }
  return groups;
}

/** Returns the area of a box in the image, or the whole image if the box extends behind the camera. */
function areaInPicture(box: Box3, camera: Camera): Box3 {
  const area = new Box3();
  const { min, max } = box.clone().expandByScalar(2 * MARGIN);
  for (const x of [min.x, max.x]) {
    for (const y of [min.y, max.y]) {
      for (const z of [min.z, max.z]) {
        const corner = new Vector3(x, y, z).applyMatrix4(camera.matrixWorldInverse);
        if (corner.z >= 0) return new Box3(new Vector3(-1, -1, 0), new Vector3(1, 1, 0));
        area.expandByPoint(corner.applyMatrix4(camera.projectionMatrix).setZ(0));
      }
    }
  }
  return area;
}

/** Returns a rectangle in the plane for each element, slightly behind the cut. */
function capsGeometry(
  elements: readonly CutElement[],
  { axis, at, keeps }: CutPlane,
  colourOf: (index: number) => string,
): BufferGeometry {
  const [one, other] =
    axis === 'x' ? (['y', 'z'] as const) : axis === 'y' ? (['x', 'z'] as const) : (['x', 'y'] as const);
  const points: Vector3[] = [];
  const colours: number[] = [];
  const codes: number[] = [];
  const corners: number[] = [];
  for (const { index, shape } of elements) {
    const { min, max } = shape.box.clone().expandByScalar(MARGIN);
    const first = points.length;
    corners.push(...[0, 1, 2, 0, 2, 3].map((corner) => first + corner));
    const colour = new Color(colourOf(index)).toArray();
    for (const [alongOne, alongOther] of [
      [min[one], min[other]],
      [max[one], min[other]],
      [max[one], max[other]],
      [min[one], max[other]],
    ] as const) {
      const point = new Vector3();
      point[axis] = at + keeps * OFFSET;
      point[one] = alongOne;
      point[other] = alongOther;
      points.push(point);
      colours.push(...colour);
      codes.push(...elementCode(index), 0);
    }
  }
  return new BufferGeometry()
    .setFromPoints(points)
    .setIndex(corners)
    .setAttribute('color', new BufferAttribute(new Float32Array(colours), 3))
    .setAttribute(CODE_ATTRIBUTE, new BufferAttribute(new Uint8Array(codes), 4, true));
}

function boxAround(shapes: readonly SceneElement[]): BufferGeometry {
  const box = new Box3();
  for (const shape of shapes) box.union(shape.box);
  const { x, y, z } = box.expandByScalar(2 * MARGIN).getSize(new Vector3());
  const centre = box.getCenter(new Vector3());
  return new BoxGeometry(x, y, z).translate(centre.x, centre.y, centre.z);
}
