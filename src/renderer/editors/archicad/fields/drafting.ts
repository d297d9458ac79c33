import { guidOf, NULL_GUID } from '../../../../shared/cad/archicad/guids';
import type { LineStyle, PlanElement, PlanPrimitive } from '../../../../shared/cad/plan';
import { normalizedAngle } from '../../../../shared/geometry/arcs';
import { number } from '../../../../shared/read';
import type { FieldContext, InfoField } from '../editorTypes';
import { segmentLength } from '../geometry/points';
import { lineTypeOptions, lineTypesBlock, noPluginCommandText } from './choices';
import { colourHex, colourOf } from './colours';
import { modifies, named, noEdit, setsAttribute, setsField } from './edits';
import { measure, onOff, pen } from './makers';

type Details = Readonly<Record<string, unknown>> | undefined;

const INFO = { info: true } as const;

/** Field for the category of a drawing element, which only Archicad can change. */
const category = (
  key: string,
  label: string,
  choices: readonly (readonly [value: string, label: string])[],
  categoryIn: (primitive: PlanPrimitive) => number | undefined,
): InfoField => ({
  key,
  label,
  kind: 'select',
  info: true,
  inject: false,
  options: () => choices.map(([value, name]) => ({ value, label: name })),
  read: (_details, { primitives = [] }) =>
    primitives
      .map(categoryIn)
      .find((found) => found !== undefined)
      ?.toString(),
  edit: noEdit,
  blocked: () => noPluginCommandText(label),
});

// Fills

const fillCategory = (primitive: PlanPrimitive) =>
  primitive.k === 'poly' ? primitive.fill?.category : undefined;

const fillCategoryField = category(
  'fillCategory',
  'Fill Category',
  [
    ['0', 'Drafting Fill'],
    ['1', 'Cut Fill'],
    ['2', 'Cover Fill'],
  ],
  fillCategory,
);

const fillIdOf = (details: Details, { hatch }: PlanElement): string | undefined => {
  const guid = guidOf(details?.fillId) ?? hatch?.fill ?? undefined;
  return guid === NULL_GUID ? undefined : guid;
};

/** Ordered by the numbers of the categories. */
const USES = ['forDraft', 'forCut', 'forCover'] as const;

/** Returns the fills that suit the category of the selected elements, and those that they already use. */
function fillOptions({ plan, elements, details }: FieldContext) {
  const [of, ...others] = new Set(elements.map((element) => fillCategoryField.read(undefined, element)));
  const usage = others.length === 0 ? USES[Number(of)] : undefined;
  const used = new Set(elements.map((element) => fillIdOf(details.get(element.guid), element)));
  return plan.fills
    .filter((fill) => usage === undefined || fill[usage] !== false || used.has(fill.guid))
    .map(({ guid, name }) => ({ value: guid, label: name }));
}

const colour = (key: string, label: string): InfoField => ({
  key,
  label,
  kind: 'color',
  info: true,
  read: (details) => colourHex(details?.[key]),
  edit: modifies((hex) => {
    const parts = colourOf(hex);
    return parts ? { [key]: parts } : {};
  }),
});

/** Field for a pen of a fill. It has no value if the fill has a colour of its own, which replaces the pen. */
const fillPen = (
  key: 'fillPenIndex' | 'fillBackgroundPenIndex',
  label: string,
  colourKey: string,
  planned: (element: PlanElement) => number | undefined,
): InfoField => ({
  ...pen(key, label, { info: true, edit: named('Set Fill Pen', setsField(key)) }),
  ...(key === 'fillBackgroundPenIndex' && { min: -1 }),
  read(details, element) {
    if (colourHex(details?.[colourKey]) !== undefined) return undefined;
    return (number(details?.[key]) ?? planned(element)) || undefined;
  },
});

export const fillFields: readonly InfoField[] = [
  colour('foregroundColor', 'Foreground'),
  colour('backgroundColor', 'Background'),
  fillCategoryField,
  {
    key: 'fillId',
    label: 'Fill Type',
    kind: 'select',
    info: true,
    options: fillOptions,
    read: fillIdOf,
    edit: named('Set Fill Type', setsAttribute('fillId')),
  },
  fillPen('fillPenIndex', 'Foreground Pen', 'foregroundColor', ({ hatch }) => hatch?.foreground),
  fillPen('fillBackgroundPenIndex', 'Background Pen', 'backgroundColor', ({ hatch }) => hatch?.background),
  pen('contourPenIndex', 'Contour Pen', {
    info: true,
    planned: ({ hatch }) => hatch?.contour,
    edit: named('Set Contour Pen', setsField('contourPenIndex')),
  }),
];

