import type { PlanPoint } from '../../../../shared/cad/plan';
import type {
  RevitDocState,
  RevitEditSpec,
  RevitMove,
  RevitOptimisticState,
  RevitParameters,
  RevitPendingOp,
} from '../editorTypes';

type Optimistic = RevitOptimisticState;
type Details = RevitDocState['details'];

/** Applies an edit to the optimistic state. */
export function withOptimisticEdit(
  preview: Optimistic,
  edit: RevitEditSpec,
  ids: readonly string[],
  details: Details,
): Optimistic {
  if (edit.type === 'delete') {
    const moved = new Map([...preview.moved].filter(([id]) => !ids.includes(id)));
    return { ...preview, moved, hidden: new Set([...preview.hidden, ...ids]) };
  }
  if (edit.type === 'move' || edit.type === 'rotate') {
    const moved = new Map(preview.moved);
    for (const id of ids) moved.set(id, combinedMove(moved.get(id) ?? { dx: 0, dy: 0 }, edit));
    return { ...preview, moved };
  }
  if (edit.type !== 'set') return preview;
  const value = typeof edit.value === 'object' ? edit.value.id : edit.value;
  const params = new Map(preview.params);
  for (const id of ids) {
    const known = details.get(id)?.record?.parameters[edit.key];
    if (!known) continue;
    const { display: _, ...parameter } = known;
    const next: RevitParameters[string] = {
      ...parameter,
      value,
      ...(edit.display !== undefined && { display: edit.display }),
    };
    params.set(id, { ...params.get(id), [edit.key]: next });
  }
  return { ...preview, params };
}

function combinedMove(
  { dx, dy, turn = 0 }: RevitMove,
  edit: Extract<RevitEditSpec, { readonly type: 'move' | 'rotate' }>,
): RevitMove {
  if (edit.type === 'move') return { dx: dx + edit.by[0], dy: dy + edit.by[1], ...(turn && { turn }) };
  const [x, y] = edit.origin;
  const turned = revitMovePoint({ dx: x, dy: y, turn: edit.angleDeg }, { x: dx - x, y: dy - y });
  return { dx: turned.x, dy: turned.y, turn: turn + edit.angleDeg };
}

/** Moves a point of the plan. */
export function revitMovePoint({ dx, dy, turn = 0 }: RevitMove, { x, y }: PlanPoint): PlanPoint {
  const angle = (turn * Math.PI) / 180;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  return { x: x * cos - y * sin + dx, y: x * sin + y * cos + dy };
}

function withWaiting(preview: Optimistic, { spec, ids }: RevitPendingOp, details: Details): Optimistic {
  if (spec.type !== 'create') return withOptimisticEdit(preview, spec, ids, details);
  const { key, story, ghost: shapes } = spec;
  const ghost = { key, story, shapes, created: null, until: null, queued: true };
  return { ...preview, added: new Map(preview.added).set(key, ghost) };
}

type Known = Pick<RevitDocState, 'optimistic' | 'details' | 'pendingOps'>;

const known = new WeakMap<readonly RevitPendingOp[], Known & { readonly preview: Optimistic }>();

/** Returns the optimistic state with all edits: those sent to Revit, and those that wait for the agent. */
export function optimisticElements({ optimistic, details, pendingOps }: Known): Optimistic {
  if (pendingOps.length === 0) return optimistic;
  const last = known.get(pendingOps);
  if (last?.optimistic === optimistic && last.details === details) return last.preview;
  const preview = pendingOps.reduce((sum, op) => withWaiting(sum, op, details), optimistic);
  known.set(pendingOps, { optimistic, details, pendingOps, preview });
  return preview;
}
