import { lengthText } from '../../../kit/text/typedNumber';
import type {
  PlacementValue,
  RevitNamed,
  RevitPlacementRow,
  RevitPlacementRowContext,
  RevitPlacementState,
  RevitToolSettings,
  RevitTypeRecord,
} from '../editorTypes';
import { parseRevitParamValue } from '../edits/paramValues';
import { revitPlaceableType } from '../store/placeableType';
import { valueNamed } from '../tools/placement/values';
import { shortDegrees } from './params/paramRows';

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
  const value = valueNamed(placement.values, key) ?? null;
  const text = value === null ? '' : String(value);
  switch (kind) {
    case 'mm':
      return typeof value === 'number' ? { display: lengthText(value), value } : { display: '' };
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

/** Returns undefined if the text is not a valid value. */
export function typedPlacementValue(
  kind: RevitPlacementRow['kind'],
  text: string,
  option: RevitNamed | undefined,
): PlacementValue | undefined {
  if (kind === 'select') return option?.id;
  if (kind === 'yesno') return text === '1';
  return parseRevitParamValue(kind, text);
}

/** Changes the type of a placement, including the sizes that the type defines. */
export function withType(
  { values }: RevitPlacementState,
  picked: RevitTypeRecord,
  sizes: RevitToolSettings['sizes'],
): Pick<RevitPlacementState, 'type' | 'values'> {
  const type = revitPlaceableType(picked);
  return { type, values: { ...values, ...sizes?.(type.dims ?? {}) } };
}
