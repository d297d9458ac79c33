import { Box3, Matrix4, Vector3 } from 'three';
import type { SurfaceBox } from '../../../shared/cad/archicad/surfaces';

/** Converts points of Archicad to the loaded model, after their axes have been swapped to Y up. */
export interface ArchicadTransform {
  readonly scale: number;
  readonly offset: Vector3;
}

export interface BoxPair {
  readonly archicad: SurfaceBox;
  readonly model: Box3;
}

/** Minimum length in metres of sides that are used to estimate the scale. Shorter ones are too inaccurate. */
const MIN_LENGTH = 0.05;
const MIN_THICKNESS = 0.01;
const AXES = ['x', 'y', 'z'] as const;

/** Converts a box from Archicad's axes with Z up to those of the view with Y up. */
function archicadBoxToView(
  [minX, minY, minZ, maxX, maxY, maxZ]: SurfaceBox,
  transform: ArchicadTransform | null,
  target = new Box3(),
): Box3 {
  target.min.set(minX, minZ, -maxY);
  target.max.set(maxX, maxZ, -minY);
  if (transform) {
    for (const corner of [target.min, target.max]) {
      corner.multiplyScalar(transform.scale).add(transform.offset);
    }
  }
  return target;
}

/** Returns the inverse matrix, which converts points of the model to Archicad. */
export function modelToArchicad({ scale, offset }: ArchicadTransform): Matrix4 {
  const turn = new Matrix4().set(1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1);
  return turn
    .multiply(new Matrix4().makeScale(1 / scale, 1 / scale, 1 / scale))
    .multiply(new Matrix4().makeTranslation(-offset.x, -offset.y, -offset.z));
}

/**
 * Estimates the transform from Archicad to the export, which may have other units and another origin.
 * Compares elements that exist in both. Returns null if most of them don't match.
 */
export function estimateArchicadTransform(pairs: readonly BoxPair[]): ArchicadTransform | null {
  const boxes = pairs.map(({ archicad, model }) => ({ model, view: archicadBoxToView(archicad, null) }));
  const sizes = boxes.map(
    ({ model, view }) => [model.getSize(new Vector3()), view.getSize(new Vector3())] as const,
  );
  const scale = upperMedian(
    sizes.flatMap(([model, view]) =>
      AXES.flatMap((axis) =>
        Math.min(model[axis], view[axis]) > MIN_LENGTH ? model[axis] / view[axis] : [],
      ),
    ),
  );
  if (!(scale > 0)) return null;

  const shifts = boxes.map(({ model, view }) =>
    model.getCenter(new Vector3()).sub(view.getCenter(new Vector3()).multiplyScalar(scale)),
  );
  const [x, y, z] = AXES.map((axis) => upperMedian(shifts.map((shift) => shift[axis])));
  const transform = { scale, offset: new Vector3(x, y, z) };
  const agreeing = pairs.filter(({ archicad, model }) => {
    const expected = archicadBoxToView(archicad, transform);
    const both = volumeOf(expected.clone().intersect(model));
    return both >= volumeOf(expected.union(model)) / 2;
  });
  return 2 * agreeing.length >= pairs.length ? transform : null;
}

/** Returns NaN for an empty list. */
function upperMedian(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

function volumeOf(box: Box3): number {
  if (box.isEmpty()) return 0;
  const size = box.getSize(new Vector3());
  return AXES.reduce((volume, axis) => volume * Math.max(MIN_THICKNESS, size[axis]), 1);
}
