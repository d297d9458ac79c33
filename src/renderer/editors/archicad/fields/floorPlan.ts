import type { ElementFieldName } from '../../../../shared/cad/archicad/elementFields';
import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { PlanElement } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { filledText, number } from '../../../../shared/read';
import type { FieldContext, InfoField } from '../editorTypes';
import {
  FLOOR_PLAN_DISPLAY_OPTIONS,
  lineTypeOptions,
  lineTypesBlock,
  noPluginCommandText,
  SHOW_PROJECTION_OPTIONS,
} from './choices';
import { modifies, noEdit, setsAttribute, setsField } from './edits';

type Details = Readonly<Record<string, unknown>> | undefined;

const PROJECTED = ['Standard', 'StandardWithAbstract'];
const OVERHEAD = ['StandardWithAbstract', 'AbstractAll'];

const PEN = { kind: 'pen', section: 'floorPlan', min: 1, max: 255 } as const;

const displayOptionOf = (details: Details, { wall }: PlanElement) =>
  filledText(details?.displayOption) ?? wall?.displayOption;

const displayOptions = ({ elements, details }: FieldContext) =>
  elements.map((element) => displayOptionOf(details.get(element.guid), element));

const showsNoOverhead = (context: FieldContext): boolean =>
  displayOptions(context).some((option) => !OVERHEAD.includes(option ?? ''));

function showOnStoriesMode({ visibility }: PlanElement): string | undefined {
  if (!visibility) return undefined;
  const { auto, showOnHome, showAllAbove, showAllBelow, showRelAbove, showRelBelow } = visibility;
  if (auto) return 'auto';
  return showOnHome && !showAllAbove && !showAllBelow && !showRelAbove && !showRelBelow ? 'home' : 'custom';
}

/** Field for a pen that can override the element's own. Empty if it doesn't. */
function cutFillPenField(
  key: 'cutFillPen' | 'cutFillBackgroundPen',
  label: string,
  planned: 'cutFill' | 'cutFillBackground',
): InfoField {
  return {
    key,
    label,
    ...PEN,
    group: 'CUT SURFACES',
    clearable: true,
    read(details, { pens }) {
      if (!details) return pens?.[planned];
      const override = details[key];
      return isRecord(override) && override.overridden === true ? number(override.penIndex) : '';
    },
    edit: modifies((pen) => ({
      [key]: pen === '' ? { overridden: false } : { overridden: true, penIndex: Number(pen) },
    })),
  };
}

function lineTypeField(
  key: ElementFieldName,
  label: string,
  group: string,
  hidden?: InfoField['hidden'],
): InfoField {
  return {
    key,
    label,
    group,
    kind: 'select',
    section: 'floorPlan',
    options: ({ plan }) => lineTypeOptions(plan),
    read: (details) => guidOf(details?.[key]) ?? undefined,
    edit: setsAttribute(key),
    blocked: ({ plan }) => lineTypesBlock(plan),
    ...(hidden && { hidden }),
  };
}

export const cutFillPenFields: readonly InfoField[] = [
  cutFillPenField('cutFillPen', 'Override Cut Fill Pens', 'cutFill'),
  cutFillPenField('cutFillBackgroundPen', 'Override Cut Fill Background', 'cutFillBackground'),
];

const DISPLAY = { section: 'floorPlan', group: 'FLOOR PLAN DISPLAY', kind: 'select' } as const;
const OUTLINES = { section: 'floorPlan', group: 'OUTLINES' } as const;

/** Fields for the display of a wall on floor plans. */
export const floorPlanDisplayFields: readonly InfoField[] = [
  {
    key: 'showOnStories',
    label: 'Show on Stories',
    ...DISPLAY,
    inject: false,
    options: () => [
      { value: 'auto', label: 'All Relevant Stories' },
      { value: 'home', label: 'Home Story Only' },
      { value: 'custom', label: 'Custom' },
    ],
    read: (_details, element) => showOnStoriesMode(element),
    edit: noEdit,
    blocked: () =>
      'Show on Stories: Archicad ignores most of these when the Archicad plugin sets them, so change it in Archicad.',
  },
  {
    key: 'displayOption',
    label: 'Floor Plan Display',
    ...DISPLAY,
    options: () => FLOOR_PLAN_DISPLAY_OPTIONS,
    read: displayOptionOf,
    edit: setsField('displayOption'),
  },
  {
    key: 'viewDepthLimitation',
    label: 'Show Projection',
    ...DISPLAY,
    options: () => SHOW_PROJECTION_OPTIONS,
    read: (details, { wall }) => filledText(details?.viewDepthLimitation) ?? wall?.viewDepth,
    edit: setsField('viewDepthLimitation'),
    blocked: (context) =>
      displayOptions(context).every((option) => option === undefined || PROJECTED.includes(option))
        ? null
        : 'Show Projection works only with Floor Plan Display set to Projected or Projected with Overhead.',
  },
  lineTypeField('contourLineTypeId', 'Cut Lines', 'CUT SURFACES'),
  {
    key: 'contourPen',
    label: 'Cut Line Pen',
    ...PEN,
    group: 'CUT SURFACES',
    read: (details, { pens }) => number(details?.contourPen) ?? pens?.contour,
    edit: setsField('contourPen'),
  },
  ...cutFillPenFields,
  lineTypeField('belowViewLineTypeId', 'Uncut Lines', 'OUTLINES'),
  {
    key: 'uncutLinePen',
    label: 'Uncut Line Pen',
    kind: 'pen',
    ...OUTLINES,
    inject: false,
    read: () => undefined,
    edit: noEdit,
    blocked: () => noPluginCommandText('Uncut Line Pen'),
  },
  {
    key: 'wallEndLines',
    label: 'Wall End Lines',
    kind: 'text',
    ...OUTLINES,
    inject: false,
    read: () => undefined,
    edit: noEdit,
    blocked: () => noPluginCommandText('Wall End Lines'),
  },
  lineTypeField('aboveViewLineTypeId', 'Overhead Lines', 'OUTLINES', showsNoOverhead),
  {
    key: 'aboveViewLinePen',
    label: 'Overhead Line Pen',
    ...PEN,
    ...OUTLINES,
    read: (details) => number(details?.aboveViewLinePen),
    edit: setsField('aboveViewLinePen'),
    hidden: showsNoOverhead,
  },
];

/** Field for the surface of one side, which can override the surface of the structure. */
export function surfaceField(key: ElementFieldName, label: string): InfoField {
  return {
    key,
    label,
    kind: 'select',
    section: 'model',
    options: ({ plan }) => [
      { value: '', label: 'From Structure' },
      ...plan.surfaces.map(({ guid, name }) => ({ value: guid, label: name })),
    ],
    read(details) {
      if (!details) return undefined;
      const override = details[key];
      return isRecord(override) && override.overridden === true
        ? (guidOf(override.attributeId) ?? undefined)
        : '';
    },
    edit: modifies((guid) => ({
      [key]: guid === '' ? { overridden: false } : { overridden: true, attributeId: { guid } },
    })),
    blocked: ({ plan }) => (plan.surfaces.length > 0 ? null : 'Surfaces could not be read from Archicad.'),
  };
}
