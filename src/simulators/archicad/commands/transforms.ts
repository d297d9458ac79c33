import { alongCourse } from '../../geometry/curves';
import { dot, minus, type Point } from '../../geometry/points';
import { type Archicad, REFUSED, Refusal } from '../Archicad';
import type { Element } from '../Project';
import { placeOf } from '../shape/shapes';
import { mirrored, moved, rotated, type Transform, transformed } from '../transform';
import { type Fields, newGuid, numberOf, pointOf, recordOf, reference } from '../values';
import { type Commands, carryOut, changeable, each, required } from './command';

const wallOpenings = new Set(['Door', 'Window']);

/**
 * Returns all elements of an element's group, which move together, or the element alone if it has no group or
 * groups are suspended.
 */
function groupOf({ project }: Archicad, element: Element): readonly Element[] {
  if (!element.group || project.kept.get('suspendGroups') === true) return [element];
  return [...project.elements.values()].filter(({ group }) => group === element.group);
}

/** Returns the details of an element after a transformation. Doors and windows slide along their wall. */
function movedDetails({ project }: Archicad, element: Element, transform: Transform): Fields {
  const place = wallOpenings.has(element.type) ? placeOf(project, element) : null;
  if (!place) return transformed(element.details, transform);
  const { at, way } = alongCourse(place.wall.course, place.along);
  const centerOffset = place.along + dot(minus(transform.at(at), at), way);
  const { reflected } = element.details;
  return { ...element.details, centerOffset, ...(transform.isMirrored && { reflected: reflected !== true }) };
}

export function apply(archicad: Archicad, moving: Element, transform: Transform): void {
  for (const element of groupOf(archicad, moving)) {
    const details = movedDetails(archicad, element, transform);
    archicad.project.put({ ...element, details });
    for (const dependent of archicad.project.dependentsOf(element.guid)) {
      const followed = following(dependent, transform);
      if (followed) archicad.project.put({ ...dependent, details: followed });
    }
  }
}

/**
 * Returns the changed details of an element whose host was transformed, or null if it follows its host
 * without a change.
 */
function following({ type, details }: Element, transform: Transform): Fields | null {
  if (type === 'Label' || type === 'Skylight' || type === 'Opening') return transformed(details, transform);
  if (!transform.isMirrored || !wallOpenings.has(type)) return null;
  // Mirroring a wall swaps its left and right sides. A door stays hinged at the same end.
  const { oSide, refSide, reflected } = details;
  return { ...details, oSide: oSide !== true, refSide: refSide !== true, reflected: reflected !== true };
}

/** Copies an element together with its doors and windows. */
export function copy(archicad: Archicad, element: Element, transform: Transform): Element {
  const { project } = archicad;
  const { group, ...rest } = element;
  const made = project.put({
    ...rest,
    guid: newGuid(),
    drawIndex: element.drawIndex,
    details: movedDetails(archicad, element, transform),
  });
  for (const opening of project.openingsOf(element.guid)) {
    const details = { ...opening.details, ownerElementId: { guid: made.guid } };
    project.put({ ...opening, guid: newGuid(), details });
  }
  return made;
}

const requiredPoint = (value: unknown, name: string): Point => required(pointOf(value), name);

function rotationOf(value: unknown): Transform {
  const { origin, beginPoint, endPoint, angle } = recordOf(value);
  const around = requiredPoint(origin, 'origin');
  if (typeof angle === 'number') return rotated(around, angle);
  const direction = (to: unknown, name: string) => {
    const { x, y } = minus(requiredPoint(to, name), around);
    return Math.atan2(y, x);
  };
  return rotated(around, direction(endPoint, 'endPoint') - direction(beginPoint, 'beginPoint'));
}

function mirrorOf(value: unknown): Transform {
  const { beginPoint, endPoint } = recordOf(value);
  return mirrored(requiredPoint(beginPoint, 'beginPoint'), requiredPoint(endPoint, 'endPoint'));
}

export const transforms: Commands = {
  MoveElements: (archicad, { elementsWithMoveVectors }) =>
    carryOut(elementsWithMoveVectors, (entry) => {
      const by = requiredPoint(entry.moveVector, 'moveVector');
      apply(archicad, changeable(archicad, entry), moved(by, numberOf(recordOf(entry.moveVector).z)));
    }),
  RotateElements: (archicad, { elementsWithRotations }) =>
    carryOut(elementsWithRotations, (entry) => {
      const element = changeable(archicad, entry);
      if (wallOpenings.has(element.type)) {
        throw new Refusal(REFUSED, `A ${element.type.toLowerCase()} turns only with its wall`);
      }
      apply(archicad, element, rotationOf(entry.rotation));
    }),
  MirrorElements: (archicad, { elementsWithMirrorAxes }) =>
    carryOut(elementsWithMirrorAxes, (entry) => {
      const transform = mirrorOf(entry.mirrorAxis);
      if (entry.copy !== true) return apply(archicad, changeable(archicad, entry), transform);
      for (const element of groupOf(archicad, changeable(archicad, entry)))
        copy(archicad, element, transform);
    }),
  MultiplyElements: (archicad, { elements, numberOfCopies, moveVector, rotation, distribute }) => {
    const count = numberOf(numberOfCopies, 1);
    if (count < 1) throw new Refusal(REFUSED, 'There must be at least one copy');
    const share = distribute === true ? 1 / count : 1;
    const step = (index: number): Transform => {
      const times = share * (index + 1);
      if (rotation === undefined) {
        const { x, y } = requiredPoint(moveVector, 'moveVector');
        return moved({ x: x * times, y: y * times }, numberOf(recordOf(moveVector).z) * times);
      }
      const { origin, angle } = recordOf(rotation);
      return rotated(requiredPoint(origin, 'origin'), numberOf(angle) * times);
    };
    return {
      copiesOfElements: each(elements, (entry) => {
        const element = changeable(archicad, entry);
        const members = groupOf(archicad, element);
        const copies = Array.from({ length: count }, (_, index) =>
          members.map((member) => ({ member, made: copy(archicad, member, step(index)) })),
        );
        // Archicad reports only the copies of the requested elements, not those of other elements in their
        // groups.
        return {
          elements: copies
            .flat()
            .filter(({ member }) => member.guid === element.guid)
            .map(({ made }) => reference(made.guid)),
        };
      }),
    };
  },
  // If a wall is deleted before its door, the door no longer exists and its entry fails.
  DeleteElements: (archicad, { elements }) =>
    carryOut(elements, (entry) => archicad.project.remove(changeable(archicad, entry).guid)),
};
