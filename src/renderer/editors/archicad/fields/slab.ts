import { guidOf } from '../../../../shared/cad/archicad/guids';
import type { PlanElement } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { flag, number } from '../../../../shared/read';
import type { FieldContext, FieldOption, InfoField } from '../editorTypes';
import { roundCoord } from '../geometry/points';
import { REFERENCE_PLANE_OPTIONS } from './choices';
import { modifiesEach } from './edits';
import { cutFillPenFields, surfaceField } from './floorPlan';
import { choice, measure, switchOptions } from './makers';
import { COMPOSITE_THICKNESS, structureFields, structureTypeOf } from './structure';

type Details = Readonly<Record<string, unknown>> | undefined;

const areComposite = ({ elements, details }: FieldContext) =>
  elements.map((element) => structureTypeOf(element, details.get(element.guid)) === 'Composite');

/** Returns the positions of the reference plane. Only composites have a core. */
export const referencePlanes = (isComposite: boolean): readonly FieldOption[] =>
  isComposite ? REFERENCE_PLANE_OPTIONS : REFERENCE_PLANE_OPTIONS.slice(0, 2);

const COVER = { section: 'floorPlan', group: 'COVER FILLS' } as const;

const coverOf = (details: Details) => (isRecord(details?.floorFill) ? details.floorFill : undefined);

const setsCover = (key: string, change: (value: unknown) => unknown) =>
  modifiesEach((value) => ({ floorFill: { [key]: change(value) } }));

function coverPen(
  key: 'foregroundPen' | 'backgroundPen',
  label: string,
  min: number,
  planned: (slab: PlanElement['slab']) => number | undefined,
): InfoField {
  return {
    key: key === 'foregroundPen' ? 'floorFillPen' : 'floorFillBackgroundPen',
    label,
    kind: 'pen',
    ...COVER,
    min,
    max: 255,
    edit: setsCover(key, Number),
    read: (details, { slab }) => number(coverOf(details)?.[key]) ?? planned(slab),
  };
}

const coverFillFields: readonly InfoField[] = [
  {
    key: 'floorFillUse',
    label: 'Cover Fill',
    kind: 'select',
    ...COVER,
    options: () => switchOptions('Yes'),
    read: (details) => flag(coverOf(details)?.use)?.toString(),
    edit: setsCover('use', (value) => value === 'true'),
  },
  {
    key: 'floorFillId',
    label: 'Cover Fill Type',
    kind: 'select',
    ...COVER,
    options: ({ plan }) =>
      plan.fills
        .filter(({ forCover }) => forCover !== false)
        .map(({ guid, name }) => ({ value: guid, label: name })),
    read: (details, { slab }) => guidOf(coverOf(details)?.fillId) ?? slab?.floorFill?.fill,
    edit: setsCover('fillId', (guid) => ({ guid })),
  },
  coverPen('foregroundPen', 'Cover Fill Pen', 1, (slab) => slab?.floorFill?.foreground),
  coverPen('backgroundPen', 'Cover Fill Background', -1, (slab) => slab?.floorFill?.background),
];

export const slabFields: readonly InfoField[] = [
  measure('length', 'thickness', 'Thickness', {
    info: true,
    positive: true,
    planned: ({ slab }) => slab?.thickness,
    blocked: (context) => (areComposite(context).includes(true) ? COMPOSITE_THICKNESS : null),
  }),
  measure('length', 'level', 'Offset to Home Story', {
    info: true,
    inject: false,
    planned: ({ slab }) => slab?.level,
    // Archicad expects the height relative to the project, which depends on the element's own story.
    edit: modifiesEach((offset, { story }, { plan }) => {
      const home = plan.stories.find(({ index }) => index === story);
      return home ? { zCoordinate: roundCoord(home.level + Number(offset)), floorIndex: home.index } : null;
    }),
  }),
  {
    ...choice('referencePlaneLocation', 'Reference Plane Location', [], {
      info: true,
      planned: ({ slab }) => slab?.referencePlane,
    }),
    options: (context) => referencePlanes(!areComposite(context).includes(false)),
  },
  ...structureFields('Slab'),
  ...cutFillPenFields,
  ...coverFillFields,
  surfaceField('topMaterial', 'Top Surface'),
  surfaceField('sideMaterial', 'Edge Surface'),
  surfaceField('bottomMaterial', 'Bottom Surface'),
];
