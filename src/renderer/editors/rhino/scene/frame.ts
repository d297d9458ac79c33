import { Matrix4, Vector3 } from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import { rhinoViewerPoint } from '../../../../shared/cad/rhino/glb';
import { isRecord } from '../../../../shared/isRecord';
import type { PreparedModel } from '../../../models/preparedModel';
import type { RhinoFrame } from '../editorTypes';

export const identityFrame: RhinoFrame = { scale: 1, origin: [0, 0, 0] };

/** Returns the unit and the origin that the core wrote into the file of the model. */
export function rhinoFrameOf(model: Pick<PreparedModel, 'root'>): RhinoFrame {
  return { scale: rhinoUnitOf(model) ?? 1, origin: rhinoOriginOf(model) ?? [0, 0, 0] };
}

/** Returns the origin of the model in the document's coordinates, or null if its file doesn't name one. */
export function rhinoOriginOf(model: Pick<PreparedModel, 'root'>): RhinoPoint | null {
  const { origin } = extrasOf(model);
  return isPoint(origin) ? origin : null;
}

/** Returns the length of the model's unit in metres, or null if its file doesn't name one. */
export function rhinoUnitOf(model: Pick<PreparedModel, 'root'>): number | null {
  const { unit_scale_m: unit } = extrasOf(model);
  return typeof unit === 'number' && unit > 0 ? unit : null;
}

function extrasOf({ root }: Pick<PreparedModel, 'root'>): Readonly<Record<string, unknown>> {
  const extras: unknown = root.children[0]?.userData;
  return isRecord(extras) ? extras : {};
}

/** Whether two units have the same length. Rhino and its files round them differently. */
export const isSameUnit = (one: number, other: number): boolean => Math.abs(one / other - 1) < 1e-6;

/** Whether an origin is less than a millimetre from that of the frame. */
export const isSameOrigin = ({ scale, origin }: RhinoFrame, other: RhinoPoint): boolean =>
  origin.every((value, axis) => Math.abs(value - (other[axis] ?? 0)) * scale < 0.001);

const isPoint = (value: unknown): value is RhinoPoint =>
  Array.isArray(value) && value.length === 3 && value.every((part) => Number.isFinite(part));

export const rhinoToViewer = (frame: RhinoFrame, [x, y, z]: RhinoPoint): Vector3 =>
  new Vector3(...rhinoViewerPoint(frame, x, y, z));

export const viewerToRhino = ({ scale, origin }: RhinoFrame, { x, y, z }: Vector3): RhinoPoint => [
  x / scale + origin[0],
  -z / scale + origin[1],
  y / scale + origin[2],
];

export const rhinoDirToViewer = ([x, y, z]: RhinoPoint): Vector3 => new Vector3(x, z, -y);

/** Converts a transform in model coordinates into one for the drawn scene. */
export function rhinoMatrixToViewer({ scale, origin }: RhinoFrame, matrix: Matrix4): Matrix4 {
  const s = 1 / scale;
  const toModel = new Matrix4(s, 0, 0, origin[0], 0, 0, -s, origin[1], 0, s, 0, origin[2], 0, 0, 0, 1);
  return toModel.clone().invert().multiply(matrix).multiply(toModel);
}

/** Returns a transform that uses the given point as its origin. */
export function transformAbout([x, y, z]: RhinoPoint, transform: Matrix4): Matrix4 {
  return new Matrix4()
    .makeTranslation(x, y, z)
    .multiply(transform)
    .multiply(new Matrix4().makeTranslation(-x, -y, -z));
}

/** Returns the matrix in row-major order, as Rhino expects it. */
export const toRhinoMatrix = (matrix: Matrix4): readonly number[] => matrix.clone().transpose().toArray();
