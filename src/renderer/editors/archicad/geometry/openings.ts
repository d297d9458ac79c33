import type { OpeningBlock, PlanDocument, PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import type { DoorHand } from '../../../plans/tools/openingShapes';
import { roundCoord } from './points';

/** Positions of a wall's reference line, in the order of Archicad's list. */
export const REFERENCE_LINE_OPTIONS = [
  { value: 'Outside', label: 'Exterior Face' },
  { value: 'Center', label: 'Center' },
  { value: 'Inside', label: 'Interior Face' },
  { value: 'CoreOutside', label: 'Core Exterior' },
  { value: 'CoreCenter', label: 'Core Center' },
  { value: 'CoreInside', label: 'Core Interior' },
] as const;

/** Returns the distances of a wall's faces from its reference line, as seen from the start of the wall. */
export function wallFaceOffsets(
  referenceLine: string | undefined,
  flipped: boolean,
  thickness: number,
  offset = 0,
): { readonly left: number; readonly right: number } {
  const location = referenceLine?.replace(/^Core/, '');
  if (location !== 'Outside' && location !== 'Inside') return { left: thickness / 2, right: thickness / 2 };
  return (location === 'Outside') === flipped
    ? { left: thickness - offset, right: offset }
    : { left: offset, right: thickness - offset };
}

type OpeningFlags = Pick<OpeningBlock, 'oSide' | 'reflected'>;

export function openingSideFromHand({ side, hinge }: DoorHand): OpeningFlags & { readonly refSide: boolean } {
  const oSide = side === 'left';
  return { oSide, refSide: oSide, reflected: hinge === 'start' ? oSide : !oSide };
}

export function doorHandOf({ oSide, reflected }: OpeningFlags): DoorHand {
  return { side: oSide ? 'left' : 'right', hinge: oSide === reflected ? 'start' : 'end' };
}

/** Moves a door leaf to the other side of the wall. It stays hinged at the same end. */
export function flipOpeningSide({ oSide, reflected }: OpeningFlags): OpeningFlags {
  return { oSide: !oSide, reflected: !reflected };
}

/** Returns the offset that keeps an opening in place while the start of its wall moves. */
export function offsetOnReshapedWall(
  centerOffset: number,
  oldStart: PlanPoint,
  start: PlanPoint,
  end: PlanPoint,
): number {
  const before = Math.hypot(end.x - oldStart.x, end.y - oldStart.y) || 1;
  const place = {
    x: oldStart.x + ((end.x - oldStart.x) / before) * centerOffset,
    y: oldStart.y + ((end.y - oldStart.y) / before) * centerOffset,
  };
  const dx = end.x - start.x;
  const dy = end.y - start.y;
  return roundCoord(((place.x - start.x) * dx + (place.y - start.y) * dy) / (Math.hypot(dx, dy) || 1));
}

const ownerOf = ({ opening, parent }: PlanElement): string | undefined => opening?.owner ?? parent;

/** Removes elements that move together with another one in the list, such as a door with its wall. */
export function dropOwnedIds(plan: PlanDocument, ids: readonly string[]): readonly string[] {
  if (ids.length < 2) return ids;
  const elements = new Map(plan.elements.map((element) => [element.guid, element]));
  const chosen = new Set(ids);
  const ownerIn = (id: string) => {
    const element = elements.get(id);
    const owner = element && ownerOf(element);
    return owner && elements.has(owner) ? owner : undefined;
  };
  return ids.filter((id) => {
    // In damaged projects, elements can own each other.
    const seen = new Set([id]);
    for (let owner = ownerIn(id); owner && !seen.has(owner); owner = ownerIn(owner)) {
      if (chosen.has(owner)) return false;
      seen.add(owner);
    }
    return true;
  });
}

/**
 * Adds all elements that are attached to the given ones. Each gets the movement of its owner, unless it has
 * one of its own.
 */
export function withOwned<Value>(
  elements: readonly PlanElement[],
  values: ReadonlyMap<string, Value>,
): ReadonlyMap<string, Value> {
  const moving = new Map(values);
  const owned = elements.filter((element) => ownerOf(element));
  for (let before = 0; before !== moving.size; ) {
    before = moving.size;
    for (const element of owned) {
      const value = moving.get(ownerOf(element) ?? '');
      if (value !== undefined && !moving.has(element.guid)) moving.set(element.guid, value);
    }
  }
  return moving;
}

export function withOwnedIds(elements: readonly PlanElement[], ids: readonly string[]): ReadonlySet<string> {
  return new Set(withOwned(elements, new Map(ids.map((id) => [id, true]))).keys());
}
