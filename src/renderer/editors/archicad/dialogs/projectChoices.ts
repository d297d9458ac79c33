/** Choices in the dialogs about the whole project, in the order of their menus. */

export interface Choice {
  /** Archicad's name for the choice. */
  readonly value: string;
  readonly label: string;
}

const choices = (labels: Readonly<Record<string, string>>): readonly Choice[] =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));

export const projectNotes: readonly Choice[] = choices({
  projectName: 'Project Name',
  client: 'Client',
  company: 'Company',
  street: 'Street',
  city: 'City',
  postalCode: 'Postal Code',
  country: 'Country',
  architect: 'Architect',
  draftsmen: 'Draftsmen',
  projectStatus: 'Project Status',
  dateOfIssue: 'Date of Issue',
  keywords: 'Keywords',
  // The only field with several lines.
  notes: 'Notes',
});

/** The first one is the default for a new property. */
export const propertyValueTypes: readonly Choice[] = choices({
  string: 'String',
  number: 'Number',
  integer: 'Integer',
  boolean: 'Option set (yes/no)',
  length: 'Length',
  area: 'Area',
  volume: 'Volume',
  angle: 'Angle',
});

const UNITS: Readonly<Record<string, string>> = {
  Millimeter: 'mm',
  Centimeter: 'cm',
  Decimeter: 'dm',
  Meter: 'm',
  FootFracInch: 'ft & fractional in',
  FootDecInch: 'ft & decimal in',
  DecFoot: 'decimal ft',
  FracInch: 'fractional in',
  DecInch: 'decimal in',
  SquareMeter: 'm²',
  SquareCentimeter: 'cm²',
  SquareMillimeter: 'mm²',
  SquareFoot: 'sq ft',
  SquareInch: 'sq in',
  CubicMeter: 'm³',
  CubicCentimeter: 'cm³',
  CubicMillimeter: 'mm³',
  CubicFoot: 'cu ft',
  CubicInch: 'cu in',
  DecimalDegree: 'decimal degrees',
  DegreeMinSec: 'degrees, minutes, seconds',
  Grad: 'grads',
  Radian: 'radians',
  Surveyors: "surveyor's units",
};

/** Units that can be changed. The unit for volumes is only displayed. */
export const workingUnits = {
  length: [
    'Millimeter',
    'Centimeter',
    'Decimeter',
    'Meter',
    'FootFracInch',
    'FootDecInch',
    'DecFoot',
    'FracInch',
    'DecInch',
  ],
  area: ['SquareMeter', 'SquareCentimeter', 'SquareMillimeter', 'SquareFoot', 'SquareInch'],
  angle: ['DecimalDegree', 'DegreeMinSec', 'Grad', 'Radian', 'Surveyors'],
} as const satisfies Readonly<Record<string, readonly string[]>>;

export const MAX_DECIMALS = 5;

/** Archicad may use units that this list doesn't contain. */
export const unitLabel = (unit: string | undefined): string => (unit ? (UNITS[unit] ?? unit) : '—');

export const solidOperations: readonly Choice[] = choices({
  Subtraction: 'Subtraction',
  SubtractionUpwards: 'Subtraction with upwards extrusion',
  SubtractionDownwards: 'Subtraction with downwards extrusion',
  Intersection: 'Intersection',
  Addition: 'Addition',
});

export const solidOperationLabel = ({ label }: Choice, links: number): string =>
  links === 1 ? `${label} of an element` : `${label} of ${links} pairs`;

/** Returns the name if it is free, or adds the first free number. */
export function uniqueName(base: string, taken: readonly string[]): string {
  let name = base;
  for (let count = 2; taken.includes(name); count++) name = `${base} ${count}`;
  return name;
}
