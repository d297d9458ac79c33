import type { PlanElement } from '../../../../shared/cad/plan';
import { number } from '../../../../shared/read';
import { checkOpeningPlacement, openingRangesOnWall } from '../../../plans/rooms/wallHits';
import type { FieldContext, InfoField } from '../editorTypes';
import { OPENING_PROBLEMS, wallHitAt } from '../edits/openingSlides';
import { noEdit } from './edits';
import { measure, onOff } from './makers';

interface Place {
  readonly width: number;
  readonly centerOffset: number;
}

function placeOf(element: PlanElement, { details }: FieldContext): Place {
  const { width, centerOffset } = details.get(element.guid) ?? {};
  return {
    width: number(width) ?? element.opening?.width ?? 0,
    centerOffset: number(centerOffset) ?? element.opening?.centerOffset ?? 0,
  };
}

const hostOf = ({ plan }: FieldContext, { opening }: PlanElement): PlanElement | undefined =>
  opening && plan.elements.find(({ wall, guid }) => wall && guid === opening.owner);

/** Returns why an opening can't be at a position, or null. `elements` are the ones that may be in its way. */
function refusalAt(
  host: PlanElement | undefined,
  { width, centerOffset }: Place,
  elements: readonly PlanElement[],
): string | null {
  if (!host?.wall) return null;
  const { arc, arcAngle } = host.wall;
  const hit = wallHitAt(host, host.wall, centerOffset);
  const occupied = arc || arcAngle ? [] : openingRangesOnWall(elements, hit);
  const { problem, along } = checkOpeningPlacement(hit, width, 1, occupied, 0);
  if (problem === 'too-wide') return OPENING_PROBLEMS[problem];
  if (Math.abs(along - centerOffset) > 1e-6) return 'That is off the wall';
  return problem && OPENING_PROBLEMS[problem];
}

/** Checks the new width for all selected openings together, because they may get in each other's way. */
function widthRefusal(width: number, context: FieldContext): string | null {
  const changed = new Set(context.elements);
  const widened = context.plan.elements.map((element) =>
    element.opening && changed.has(element)
      ? { ...element, opening: { ...element.opening, width } }
      : element,
  );
  for (const element of context.elements) {
    const others = widened.filter(({ guid }) => guid !== element.guid);
    const refusal = refusalAt(hostOf(context, element), { ...placeOf(element, context), width }, others);
    if (refusal) return refusal;
  }
  return null;
}

function offsetRefusal(centerOffset: number, context: FieldContext): string | null {
  const { plan, elements } = context;
  const hosts = elements.flatMap((element) => hostOf(context, element) ?? []);
  if (new Set(hosts).size < hosts.length) return OPENING_PROBLEMS.overlap;
  for (const element of elements) {
    const others = plan.elements.filter(({ guid }) => guid !== element.guid);
    const place = { ...placeOf(element, context), centerOffset };
    const refusal = refusalAt(hostOf(context, element), place, others);
    if (refusal) return refusal;
  }
  return null;
}

const INFO = { info: true } as const;

/** Fields for doors and windows, which can be changed together. */
export const openingFields: readonly InfoField[] = [
  measure('length', 'width', 'Width', {
    info: true,
    positive: true,
    planned: ({ opening }) => opening?.width,
    refuse: (value, context) => widthRefusal(Number(value), context),
  }),
  measure('length', 'height', 'Height', {
    info: true,
    positive: true,
    planned: ({ opening }) => opening?.height,
  }),
  measure('length', 'sillHeight', 'Sill', { ...INFO, planned: ({ opening }) => opening?.sillHeight }),
  measure('length', 'centerOffset', 'Distance from Wall Start', {
    info: true,
    min: 0,
    inject: false,
    planned: ({ opening }) => opening?.centerOffset,
    refuse: (value, context) => offsetRefusal(Number(value), context),
  }),
  onOff('On', 'reveal', 'Reveal', { ...INFO, planned: ({ opening }) => opening?.reveal }),
  measure('length', 'revealDepthOffset', 'Reveal Depth', {
    info: true,
    inject: false,
    edit: noEdit,
    planned: ({ opening }) => opening?.revealDepth,
    blocked: () => 'Reveal Depth: Archicad keeps the first value only, so change it in Archicad.',
  }),
];
