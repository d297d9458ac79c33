import type { PlanDocument, PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { pointInRing } from '../../../../shared/geometry/rings';
import { elementContours } from '../geometry/contours';
import { nearestWitness } from '../geometry/hits';

const mm = (metres: number | undefined) => (metres === undefined ? undefined : Math.round(metres * 1000));

const nameIn = (list: readonly { readonly guid: string; readonly name: string }[], guid?: string | null) =>
  list.find((entry) => entry.guid === guid)?.name;

/** Returns the properties by which users recognise an element. Lengths are in millimetres. */
export function hoverLines(element: PlanElement, plan: PlanDocument): readonly string[] {
  const { composite, material, zone, hatch, wall, slab, opening, object, box, id, layer } = element;
  const zoneName = zone && [zone.number, zone.name].filter(Boolean).join(' ');
  const boxHeight = box && box.zMax - box.zMin;
  const lines: readonly (readonly [label: string, value: string | number | undefined])[] = [
    ['Structure', nameIn(plan.composites, composite) ?? nameIn(plan.materials, material)],
    ['Zone', zoneName],
    ['Fill Pattern', nameIn(plan.fills, hatch?.fill)],
    ['Thickness', mm(wall?.width)],
    ['Height', wall && mm(wall.height ?? boxHeight)],
    ['Elevation', mm(slab?.level)],
    ['Thickness', mm(slab?.thickness)],
    ['Name', opening?.libPart],
    ['W/H', opening && `${mm(opening.width)} / ${mm(opening.height)}`],
    ['Sill to Wall base', mm(opening?.sillHeight)],
    ['Library Part', opening ? undefined : object?.libPart],
    ['ID', id],
    ['Layer', plan.layers.find(({ index }) => index === layer)?.name],
  ];
  return lines.flatMap(([label, value]) =>
    value === undefined || value === '' ? [] : [`${label}: ${value}`],
  );
}

export interface HoveredPart {
  readonly element: PlanElement;
  /** Name of the part under the pointer, for parts that can be edited separately. */
  readonly lead?: string;
}

/**
 * Returns what lies under the pointer. Witness lines of dimensions and holes of areas are named separately,
 * because they can be edited on their own.
 */
export function hoveredPart(
  hovered: PlanElement,
  selected: readonly PlanElement[],
  point: PlanPoint,
  reach: number,
): HoveredPart {
  if (nearestWitness(hovered, point, reach) !== null) {
    return { element: hovered, lead: 'Witness Line of:' };
  }
  const holed = [...selected, hovered].find((element) =>
    elementContours(element)
      .slice(1)
      .some(({ pts }) => pointInRing(point, pts)),
  );
  return holed ? { element: holed, lead: 'Inner polygon of:' } : { element: hovered };
}
