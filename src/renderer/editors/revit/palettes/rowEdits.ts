import { lengthText, missingUnitMessage } from '../../../kit/text/typedNumber';
import type { RevitDocState, RevitEditSpec, RevitNamed } from '../editorTypes';
import { parseRevitParamValue } from '../edits/paramValues';
import { type RevitParamRow, shortDegrees } from './params/paramRows';

/** Returns the edit for a changed row, or null if nothing changes. Throws if the value is invalid. */
export function editOfRow(
  { key, name, kind, param }: RevitParamRow,
  text: string,
  option?: RevitNamed,
): RevitEditSpec | null {
  if (!param) return null;
  const set = { type: 'set', key, name } as const;
  switch (kind) {
    case 'workset':
      return option ? { type: 'workset', id: option.id, name: option.name } : null;
    case 'level':
    case 'phase':
      return option ? { ...set, value: { id: option.id }, display: option.name } : null;
    case 'yesno':
      return text === '1' ? { ...set, value: 1, display: 'Yes' } : { ...set, value: 0, display: 'No' };
    default: {
      const value = parseRevitParamValue(kind, text);
      if (value === undefined) {
        const missingUnit = kind === 'mm' ? missingUnitMessage(text) : null;
        throw new RangeError(missingUnit ?? `"${text}" is not a number Revit accepts for ${name}`);
      }
      return { ...set, value, display: typeof value === 'number' ? shown(kind, value, param.unit) : value };
    }
  }
}

/**
 * Returns the elements that have a parameter. Revit would reject the whole edit if one of them lacked it.
 * Elements without details are included, because they may have it.
 */
export const elementsWith = (
  key: string,
  ids: readonly string[],
  details: RevitDocState['details'],
): readonly string[] =>
  ids.filter((id) => Object.hasOwn(details.get(id)?.record?.parameters ?? { [key]: null }, key));

function shown(kind: RevitParamRow['kind'], value: number, unit: string | null | undefined): string {
  if (kind === 'mm') return lengthText(value);
  if (kind === 'deg') return `${shortDegrees(value)}°`;
  return unit ? `${value} ${unit}` : String(value);
}
