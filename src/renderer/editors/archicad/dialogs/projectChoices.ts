/** What the dialogs about a whole project offer to choose from, in the order of their menus. */

export interface Choice {
  /** As Archicad names it. */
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
  // The only one of several lines.
  notes: 'Notes',
});

/** The first is what a new property has. */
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
  DecimalDegree: 'decimal degrees',
  DegreeMinSec: 'degrees, minutes, seconds',
  Grad: 'grads',
  Radian: 'radians',
  Surveyors: "surveyor's units",
};

/** The unit of volumes is only shown. */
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

export const MOST_DECIMALS = 5;

/** Archicad may know more units than this list. */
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

/** The name itself when it is free, else with the first free number behind it. */
export function uniqueName(base: string, taken: readonly string[]): string {
  let name = base;
  for (let count = 2; taken.includes(name); count++) name = `${base} ${count}`;
  return name;
}
