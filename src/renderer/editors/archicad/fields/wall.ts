import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { pointDistance } from '../../../../shared/geometry/rings';
import { number } from '../../../../shared/read';
import { MAX_READ_ELEMENTS } from '../archicadReads';
import type { FieldContext, InfoField } from '../editorTypes';
import { modifyLabel } from '../edits/labels';
import { pointValue, roundPoint, segmentLength } from '../geometry/points';
import { topLinkChoices } from './choices';
import { modifies, setsField } from './edits';
import { floorPlanDisplayFields, surfaceField } from './floorPlan';
import { COMPOSITE_THICKNESS, structureFields, structureTypeOf } from './structure';

type Details = Readonly<Record<string, unknown>> | undefined;

const MIN_WALL_LENGTH = 0.01;
/** Maximum distance in metres at which the end of a wall meets another wall. */
const JOINED = 2e-4;
const POLYGONAL = "This wall's outline is a polygon: change it in Archicad.";

interface Axis {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  readonly arcAngle: number;
}

function axisOf({ wall }: PlanElement, details: Details): Axis | null {
  const a = pointValue(details?.begCoordinate) ?? wall?.a;
  const b = pointValue(details?.endCoordinate) ?? wall?.b;
  const arcAngle = number(details?.arcAngle) ?? wall?.arcAngle ?? 0;
  return a && b ? { a, b, arcAngle: Math.abs(arcAngle) } : null;
}

function wallLength(details: Details, element: PlanElement): number | undefined {
  const axis = axisOf(element, details);
  return axis ? segmentLength(axis.a, axis.b, axis.arcAngle) : undefined;
}

const topLinkOf = (element: PlanElement, details: Details): number =>
  number(details?.relativeTopStory) ?? element.wall?.topLink ?? 0;

/** Returns the first reason given for any of the elements. */
function firstReason(
  { elements, details }: FieldContext,
  reasonOf: (element: PlanElement, details: Details) => string | null,
): string | null {
  for (const element of elements) {
    const reason = reasonOf(element, details.get(element.guid));
    if (reason) return reason;
  }
  return null;
}

const thicknessBlock = (context: FieldContext) =>
  firstReason(context, (element, details) => {
    const type = structureTypeOf(element, details);
    if (type === 'Composite') return COMPOSITE_THICKNESS;
    if (type === 'Profile') return 'Its thickness comes from the profile.';
    if (details?.geometryType === 'Polygonal') return POLYGONAL;
    return details?.geometryType === 'Trapezoid'
      ? 'A trapezoid wall has a thickness at each end: change it in Archicad.'
      : null;
  });

const lengthBlock = (context: FieldContext) =>
  firstReason(context, (element, details) => {
    if (!element.wall || details?.geometryType === 'Polygonal') return POLYGONAL;
    if (axisOf(element, details)?.arcAngle || element.wall.arcAngle) {
      return 'A curved wall has no one direction to lengthen: stretch its end.';
    }
    if (details) return null;
    return context.elements.length > MAX_READ_ELEMENTS
      ? `The length can be changed for up to ${MAX_READ_ELEMENTS} walls at once: select fewer.`
      : 'Reading the wall from Archicad…';
  });

/** Returns why the walls can't have this length, or null. Their doors and windows must still fit. */
function lengthRefusal(length: number, { plan, elements }: FieldContext): string | null {
  if (length < MIN_WALL_LENGTH) return 'A wall must be at least 10 mm long.';
  const walls = new Set(elements.map(({ guid }) => guid));
  const ends = plan.elements.flatMap(({ opening }) =>
    opening?.owner && walls.has(opening.owner) ? [opening.centerOffset + opening.width / 2] : [],
  );
  const reach = Math.max(0, ...ends);
  if (reach <= length + 1e-6) return null;
  const least = Math.ceil(reach * 1000 - 1e-6);
  return `A door or window sits past that length: move it first, or keep the wall at least ${least} mm long.`;
}

/** Changes the length at the end of a wall. The start stays in place, so its openings don't move. */
const lengthens: InfoField['edit'] = (_type, value, { elements, details }) => {
  const label = modifyLabel('Wall');
  const specs = elements.flatMap((element) => {
    const axis = axisOf(element, details.get(element.guid));
    const before = axis ? pointDistance(axis.a, axis.b) : 0;
    if (!axis || before === 0) return [];
    const { a, b } = axis;
    const by = Number(value) / before;
    const endCoordinate = roundPoint({ x: a.x + (b.x - a.x) * by, y: a.y + (b.y - a.y) * by });
    const fields = { endCoordinate };
    return [{ op: 'ac.geom' as const, command: 'setGeometry' as const, ids: [element.guid], fields }];
  });
  return { op: 'batch', specs, label };
};

