import type { PlanElement, TextStyle } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';
import { filledText, flag, number } from '../../../../shared/read';
import type { FieldContext, FieldValue, InfoField } from '../editorTypes';
import {
  DIMENSION_TYPES,
  JUSTIFICATIONS,
  LEADER_SHAPES,
  LEVEL_MARKERS,
  MARKER_TYPES,
  TEXT_POSITIONS,
  WITNESS_FORMS,
} from './choices';
import { noEdit, setsNestedDetail } from './edits';
import { choice, measure, onOff, pen, switchOptions, textField } from './makers';

type Details = Readonly<Record<string, unknown>> | undefined;

const INFO = { info: true } as const;

// Texts and labels

const styleOf = (details: Details) => (isRecord(details?.style) ? details.style : undefined);
const plannedStyle = ({ text, label }: PlanElement): TextStyle | undefined => text?.style ?? label?.style;

const runsOf = (element: PlanElement, details: Details): number => {
  const { text, label } = element;
  return Array.isArray(details?.runs) ? details.runs.length : ((text ?? label)?.runs ?? 0);
};

/** Warns if a text has several styles. The plugin can't change them separately. */
const warnsOfStyles = (_value: FieldValue, { elements, details }: FieldContext): string | null =>
  elements.some((element) => runsOf(element, details.get(element.guid)) > 1)
    ? 'This text had several styles: the Archicad plugin gave it one.'
    : null;

export const labelClassOf = (details: Details, { label }: PlanElement): string | undefined =>
  filledText(details?.labelClass) ?? label?.labelClass;

const symbolBlock = ({ elements, details }: FieldContext): string | null =>
  elements.some((element) => labelClassOf(details.get(element.guid), element) === 'Symbol')
    ? "A symbol label's text is its library part's: change it in Archicad."
    : null;

/**
 * Field for a flag of a text style. Archicad's details and its plan use different names for some of these
 * flags.
 */
const styleFlag = (
  key: string,
  label: string,
  detail: string,
  planned: (style: TextStyle) => boolean | undefined,
): InfoField => ({
  key,
  label,
  kind: 'select',
  info: true,
  options: () => switchOptions('On'),
  read(details, element) {
    const known = plannedStyle(element);
    return (flag(styleOf(details)?.[detail]) ?? (known && planned(known)))?.toString();
  },
  edit: setsNestedDetail('style', detail, (value) => value === 'true'),
});

const textStyle: readonly InfoField[] = [
  {
    key: 'fontName',
    label: 'Font',
    kind: 'text',
    info: true,
    edit: setsNestedDetail('style', 'fontName'),
    read: (details, element) => filledText(styleOf(details)?.fontName) ?? plannedStyle(element)?.font,
  },
  {
    key: 'textHeight',
    label: 'Height on Paper (mm)',
    kind: 'number',
    positive: true,
    info: true,
    read: (details, element) =>
      number(styleOf(details)?.height) ??
      number(details?.height) ??
      plannedStyle(element)?.height ??
      element.text?.height,
    edit: setsNestedDetail('style', 'height', Number),
  },
  {
    key: 'penIndex',
    label: 'Text Pen',
    kind: 'pen',
    min: 1,
    max: 255,
    info: true,
    read: (details, element) =>
      number(styleOf(details)?.penIndex) ??
      number(details?.pen) ??
      plannedStyle(element)?.pen ??
      (element.text ?? element.label)?.pen,
    edit: setsNestedDetail('style', 'penIndex'),
  },
  styleFlag('boldOn', 'Bold', 'bold', ({ bold }) => bold),
  styleFlag('italicOn', 'Italic', 'italic', ({ italic }) => italic),
  styleFlag('underlineOn', 'Underline', 'underline', ({ underline }) => underline),
  styleFlag('strikeoutOn', 'Strikethrough', 'effectStrikeout', ({ strikeout }) => strikeout),
];

const alignment: InfoField = {
  key: 'justification',
  label: 'Alignment',
  kind: 'select',
  info: true,
  options: () => JUSTIFICATIONS,
  read: (details, element) =>
    filledText(styleOf(details)?.justification) ??
    filledText(details?.justification) ??
    plannedStyle(element)?.justification,
  edit: setsNestedDetail('style', 'justification'),
};

const warning = (field: InfoField): InfoField => ({ ...field, after: warnsOfStyles });

