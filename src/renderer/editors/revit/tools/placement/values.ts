import type { PlanPoint } from '../../../../../shared/cad/plan';
import { roundTo } from '../../../../../shared/geometry/roundTo';
import type { PlacementValue, RevitLevel, RevitPlacementState, RevitToolContext } from '../../editorTypes';
import type { PlacementValues, ValueSource } from './defaults';

/** Functions that convert placement values for Revit. */

export const valueText = (value: unknown, fallback = ''): string => String(value ?? fallback);

/** Rounds to a tenth of a millimetre. */
export const roundLength = (metres: number): number => roundTo(metres, 4) || 0;

/**
 * Returns the coordinates of a point, or of a direction. They are much more precise than lengths: with tenths of a
 * millimetre, walls of a turned building wouldn't be parallel, and Revit couldn't dimension their distance.
 */
export const planXY = ({ x, y }: PlanPoint): readonly [x: number, y: number] => [
  roundTo(x, 9),
  roundTo(y, 9),
];

export function placementTypeRef(
  placement: Pick<RevitPlacementState, 'type'> | null,
): { readonly id: number } | undefined {
  return placement?.type ? { id: placement.type.id } : undefined;
}

export const levelProjectElevation = ({ project_elevation_m, elevation_m }: RevitLevel): number =>
  project_elevation_m ?? elevation_m;

const COLUMNS: readonly string[] = ['OST_Columns', 'OST_StructuralColumns'];

export function isColumnPlacement({ type, categories }: RevitPlacementState): boolean {
  const [only = ''] = categories.length === 1 ? categories : [];
  return COLUMNS.includes(type?.category ?? '') || COLUMNS.includes(only);
}

/** Returns the comments and the mark of new elements, if the user has set any. */
export function identityParameters({ values }: RevitPlacementState): {
  readonly parameters?: Readonly<Record<string, string>>;
} {
  const written = (['ALL_MODEL_INSTANCE_COMMENTS', 'ALL_MODEL_MARK'] as const)
    .map((key) => [key, valueText(values[key])] as const)
    .filter(([, text]) => text !== '');
  return written.length > 0 ? { parameters: Object.fromEntries(written) } : {};
}

/** Returns a value whose name is known only at run time. */
export const valueNamed = (
  values: Readonly<Record<string, PlacementValue | undefined>>,
  name: string,
): PlacementValue | undefined => values[name];

/**
 * Changes values of the running tool. Has no effect once the tool has ended, because the values may belong to
 * another tool by then.
 */
export function setPlacementValues<Source extends ValueSource>(
  { store, placement }: Pick<RevitToolContext<Source>, 'store' | 'placement'>,
  changes: PlacementValues<NoInfer<Source>>,
): void {
  if (!placement()) return;
  store.getState().updatePlacement(({ values }) => ({ values: { ...values, ...changes } }));
}
