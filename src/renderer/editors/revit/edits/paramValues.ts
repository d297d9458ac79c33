import { roundTo } from '../../../../shared/geometry/roundTo';
import { numberIn, valueIn } from '../../../kit/text/typedNumber';

/**
 * Parses the text of a parameter field into metres or degrees. Returns undefined if it is not a valid value.
 */
export function parseRevitParamValue(kind: string, typed: string): number | string | undefined {
  const text = typed.trim();
  switch (kind) {
    case 'text':
      return text;
    case 'mm': {
      const metres = valueIn('length', text);
      return metres === null ? undefined : roundTo(metres, 3);
    }
    case 'deg':
      return valueIn('angle', text) ?? undefined;
    case 'number':
      return numberIn(text.replace(/\s*[\p{L}²³%/]+$/u, '')) ?? undefined;
    default:
      return undefined;
  }
}