// Lines

const lineOf = ({ line, arc, polyline, spline }: PlanElement): LineStyle | undefined =>
  line ?? arc ?? polyline ?? spline;

/** Fields that all kinds of lines have in common. */
export const lineFamilyFields: readonly InfoField[] = [
  {
    key: 'lineTypeId',
    label: 'Line Type',
    kind: 'select',
    info: true,
    options: ({ plan }) => lineTypeOptions(plan),
    read: (details, element) => guidOf(details?.lineTypeId) ?? lineOf(element)?.lineType,
    edit: named('Set Line Type', setsAttribute('lineTypeId')),
    blocked: ({ plan }) => lineTypesBlock(plan),
  },
  pen('linePenIndex', 'Pen', {
    info: true,
    planned: (element) => lineOf(element)?.pen,
    edit: named('Set Pen', setsField('linePenIndex')),
  }),
];

export const lineFields: readonly InfoField[] = [
  ...lineFamilyFields,
  category(
    'lineCategory',
    'Line Category',
    [
      ['0', 'Drafting Line'],
      ['2', 'Cut Line'],
      ['1', 'Skin Separator Line'],
    ],
    (primitive) =>
      primitive.k === 'line' || primitive.k === 'arc' || primitive.k === 'pline' ? primitive.det : undefined,
  ),
];

/** Read-only field for a length that results from the drawn shape. */
const drawnLength = (key: string, label: string, read: InfoField['read']): InfoField => ({
  key,
  label,
  kind: 'length',
  info: true,
  inject: false,
  read,
  edit: noEdit,
  blocked: () => `${label} follows the drawn shape`,
});

export const polylineFields: readonly InfoField[] = [
  ...lineFields,
  drawnLength('pathLength', 'Length', (_details, { polyline }) => {
    if (!polyline) return undefined;
    const { points, arcs = [] } = polyline;
    return points.slice(1).reduce((length, point, edge) => {
      const from = points[edge] ?? point;
      return length + segmentLength(from, point, arcs.find(({ b }) => b === edge)?.angle);
    }, 0);
  }),
];

const isWholeCircle = ({ elements, details }: FieldContext): boolean =>
  elements.some(
    ({ type, guid, arc }) => type === 'Circle' || details.get(guid)?.isWhole === true || arc?.whole,
  );

const ARC = { info: true, inject: false } as const;
const radius = measure('length', 'radius', 'Radius', {
  ...ARC,
  positive: true,
  planned: ({ arc }) => arc?.radius,
});
const ratio = measure('number', 'ratio', 'Ellipse Ratio', {
  positive: true,
  inject: false,
  planned: ({ arc }) => arc?.ratio,
});
const begAngle = measure('angle', 'begAngle', 'Start Angle', {
  ...ARC,
  hidden: isWholeCircle,
  planned: ({ arc }) => arc?.begAngle,
});
const endAngle = measure('angle', 'endAngle', 'End Angle', {
  ...ARC,
  hidden: isWholeCircle,
  planned: ({ arc }) => arc?.endAngle,
});

function arcLength(details: Details, element: PlanElement): number | undefined {
  const [r, from, to] = [radius, begAngle, endAngle].map(({ read }) => number(read(details, element)));
  // The length of an elliptical arc can't be calculated like this.
  if (r === undefined || from === undefined || to === undefined || ratio.read(details, element) !== 1)
    return undefined;
  return r * normalizedAngle(to - from);
}

export const arcFields: readonly InfoField[] = [
  ...lineFields,
  radius,
  begAngle,
  endAngle,
  ratio,
  { ...drawnLength('arcLength', 'Arc Length', arcLength), hidden: isWholeCircle },
];

export const circleFields: readonly InfoField[] = [...lineFields, radius, ratio];

export const splineFields: readonly InfoField[] = [
  ...lineFields,
  onOff('Yes', 'closed', 'Closed', { ...INFO, inject: false, planned: ({ spline }) => spline?.closed }),
];
