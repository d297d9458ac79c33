import { Matrix4, Vector3 } from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { RhinoCreateOp } from '../../../../shared/cad/rhino/operations';
import type { RhinoFrame, RhinoQueuedEdit } from '../editorTypes';
import { rhinoMatrixToViewer, rhinoToViewer } from './frame';

/** The effect of queued edits on existing objects. */
export interface QueuedObjectChanges {
  readonly deleted: ReadonlySet<string>;
  /** Transforms of moved objects, in model coordinates. */
  readonly moved: ReadonlyMap<string, Matrix4>;
}

export function queuedObjectChanges(pending: readonly RhinoQueuedEdit[]): QueuedObjectChanges {
  const deleted = new Set<string>();
  const moved = new Map<string, Matrix4>();
  for (const operation of pending.flatMap(({ operations }) => operations)) {
    if (operation.op === 'rh.delete') for (const id of operation.ids) deleted.add(id);
    if (operation.op !== 'rh.transform' || operation.copy) continue;
    const matrix = new Matrix4().fromArray([...operation.matrix]).transpose();
    for (const id of operation.ids) moved.set(id, matrix.clone().multiply(moved.get(id) ?? new Matrix4()));
  }
  return { deleted, moved };
}

type Wires = ReadonlyMap<string, { readonly positions: Float32Array }>;

/**
 * Returns line segments that preview queued edits: moved objects at their new position, and new objects that
 * consist of lines.
 */
export function queuedLines(
  pending: readonly RhinoQueuedEdit[],
  wires: Wires,
  frame: RhinoFrame,
): Float32Array {
  const points: number[] = [];
  const point = new Vector3();
  for (const [id, transform] of queuedObjectChanges(pending).moved) {
    const matrix = rhinoMatrixToViewer(frame, transform);
    const { positions = new Float32Array() } = wires.get(id) ?? {};
    for (let at = 0; at < positions.length; at += 3) {
      points.push(...point.fromArray(positions, at).applyMatrix4(matrix).toArray());
    }
  }
  for (const operation of pending.flatMap(({ operations }) => operations)) {
    const line = operation.op === 'rh.create' ? cornersOf(operation) : [];
    const drawn = line.map((corner) => rhinoToViewer(frame, corner).toArray());
    for (const [at, end] of drawn.slice(1).entries()) points.push(...(drawn[at] ?? end), ...end);
  }
  return new Float32Array(points);
}

function cornersOf(operation: RhinoCreateOp): readonly RhinoPoint[] {
  switch (operation.kind) {
    case 'line':
      return [operation.from, operation.to];
    case 'polyline': {
      const { points, closed } = operation;
      return closed ? [...points, ...points.slice(0, 1)] : points;
    }
    case 'curve':
      return operation.points;
    case 'arc':
      return [operation.start, operation.through, operation.end];
    default:
      return [];
  }
}
