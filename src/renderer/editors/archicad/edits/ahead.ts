import type { PlanDocument, PlanPoint } from '../../../../shared/cad/plan';
import type { EditGhost, EditSpec, MovedState, PendingEdit } from '../editorTypes';
import { withOwnedIds } from '../geometry/openings';
import { mirrorPoint, rotatePoint } from '../geometry/points';
import { applyOpeningRules } from './openingRules';
import type { OpeningOffsets } from './openingSlides';
import { isTransformSpec } from './operations';

/** Shows the effect of edits before Archicad has carried them out. */

type Ids = readonly string[];
type PointMap = (point: PlanPoint) => PlanPoint;

/** Elements that move in the same way, including those attached to them. */
export interface MovedElements {
  readonly ids: ReadonlySet<string>;
  readonly map: PointMap;
}

export function movedBy(
  spec: EditSpec,
  ids: Ids,
  until: number,
  offsets: OpeningOffsets | undefined,
): MovedState | null {
  if (!isTransformSpec(spec) || spec.op === 'ac.multiply' || spec.copy) return null;
  if (spec.op === 'ac.rotate') {
    return { ids, until, rotate: { origin: spec.origin, angle: spec.angle } };
  }
  if (spec.op === 'ac.mirror') return { ids, until, mirror: spec.axis };
  const [dx, dy] = spec.by;
  return offsets ? { ids: [...offsets.keys()], until, offsets } : { ids, until, by: [dx, dy] };
}

/** `moving` also contains the attached elements. */
export function movedElements(moved: MovedState, moving: ReadonlySet<string>): readonly MovedElements[] {
  const shift =
    ([dx, dy]: readonly [number, number]): PointMap =>
    ({ x, y }) => ({ x: x + dx, y: y + dy });
  if ('by' in moved) return [{ ids: moving, map: shift(moved.by) }];
  if ('offsets' in moved)
    return [...moved.offsets].map(([id, by]) => ({ ids: new Set([id]), map: shift(by) }));
  if ('rotate' in moved) {
    const [x, y] = moved.rotate.origin;
    return [{ ids: moving, map: (point) => rotatePoint(point, { x, y }, moved.rotate.angle) }];
  }
  const [a, b] = moved.mirror.map(([x, y]) => ({ x, y }));
  return a && b ? [{ ids: moving, map: (point) => mirrorPoint(point, a, b) }] : [];
}

export interface QueuedPlanChanges {
  /** Elements with their positions after all held edits. */
  readonly moved: readonly MovedElements[];
  readonly deleted: Ids;
  readonly added: readonly EditGhost[];
}

/** Returns how the held edits will change a drawing. */
export function queuedPlanChanges(
  pending: readonly PendingEdit[],
  plan: PlanDocument,
  databaseId: string | null,
): QueuedPlanChanges {
  const movements = new Map<string, { readonly editKey: string; readonly map: PointMap }>();
  const deleted: string[] = [];
  const added: EditGhost[] = [];
  for (const { id: edit, spec, ids, databaseId: target } of pending) {
    if (target !== databaseId) continue;
    if (spec.op === 'ac.delete') deleted.push(...withOwnedIds(plan.elements, ids));
    if (spec.op === 'create') {
      added.push({ key: spec.key, story: spec.story, shapes: spec.ghost, created: null, queued: true });
    }
    const moved = isTransformSpec(spec)
      ? movedBy(spec, ids, Number.POSITIVE_INFINITY, applyOpeningRules(plan, spec, ids).offsets)
      : null;
    if (!moved) continue;
    for (const { ids: alike, map } of movedElements(moved, withOwnedIds(plan.elements, moved.ids))) {
      for (const id of alike) {
        const before = movements.get(id);
        movements.set(id, {
          editKey: `${before?.editKey ?? ''} ${edit}`,
          map: before ? (point) => map(before.map(point)) : map,
        });
      }
    }
  }
  const groups = new Map<string, { readonly ids: Set<string>; readonly map: PointMap }>();
  for (const [id, { editKey, map }] of movements) {
    const known = groups.get(editKey) ?? { ids: new Set(), map };
    known.ids.add(id);
    groups.set(editKey, known);
  }
  return { moved: [...groups.values()], deleted, added };
}
