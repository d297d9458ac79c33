import type {
  PlacementValue,
  RevitNamed,
  RevitPlacementRow,
  RevitPlacementRowContext,
  RevitPlacementState,
  RevitTypeRecord,
} from '../editorTypes';
import { parseRevitParamValue } from '../edits/paramValues';
import { revitPlaceableType } from '../store/placeableType';
import { shortDegrees } from './params/paramRows';

/** Of tools that place no type of a family. */
export const FIXED_LABELS: Readonly<
  Record<string, { readonly family: string; readonly type: string } | undefined>
> = {
  room: { family: 'Room', type: 'Room' },
  level: { family: 'Level', type: 'Level Head' },
  detailLine: { family: 'Lines', type: 'Detail Line' },
  cloud: { family: 'Revision Cloud', type: 'Revision Cloud' },
  tag: { family: 'Tags', type: 'Loaded tag of each category' },
  tagAll: { family: 'Tags', type: 'Loaded tag of each category' },
  roomTag: { family: 'Room Tag', type: 'Loaded room or space tag' },
};

interface ShownValue {
  readonly display: string;
  readonly value?: PlacementValue;
  readonly options?: readonly RevitNamed[];
}

export function shownPlacementValue(
  { key, kind, display, options }: RevitPlacementRow,
  placement: RevitPlacementState,
  context: RevitPlacementRowContext,
): ShownValue {
  if (display) return { display: display(placement, context) };
  const value = placement.values[key] ?? null;
  const text = value === null ? '' : String(value);
  switch (kind) {
    case 'mm':
      return typeof value === 'number'
        ? { display: `${Math.round(value * 1000)} mm`, value }
        : { display: '' };
    case 'deg': {
      const angle = typeof value === 'number' ? value : 0;
      return { display: `${shortDegrees(angle)}°`, value: angle };
    }
    case 'select': {
      const choices = options?.(context) ?? [];
      const chosen = choices.find(({ id }) => id === value);
      return { display: chosen?.name ?? text, value, options: choices };
    }
    default:
      return { display: text, value };
  }
}

/** Undefined for what is no such value. */
export function typedPlacementValue(
  kind: RevitPlacementRow['kind'],
  text: string,
  option: RevitNamed | undefined,
): PlacementValue | undefined {
  if (kind === 'select') return option?.id;
  if (kind === 'yesno') return text === '1';
  return parseRevitParamValue(kind, text);
}

/** The placement with another type, whose sizes the next elements begin with. */
export function withType(
  { tool, values }: RevitPlacementState,
  picked: RevitTypeRecord,
): Pick<RevitPlacementState, 'type' | 'values'> {
  const type = revitPlaceableType(picked);
  return { type, values: { ...values, ...sizesOf(tool, type.dims ?? {}) } };
}

function sizesOf(
  tool: string,
  { sill_m, width_m, height_m, diameter_m }: NonNullable<RevitTypeRecord['dims']>,
): Readonly<Record<string, number>> {
  switch (tool) {
    case 'door':
    case 'window':
      return typeof sill_m === 'number' ? { INSTANCE_SILL_HEIGHT_PARAM: sill_m } : {};
    case 'duct':
      return {
        ...(width_m && { RBS_CURVE_WIDTH_PARAM: width_m }),
        ...(height_m && { RBS_CURVE_HEIGHT_PARAM: height_m }),
        ...(diameter_m && { RBS_CURVE_DIAMETER_PARAM: diameter_m }),
      };
    case 'pipe':
      return diameter_m ? { RBS_PIPE_DIAMETER_PARAM: diameter_m } : {};
    default:
      return {};
  }
}