export const textFields: readonly InfoField[] = [
  textField('text', 'Text', { ...INFO, planned: ({ text }) => text?.text, after: warnsOfStyles }),
  ...textStyle.map(warning),
  alignment,
  {
    key: 'angle',
    label: 'Rotation',
    kind: 'angle',
    info: true,
    edit: setsNestedDetail('style', 'angle'),
    read: (details, { text }) =>
      number(styleOf(details)?.angle) ?? number(details?.angle) ?? text?.style?.angle ?? text?.angle,
  },
  styleFlag('contourOn', 'Text Contour Line', 'usedContour', ({ contour }) => contour),
  {
    key: 'contourPenIndex',
    label: 'Contour Pen',
    kind: 'pen',
    min: 1,
    max: 255,
    info: true,
    read: (details, { text }) => number(styleOf(details)?.contourPenIndex) ?? text?.style?.contourPen,
    edit: setsNestedDetail('style', 'contourPenIndex'),
  },
];

export const labelFields: readonly InfoField[] = [
  ...[
    textField('text', 'Text', { ...INFO, planned: ({ label }) => label?.text, after: warnsOfStyles }),
    ...textStyle.map(warning),
    alignment,
  ].map((field) => ({ ...field, blocked: symbolBlock })),
  {
    key: 'leaderShape',
    label: 'Leader Shape',
    kind: 'select',
    info: true,
    options: () => LEADER_SHAPES,
    read: (details, { label }) =>
      filledText(isRecord(details?.leaderLine) ? details.leaderLine.leaderShape : undefined) ??
      label?.leaderShape,
    edit: setsNestedDetail('leaderLine', 'leaderShape'),
  },
];

// Dimensions

type Settings = NonNullable<PlanElement['dimension']>['settings'];

/** Options for settings that have the same name in the plan. */
const setting = <Key extends keyof Settings>(key: Key) => ({
  info: true,
  planned: ({ dimension }: PlanElement): Settings[Key] | undefined => dimension?.settings[key],
});

const dimensionType = choice('appearance', 'Dimension Type', DIMENSION_TYPES, setting('appearance'));

export const dimensionFields: readonly InfoField[] = [
  {
    ...dimensionType,
    refuse(value, { elements, details }) {
      const switches = elements.some((element) => {
        const before = dimensionType.read(details.get(element.guid), element);
        return (before === 'Elevation') !== (value === 'Elevation');
      });
      return switches ? 'Archicad does not switch a dimension to or from Elevation.' : null;
    },
  },
  choice('markerType', 'Marker Type', MARKER_TYPES, setting('markerType')),
  measure('number', 'markerSize', 'Marker Size (mm)', { ...setting('markerSize'), positive: true }),
  pen('markerPen', 'Marker Pen', setting('markerPen')),
  choice('witnessForm', 'Witness Line', WITNESS_FORMS, setting('witnessForm')),
  measure('length', 'witnessVal', 'Witness Line Length', { ...setting('witnessVal'), min: 0 }),
  choice('textPosition', 'Text Position', TEXT_POSITIONS, setting('textPosition')),
  textField('textFont', 'Font', setting('textFont')),
  measure('number', 'textHeight', 'Text Height (mm)', { ...setting('textHeight'), positive: true }),
  pen('textPen', 'Text Pen', setting('textPen')),
  pen('linePen', 'Dimension Line Pen', setting('linePen')),
  { ...onOff('On', 'textFrame', 'Text Frame', setting('textFrame')), key: 'textFrameOn' },
];

const PLACED: Readonly<Record<string, string>> = {
  LevelDimension: 'Level Dimension',
  RadialDimension: 'Radial Dimension',
  AngleDimension: 'Angle Dimension',
};

/** Returns why a dimension of this type can't be changed. Undefined for all other element types. */
export function placedDimensionText(type: string): string | undefined {
  const name = PLACED[type];
  return name && `The Archicad plugin cannot change a placed ${name}: Drag, Rotate, Mirror and Delete work.`;
}

export const levelDimensionFields: readonly InfoField[] = [
  {
    key: 'dimForm',
    label: 'Marker Type',
    kind: 'select' as const,
    options: () => LEVEL_MARKERS,
    read: (details: Details, { levelDimension }: PlanElement) =>
      number(details?.dimForm)?.toString() ?? filledText(details?.dimForm) ?? levelDimension?.dimForm,
  },
  measure('number', 'textHeight', 'Font Size (mm)', { planned: (of) => of.levelDimension?.textHeight }),
  measure('number', 'markerSize', 'Marker Size (mm)', { planned: (of) => of.levelDimension?.markerSize }),
  measure('angle', 'angle', 'Rotation', { planned: (of) => of.levelDimension?.angle }),
  pen('textPen', 'Text Pen', { planned: (of) => of.levelDimension?.textPen }),
  pen('pen', 'Marker Pen', { planned: (of) => of.levelDimension?.pen }),
  onOff('Yes', 'needPlus', 'Plus Sign', { planned: (of) => of.levelDimension?.needPlus }),
].map((field) => ({
  ...field,
  info: true,
  inject: false,
  edit: noEdit,
  blocked: () => placedDimensionText('LevelDimension') ?? null,
}));
