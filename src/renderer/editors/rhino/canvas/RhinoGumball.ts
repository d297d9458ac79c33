import {
  BoxGeometry,
  BufferGeometry,
  ConeGeometry,
  Group,
  Line,
  LineBasicMaterial,
  type Material,
  MathUtils,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  OrthographicCamera,
  Plane,
  Vector3,
} from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import { numberIn } from '../../../kit/text/typedNumber';
import { rhinoLengthIn } from '../commands/typedPoint';
import type { RhinoEngine, RhinoFrame, RhinoView } from '../editorTypes';
import { identityFrame, rhinoDirToViewer, rhinoToViewer, transformAbout } from '../scene/frame';
import { ScreenProjection } from '../scene/wirePicking';
import { alongAxis } from './viewCameras';

// Sizes in pixels, the same in all views.
const SHAFT = 90;
const ARROW = { radius: 4, height: 12, sides: 12, at: 96, reach: 10 };
const BOX = { edge: 6, at: 58, reach: 8 };
const ARC = { radius: 62, sides: 16, reach: 8 };
const SHAFT_REACH = 6;
/** Angle in radians by which the arcs are turned away from the axes. */
const ARC_START = 0.12;
const MIN_SCALE = 0.001;
/** Sine of the smallest angle to the viewing direction at which a handle is usable. */
const MIN_SLANT = 0.1;

type AxisIndex = 0 | 1 | 2;

export interface RhinoGumballHandle {
  readonly kind: 'move' | 'scale' | 'rotate';
  readonly axis: AxisIndex;
}

interface Axis {
  readonly index: AxisIndex;
  /** Direction in model coordinates. */
  readonly world: Vector3;
  /** Direction in the drawn scene. */
  readonly drawn: Vector3;
  readonly color: string;
}

const axis = (index: AxisIndex, world: RhinoPoint, color: string): Axis => ({
  index,
  world: new Vector3(...world),
  drawn: rhinoDirToViewer(world),
  color,
});

const X = axis(0, [1, 0, 0], '#D94C4C');
const Y = axis(1, [0, 1, 0], '#35A853');
const Z = axis(2, [0, 0, 1], '#3F7FE0');
/** Each axis with the two axes that it rotates, in the direction of the rotation. */
const AXES = [
  { axis: X, next: Y, after: Z },
  { axis: Y, next: Z, after: X },
  { axis: Z, next: X, after: Y },
] as const;

/**
 * Returns a point on the rotation arc of an axis, relative to the centre of the handles. `part` ranges from 0
 * to 1.
 */
function arcPoint({ next, after }: (typeof AXES)[number], part: number): Vector3 {
  const angle = ARC_START + (part * Math.PI) / 2;
  return new Vector3()
    .addScaledVector(next.drawn, Math.cos(angle) * ARC.radius)
    .addScaledVector(after.drawn, Math.sin(angle) * ARC.radius);
}

interface Drag {
  readonly handle: RhinoGumballHandle;
  readonly view: RhinoView;
  /** Vector from the centre to the point where a rotation started. */
  readonly start: Vector3;
  /** Position on the axis where the drag started. */
  readonly startT: number;
  /** Distance or angle of the last movement, whose sign a typed value takes over. */
  amount: number;
}