/** Warns if the changed end of a wall no longer meets the wall that it was joined to. */
function joinWarning(length: number, { plan, elements, details }: FieldContext): string | null {
  const isApart = elements.some((element) => {
    const { wall, story, guid } = element;
    const before = wallLength(details.get(guid), element) ?? length;
    if (!wall || Math.abs(before - length) < 1e-6) return false;
    return plan.elements.some(
      (other) => other.wall && other.guid !== guid && other.story === story && meets(other.wall, wall.b),
    );
  });
  return isApart
    ? 'This wall no longer meets the wall at its end. Stretch both with a marquee, or use Intersect.'
    : null;
}

function meets({ a, b, arc, arcAngle }: NonNullable<PlanElement['wall']>, point: PlanPoint): boolean {
  if (pointDistance(a, point) <= JOINED || pointDistance(b, point) <= JOINED) return true;
  const length = pointDistance(a, b);
  if (arc || arcAngle || length === 0) return false;
  const dx = (b.x - a.x) / length;
  const dy = (b.y - a.y) / length;
  const along = (point.x - a.x) * dx + (point.y - a.y) * dy;
  const aside = (point.x - a.x) * dy - (point.y - a.y) * dx;
  return along > 0 && along < length && Math.abs(aside) < JOINED;
}

const isLinked = ({ elements, details }: FieldContext) =>
  elements.map((element) => topLinkOf(element, details.get(element.guid)) !== 0);

const topLinks = ({ plan, elements }: FieldContext) =>
  topLinkChoices(
    plan,
    elements.map(({ story }) => story),
  );

const LENGTH = { kind: 'length', info: true } as const;

export const wallFields: readonly InfoField[] = [
  {
    key: 'thickness',
    label: 'Thickness',
    ...LENGTH,
    positive: true,
    read(details, { wall }) {
      if (!details) return wall?.width;
      const thickness = number(details.begThickness);
      return thickness === number(details.endThickness) ? thickness : undefined;
    },
    edit: setsField('thickness'),
    blocked: thicknessBlock,
  },
  {
    key: 'length',
    label: 'Length',
    ...LENGTH,
    positive: true,
    inject: false,
    read: wallLength,
    edit: lengthens,
    blocked: lengthBlock,
    refuse: (value, context) => lengthRefusal(Number(value), context),
    after: (value, context) => joinWarning(Number(value), context),
  },
  {
    key: 'height',
    label: 'Height',
    ...LENGTH,
    positive: true,
    read: (details, { wall }) => number(details?.height) ?? wall?.height,
    edit: setsField('height'),
    blocked: (context) =>
      isLinked(context).includes(true)
        ? 'Height follows the linked story. Set the top link to Not Linked to type one.'
        : null,
  },
  {
    key: 'bottomOffset',
    label: 'Bottom Offset',
    ...LENGTH,
    read: (details, { wall }) => number(details?.bottomOffset) ?? wall?.bottomOffset,
    edit: setsField('bottomOffset'),
  },
  {
    key: 'topLink',
    label: 'Top Link',
    kind: 'select',
    info: true,
    options: topLinks,
    read: (details, { wall }) => (number(details?.relativeTopStory) ?? wall?.topLink)?.toString(),
    edit: modifies((value) => ({ relativeTopStory: Number(value) })),
    blocked: (context) =>
      topLinks(context).some(({ value, disabled }) => value !== '0' && !disabled) ? null : 'No story above',
  },
  {
    key: 'offset',
    label: 'Reference Line Offset',
    kind: 'length',
    read: (details) => number(details?.offset),
    edit: setsField('offset'),
  },
  {
    key: 'topOffset',
    label: 'Top Offset',
    kind: 'length',
    read: (details, { wall }) => number(details?.topOffset) ?? wall?.topOffset,
    edit: setsField('topOffset'),
    blocked: (context) => (isLinked(context).includes(false) ? 'Only a linked wall has a top offset' : null),
  },
  ...structureFields('Wall'),
  ...floorPlanDisplayFields,
  surfaceField('referenceMaterial', 'Reference Side Surface'),
  surfaceField('oppositeMaterial', 'Opposite Side Surface'),
  surfaceField('sideMaterial', 'Edge Surface'),
];
