import type { PlanDocument } from '../../../../shared/cad/plan';
import type { FieldOption } from '../editorTypes';
import { infoUnits } from './units';

/** The constants and functions in this file are the choices for settings of elements and tools. */

export const noPluginCommandText = (name: string): string =>
  `${name}: the Archicad plugin has no command for this`;

export const FLOOR_PLAN_DISPLAY_OPTIONS: readonly FieldOption[] = [
  { value: 'Standard', label: 'Projected' },
  { value: 'StandardWithAbstract', label: 'Projected with Overhead' },
  { value: 'CutOnly', label: 'Cut Only' },
  { value: 'OutLinesOnly', label: 'Outlines Only' },
  { value: 'AbstractAll', label: 'Overhead All' },
];

export const SHOW_PROJECTION_OPTIONS: readonly FieldOption[] = [
  { value: 'ToFloorPlanRange', label: 'To Floor Plan Range' },
  { value: 'ToAbsoluteLimit', label: 'To Absolute Display Limit' },
  { value: 'EntireElement', label: 'Entire Element' },
];

export const REFERENCE_PLANE_OPTIONS: readonly FieldOption[] = [
  { value: 'Top', label: 'Slab Top' },
  { value: 'Bottom', label: 'Slab Bottom' },
  { value: 'CoreTop', label: 'Core Top' },
  { value: 'CoreBottom', label: 'Core Bottom' },
];

export type StructureType = 'Basic' | 'Composite' | 'Profile';

export const STRUCTURE_TYPES: readonly { readonly value: StructureType; readonly label: string }[] = [
  { value: 'Basic', label: 'Basic' },
  { value: 'Composite', label: 'Composite' },
  { value: 'Profile', label: 'Complex Profile' },
];

/** Prefixes in the values of structure choices, such as "composite:" followed by a GUID. */
export const STRUCTURE_PREFIX: Readonly<Record<StructureType, string>> = {
  Basic: 'material',
  Composite: 'composite',
  Profile: 'profile',
};

/** Returns the structures available for an element type, or only those of one kind. */
export function structureChoices(
  plan: PlanDocument,
  elementType: string,
  only?: StructureType,
): readonly FieldOption[] {
  const choice = (kind: StructureType, guid: string, label: string) => ({
    value: `${STRUCTURE_PREFIX[kind]}:${guid}`,
    label,
  });
  const of = {
    Composite: () =>
      plan.composites
        .filter(({ useWith }) => !useWith || useWith.includes(elementType))
        .map(({ guid, name, totalThickness }) =>
          choice('Composite', guid, `${name} (${infoUnits.mm.toText(totalThickness)})`),
        ),
    Basic: () => plan.materials.map(({ guid, name }) => choice('Basic', guid, name)),
    Profile: () =>
      elementType === 'Wall' ? plan.profiles.map(({ guid, name }) => choice('Profile', guid, name)) : [],
  };
  return only ? of[only]() : [...of.Composite(), ...of.Basic(), ...of.Profile()];
}

/**
 * Returns the upper stories that the tops of walls can be linked to. `homes` are the stories on which the
 * walls stand.
 */
export function topLinkChoices(plan: PlanDocument, homes: readonly number[]): readonly FieldOption[] {
  const indices = plan.stories.map(({ index }) => index);
  const top = indices.length > 0 ? Math.max(...indices) : 0;
  const different = [...new Set(homes)];
  const base = different.length > 0 ? Math.max(...different) : Math.min(top, ...indices);
  const home = different.length === 1 ? different[0] : undefined;
  const links = Array.from({ length: Math.max(0, top - base) }, (_, at) => {
    const above = at + 1;
    const story = home === undefined ? undefined : plan.stories.find(({ index }) => index === home + above);
    const relative = `Home + ${above}`;
    return { value: String(above), label: story ? `${story.index}. ${story.name} (${relative})` : relative };
  });
  return [
    ...links,
    { value: '0', label: 'Not Linked' },
    {
      value: 'selectStory',
      label: 'Select Story...',
      disabled: true,
      title: noPluginCommandText('Select Story'),
    },
  ];
}

/** Returns the stories from top to bottom. */
export function storyOptions({ stories }: PlanDocument): readonly FieldOption[] {
  return stories
    .toReversed()
    .map(({ index, name }) => ({ value: String(index), label: `${index}. ${name}` }));
}

export function lineTypeOptions({ lineTypes }: PlanDocument): readonly FieldOption[] {
  return lineTypes.map(({ guid, name }) => ({ value: guid, label: name }));
}

export function lineTypesBlock({ lineTypes }: PlanDocument): string | null {
  return lineTypes.length > 0 ? null : 'Line types could not be read from Archicad.';
}

const spaced = (...values: readonly string[]): readonly FieldOption[] =>
  values.map((value) => ({ value, label: value.replace(/([a-z])([A-Z\d])/g, '$1 $2') }));

const ARROWS = ['OpenArrow', 'ClosedArrow', 'FullArrow'];

export const JUSTIFICATIONS = spaced('Left', 'Center', 'Right', 'Full');
export const LEADER_SHAPES = spaced('Segmented', 'Splinear', 'SquareRoot');

export const DIMENSION_TYPES = spaced('Linear', 'Cumulative', 'Baseline', 'Elevation');
export const MARKER_TYPES = spaced(
  'CrossLine',
  'EmptyCircle',
  'SlashLine',
  ...ARROWS.map((arrow) => `${arrow}30`),
  'SlashLine45',
  'CrossCircle',
  ...ARROWS.map((arrow) => `${arrow}90`),
  'FullCircle',
  'PepitaCircle',
  'BandArrow',
  ...ARROWS.map((arrow) => `${arrow}60`),
  'SlashLine75',
);
export const WITNESS_FORMS = spaced('None', 'Small', 'Large', 'Fix');
export const TEXT_POSITIONS = spaced('Above', 'In', 'Below');

/** Limits for the pitch of a roof, in radians. A vertical roof would have no area in the plan. */
export const PITCH = { min: 0, max: (89.9 * Math.PI) / 180 } as const;

/** The markers of level dimensions have no names, only numbers. */
export const LEVEL_MARKERS: readonly FieldOption[] = Array.from({ length: 20 }, (_, form) => ({
  value: String(form),
  label: `Marker Type ${form}`,
}));