/** The handles that move, scale and rotate the selection. They have the same size in all views. */
export class RhinoGumball {
  readonly #group = new Group();
  readonly #parts: {
    readonly object: Line | Mesh;
    readonly kind: RhinoGumballHandle['kind'];
    readonly axis: Axis;
  }[] = [];
  #world: RhinoPoint | null = null;
  #frame = identityFrame;
  #drag: Drag | null = null;

  constructor(private readonly engine: RhinoEngine) {
    for (const each of AXES) this.#build(each);
    this.#group.visible = false;
    engine.overlays.add(this.#group);
  }

  #build(each: (typeof AXES)[number]): void {
    const { drawn, color } = each.axis;
    const look = { color, depthTest: false, transparent: true };
    const lines = new LineBasicMaterial(look);
    const arc = Array.from({ length: ARC.sides + 1 }, (_, side) => arcPoint(each, side / ARC.sides));
    const line = (points: Vector3[]) => new Line(new BufferGeometry().setFromPoints(points), lines);
    this.#add(line([new Vector3(), drawn.clone().multiplyScalar(SHAFT)]), 10, 'move', each.axis);
    this.#add(line(arc), 10, 'rotate', each.axis);
    const solids = new MeshBasicMaterial(look);
    const arrow = new Mesh(new ConeGeometry(ARROW.radius, ARROW.height, ARROW.sides), solids);
    arrow.quaternion.setFromUnitVectors(new Vector3(0, 1, 0), drawn);
    arrow.position.copy(drawn).multiplyScalar(ARROW.at);
    const box = new Mesh(new BoxGeometry(BOX.edge, BOX.edge, BOX.edge), solids);
    box.position.copy(drawn).multiplyScalar(BOX.at);
    this.#add(arrow, 11, 'move', each.axis);
    this.#add(box, 11, 'scale', each.axis);
  }

  #add(object: Line | Mesh, order: number, kind: RhinoGumballHandle['kind'], axis: Axis): void {
    object.renderOrder = order;
    this.#parts.push({ object, kind, axis });
    this.#group.add(object);
  }

  /**
   * Whether a handle is usable in a view. An arrow that points at the viewer can't be dragged, and an arc
   * seen from its edge would cover an arrow.
   */
  #isUsable({ camera }: RhinoView, kind: RhinoGumballHandle['kind'], { drawn }: Axis): boolean {
    const look =
      camera instanceof OrthographicCamera
        ? camera.getWorldDirection(new Vector3())
        : this.#center.clone().sub(camera.position).normalize();
    const along = Math.abs(look.dot(drawn));
    return (kind === 'rotate' ? along : Math.sqrt(Math.max(0, 1 - along * along))) > MIN_SLANT;
  }

  get #center(): Vector3 {
    return this.#group.position;
  }

  /** Moves the handles to a point, or hides them for null. */
  place(point: RhinoPoint | null, frame: RhinoFrame): void {
    this.#world = point;
    this.#frame = frame;
    this.#group.visible = point !== null;
    if (point) this.#center.copy(rhinoToViewer(frame, point));
    this.engine.requestRender();
  }

  /** Called before each view is drawn, so that the handles have the same size in all of them. */
  scaleFor(view: RhinoView): void {
    if (!this.#group.visible) return;
    this.#group.scale.setScalar(this.engine.pixelAt(view, this.#center));
    for (const { object, kind, axis } of this.#parts) object.visible = this.#isUsable(view, kind, axis);
  }

  hit(view: RhinoView, x: number, y: number): RhinoGumballHandle | null {
    if (!this.#group.visible) return null;
    const pixel = this.engine.pixelAt(view, this.#center);
    const projection = new ScreenProjection(view);
    const isNear = (offset: Vector3, reach: number) => {
      const point = offset.multiplyScalar(pixel).add(this.#center);
      return (
        projection.project(point.toArray(), 0) && Math.hypot(projection.x - x, projection.y - y) <= reach
      );
    };
    const isNearAxis = ({ drawn }: Axis, at: number, reach: number) =>
      isNear(drawn.clone().multiplyScalar(at), reach);

    for (const { axis } of AXES) {
      if (!this.#isUsable(view, 'move', axis)) continue;
      if (isNearAxis(axis, BOX.at, BOX.reach)) return { kind: 'scale', axis: axis.index };
      if (isNearAxis(axis, ARROW.at, ARROW.reach)) return { kind: 'move', axis: axis.index };
    }
    for (const each of AXES) {
      const { axis } = each;
      for (let k = 0; k <= 12 && this.#isUsable(view, 'rotate', axis); k++) {
        if (isNear(arcPoint(each, k / 12), ARC.reach)) return { kind: 'rotate', axis: axis.index };
      }
      for (let k = 1; k <= 8 && this.#isUsable(view, 'move', axis); k++) {
        if (isNearAxis(axis, (k / 8) * SHAFT, SHAFT_REACH)) return { kind: 'move', axis: axis.index };
      }
    }
    return null;
  }

  /**
   * Returns the position of the pointer along an axis, relative to the centre. Returns 0 if the axis points
   * at the viewer.
   */
  #along(view: RhinoView, { drawn }: Axis, x: number, y: number): number {
    return alongAxis(this.engine.ray(view, x, y), this.#center, drawn) ?? 0;
  }

  /**
   * Returns the vector from the centre to the pointer in the rotation plane of an axis, or null if the
   * pointer misses the plane.
   */
  #onPlane(view: RhinoView, { drawn }: Axis, x: number, y: number): Vector3 | null {
    const plane = new Plane().setFromNormalAndCoplanarPoint(drawn, this.#center);
    return this.engine.ray(view, x, y).intersectPlane(plane, new Vector3())?.sub(this.#center) ?? null;
  }

  begin(view: RhinoView, handle: RhinoGumballHandle, x: number, y: number): void {
    const { axis } = AXES[handle.axis];
    const start =
      handle.kind === 'rotate' ? (this.#onPlane(view, axis, x, y) ?? new Vector3(1, 0, 0)) : new Vector3();
    this.#drag = { handle, view, start, startT: this.#along(view, axis, x, y), amount: 0 };
  }

  /** Returns the transform since the start of the drag, in model coordinates. */
  update(x: number, y: number): Matrix4 | null {
    if (!this.#drag) return null;
    const amount = this.#amountAt(this.#drag, x, y);
    if (amount === null) return null;
    this.#drag.amount = amount;
    return this.#transformBy(amount);
  }

  /**
   * Returns the transform for a value that the user types during the drag: a distance, a factor or an angle in
   * degrees. Without a sign, it follows the direction of the drag. Null if the text is not valid.
   */
  typed(text: string, unit: number | undefined): Matrix4 | null {
    if (!this.#drag) return null;
    const { handle, amount } = this.#drag;
    const value = handle.kind === 'move' ? rhinoLengthIn(text, unit) : numberIn(text);
    if (value === null) return null;
    if (handle.kind === 'scale') return value > 0 ? this.#transformBy(value) : null;
    const signed = amount < 0 && !/^\s*[-+]/.test(text) ? -value : value;
    return this.#transformBy(handle.kind === 'rotate' ? MathUtils.degToRad(signed) : signed);
  }

  /** Returns the distance, factor or angle of the drag, or null if the pointer misses the plane of a rotation. */
  #amountAt({ handle, view, start, startT }: Drag, x: number, y: number): number | null {
    const { axis } = AXES[handle.axis];
    switch (handle.kind) {
      case 'move':
        return (this.#along(view, axis, x, y) - startT) / this.#frame.scale;
      case 'scale': {
        // A drag that starts at the centre would scale by a huge factor, so it has no effect.
        const isMiddle = Math.abs(startT) < this.engine.pixelAt(view, this.#center);
        return isMiddle ? 1 : Math.max(MIN_SCALE, this.#along(view, axis, x, y) / startT);
      }
      case 'rotate': {
        const point = this.#onPlane(view, axis, x, y);
        return point && Math.atan2(start.clone().cross(point).dot(axis.drawn), start.dot(point));
      }
    }
  }

  #transformBy(amount: number): Matrix4 | null {
    if (!this.#drag || !this.#world) return null;
    const { handle } = this.#drag;
    const { world } = AXES[handle.axis].axis;
    switch (handle.kind) {
      case 'move':
        return new Matrix4().makeTranslation(world.clone().multiplyScalar(amount));
      case 'scale': {
        const factors = new Vector3(1, 1, 1).addScaledVector(world, amount - 1);
        return transformAbout(this.#world, new Matrix4().makeScale(factors.x, factors.y, factors.z));
      }
      case 'rotate':
        return transformAbout(this.#world, new Matrix4().makeRotationAxis(world, amount));
    }
  }

  end(): void {
    this.#drag = null;
  }

  dispose(): void {
    this.#group.removeFromParent();
    const materials = new Set<Material>();
    for (const { object } of this.#parts) {
      const { geometry, material } = object;
      geometry.dispose();
      for (const each of [material].flat()) materials.add(each);
    }
    for (const material of materials) material.dispose();
  }
}
