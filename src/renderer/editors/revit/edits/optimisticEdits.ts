import type { PlanPoint } from '../../../../shared/cad/plan';
import type {
  RevitDocState,
  RevitEditSpec,
  RevitMove,
  RevitOptimisticElements,
  RevitParameters,
  RevitPendingOp,
} from '../editorTypes';
import { activeRevitView, usesViewPlan } from '../store/readers';

type Optimistic = RevitOptimisticElements;
type Details = RevitDocState['details'];

const NOTHING: Omit<Optimistic, 'added'> = { hidden: new Set(), moved: new Map(), params: new Map() };

function withEdit(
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
  if (spec.type !== 'create') return withEdit(preview, spec, ids, details);
  const { key, story, ghost: shapes } = spec;
  const ghost = { key, story, shapes, created: null, until: null, queued: true };
  return { ...preview, added: new Map(preview.added).set(key, ghost) };
}

type Known = Pick<RevitDocState, 'optimistic' | 'details' | 'pendingOps' | 'openViews' | 'activeViewId'>;

const known = new WeakMap<
  RevitDocState['optimistic'],
  Pick<Known, 'pendingOps'> & {
    readonly details: Details | null;
    readonly idsIn: 'ids' | 'viewIds';
    readonly preview: Optimistic;
  }
>();

/**
 * Returns what the active view shows differently because of edits that were sent to Revit, and of edits that
 * wait for the agent.
 */
export function optimisticElements(state: Known): Optimistic {
  const { optimistic, pendingOps } = state;
  const { sent, added } = optimistic;
  const idsIn = usesViewPlan(activeRevitView(state)) ? 'viewIds' : 'ids';
  // Details change often, for example with the selection. A new result draws the whole plan again.
  const needsDetails = [...sent.values(), ...pendingOps].some(({ spec }) => spec.type === 'set');
  const details = needsDetails ? state.details : null;
  const last = known.get(optimistic);
  if (last?.pendingOps === pendingOps && last.idsIn === idsIn && last.details === details)
    return last.preview;
  const withSent = [...sent.values()].reduce<Optimistic>(
    (sum, edit) => withEdit(sum, edit.spec, edit[idsIn], state.details),
    { ...NOTHING, added },
  );
  const preview = pendingOps.reduce((sum, op) => withWaiting(sum, op, state.details), withSent);
  known.set(optimistic, { details, pendingOps, idsIn, preview });
  return preview;
}
