import type { RhinoCatalog, RhinoObject, RhinoObjectDetails } from '../../../../../shared/cad/rhino/document';
import type { RhinoAttributeChanges } from '../../../../../shared/cad/rhino/operations';
import type { RhinoSelectOption } from '../../sidebar/kit/fields';
import { commonValue, linetypeChange, linetypeChoices, RHINO_PRINT_WIDTHS } from '../../sidebar/kit/values';

type Attributes = readonly RhinoObjectDetails['attributes'][];

const BY_LAYER = { value: 'layer', label: 'By Layer' } as const;
const BY_PARENT = { value: 'parent', label: 'By Parent' } as const;
const CUSTOM = { value: 'object', label: 'Custom' } as const;

export const COLOR_SOURCES = [
  BY_LAYER,
  BY_PARENT,
  { value: 'material', label: 'By Material' },
  CUSTOM,
] as const;
export const PLOT_COLOR_SOURCES = [
  { value: 'display', label: 'By Display' },
  BY_LAYER,
  BY_PARENT,
  CUSTOM,
] as const;
export const SECTION_SOURCES = [
  BY_LAYER,
  BY_PARENT,
  { value: 'sectioner', label: 'By Clipping Plane' },
  // Shown for objects with a custom section style, but such a style can't be chosen here.
  { ...CUSTOM, disabled: true },
] as const;

export const displayModeChoices = (catalog: RhinoCatalog | null): readonly RhinoSelectOption[] => [
  { value: 'view', label: 'By View' },
  ...(catalog?.display_modes ?? []).map(({ id, name }) => ({ value: id, label: name })),
];

/**
 * Returns the common source of a value, or the value itself if the objects define it. Null if the objects
 * differ.
 */
function shownOf<Source extends string>(
  attributes: Attributes,
  source: (one: Attributes[number]) => Source,
  own: (one: Attributes[number]) => number,
): string | null {
  const common = commonValue(attributes, source);
  if (common !== 'object') return common;
  const value = commonValue(attributes, own);
  return value === null ? null : `${value}`;
}

/** Whether a value is the name of a source instead of a value of the object itself. */
const isSource = (value: string): value is 'layer' | 'parent' => value === 'layer' || value === 'parent';

export const linetypeOf = (attributes: Attributes) =>
  shownOf(
    attributes,
    (one) => one.linetype_source,
    (one) => one.linetype,
  );

export const linetypeOptions = (catalog: RhinoCatalog | null): readonly RhinoSelectOption[] => [
  BY_LAYER,
  BY_PARENT,
  ...linetypeChoices(catalog?.linetypes ?? []),
];

export const linetypeChanges = (value: string): RhinoAttributeChanges =>
  isSource(value) ? { linetype_source: value } : linetypeChange(value);

export const printWidthOf = (attributes: Attributes) =>
  shownOf(
    attributes,
    (one) => one.plot_weight_source,
    (one) => one.plot_weight,
  );

export function printWidthOptions(shown: string | null): readonly RhinoSelectOption[] {
  const shownWidth = Number(shown);
  const widths = new Set<number>([...RHINO_PRINT_WIDTHS, ...(shownWidth > 0 ? [shownWidth] : [])]);
  return [
    BY_LAYER,
    BY_PARENT,
    { value: '0', label: 'Default' },
    { value: '-1', label: 'No Print' },
    ...Array.from(widths, (width) => ({ value: `${width}`, label: `${width} mm` })),
  ];
}

export const printWidthChanges = (value: string): RhinoAttributeChanges =>
  isSource(value) ? { plot_weight_source: value } : { plot_weight: Number(value) };

const SURFACES = new Set(['Brep', 'Surface', 'Extrusion', 'Mesh', 'SubD']);

/** Whether an object has faces, and therefore isocurves and a material. */
export const isSurfaceLike = ({ type }: Pick<RhinoObject, 'type'>): boolean => SURFACES.has(type);
