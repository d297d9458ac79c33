import { followStories } from '../../../../shared/cad/archicad/followStories';
import type { PlanDocument, PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import type { EditGhost } from '../../../plans/tools/previewShapes';
import type { ArchicadEditorState, EditSpec, Movement } from '../editorTypes';
import { withOwnedIds } from '../geometry/openings';
import { mirrorPoint, rotatePoint } from '../geometry/points';
import { applyOpeningRules } from './openingRules';
import { isMovement } from './operations';

/** Shows the effect of edits before Archicad has carried them out. */

type Ids = readonly string[];
type PointMap = (point: PlanPoint) => PlanPoint;

/** Elements that move in the same way, including those attached to them. */
export interface MovedElements {
  readonly ids: ReadonlySet<string>;
  readonly map: PointMap;
}

/** Returns how an edit moves its elements, or null if it only copies or doesn't move them. */
function movementOf(spec: EditSpec, ids: Ids, plan: PlanDocument): Movement | null {
  if (!isMovement(spec)) return null;
  if (spec.op === 'ac.rotate') return { ids, rotate: { origin: spec.origin, angle: spec.angle } };
  if (spec.op === 'ac.mirror') return { ids, mirror: spec.axis };
  const { offsets } = applyOpeningRules(plan, spec, ids);
  const [dx, dy] = spec.by;
  return offsets ? { ids: [...offsets.keys()], offsets } : { ids, by: [dx, dy] };
}

/** `moving` also contains the attached elements. */
export function movedElements(movement: Movement, moving: ReadonlySet<string>): readonly MovedElements[] {
  const shift =
    ([dx, dy]: readonly [number, number]): PointMap =>
    ({ x, y }) => ({ x: x + dx, y: y + dy });
  if ('by' in movement) return [{ ids: moving, map: shift(movement.by) }];
  if ('offsets' in movement)
    return [...movement.offsets].map(([id, by]) => ({ ids: new Set([id]), map: shift(by) }));
  if ('rotate' in movement) {
    const [x, y] = movement.rotate.origin;
    return [{ ids: moving, map: (point) => rotatePoint(point, { x, y }, movement.rotate.angle) }];
  }
  const [a, b] = movement.mirror.map(([x, y]) => ({ x, y }));
  return a && b ? [{ ids: moving, map: (point) => mirrorPoint(point, a, b) }] : [];
}

/** Combines movements that follow each other. Elements with the same movements are listed together. */
export function combineMovements(
  movements: readonly Movement[],
  elements: readonly PlanElement[],
): readonly MovedElements[] {
  const paths = new Map<string, { readonly key: string; readonly map: PointMap }>();
  for (const [index, movement] of movements.entries()) {
    const groups = movedElements(movement, withOwnedIds(elements, movement.ids));
    for (const [group, { ids, map }] of groups.entries()) {
      for (const id of ids) {
        const before = paths.get(id);
        paths.set(id, {
          key: `${before?.key ?? ''} ${index}.${group}`,
          map: before ? (point) => map(before.map(point)) : map,
        });
      }
    }
  }
  const moved = new Map<string, { readonly ids: Set<string>; readonly map: PointMap }>();
  for (const [id, { key, map }] of paths) {
    const known = moved.get(key) ?? { ids: new Set(), map };
    known.ids.add(id);
    moved.set(key, known);
  }
  return [...moved.values()];
}

export interface PlannedChanges {
  /** Movements in the order in which Archicad carries them out. */
  readonly movements: readonly Movement[];
  /** Elements with their positions after all these movements. */
  readonly moved: readonly MovedElements[];
  readonly deleted: Ids;
  readonly added: readonly EditGhost[];
}

type Edits = Pick<ArchicadEditorState, 'sent' | 'pending'>;

/** Always the same list for plans without deletions, because `visiblePlan` compares it with the last one. */
const NOTHING_DELETED: Ids = [];
const known = new WeakMap<PlanDocument, Edits & { readonly changes: PlannedChanges }>();

/** Returns how the edits on their way to Archicad and the held edits will change a drawing. */
export function plannedChanges(
  { sent, pending }: Edits,
  plan: PlanDocument,
  databaseId: string | null,
): PlannedChanges {
  const last = known.get(plan);
  if (last?.sent === sent && last.pending === pending) return last.changes;
  const movements: Movement[] = [];
  const deleted: string[] = [];
  const added: EditGhost[] = [];
  for (const each of [...sent, ...pending]) {
    const { ids, stories = [] } = each;
    const spec = each.databaseId === databaseId ? followStories(each.spec, stories, plan.stories) : null;
    if (!spec) continue;
    if (spec.op === 'ac.delete') deleted.push(...withOwnedIds(plan.elements, ids));
    if (spec.op === 'create') {
      added.push({ story: spec.story, shapes: spec.ghost, queued: pending.includes(each) });
    }
    const movement = movementOf(spec, ids, plan);
    if (movement) movements.push(movement);
  }
  const changes = {
    movements,
    moved: combineMovements(movements, plan.elements),
    deleted: deleted.length > 0 ? deleted : NOTHING_DELETED,
    added,
  };
  known.set(plan, { sent, pending, changes });
  return changes;
}
