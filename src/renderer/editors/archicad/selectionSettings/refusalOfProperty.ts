import type { PropertyDefinition } from '../../../../shared/cad/archicad/answers/properties';
import { numberIn } from '../../../kit/text/typedNumber';

const YES_OR_NO = /^(?:true|false|yes|no)$/i;
/** Matches the beginning of amounts such as "3.5 m²" and 11'6". */
const AMOUNT = /^[-+]? ?[.,]?\d/;

type Property = Pick<PropertyDefinition, 'name' | 'type' | 'measure'> & {
  /** The present value, or null if the selected elements differ. */
  readonly value: string | null;
};

/**
 * Returns why a typed text can't be the value of a property, or null if it can. An empty text removes the
 * value.
 */
export function refusalOfProperty({ name, type, measure, value }: Property, typed: string): string | null {
  const text = typed.trim();
  if (text === '') return null;
  if (type === 'Boolean') {
    // Archicad writes yes and no in its own language. The present value or the system shows which it is.
    const isEnglish = value ? YES_OR_NO.test(value) : /^en\b/.test(navigator.language);
    return isEnglish && !YES_OR_NO.test(text) ? `${name} must be True or False` : null;
  }
  if (type !== 'Real' && type !== 'Integer') return null;
  if (measure !== '' && measure !== 'Default') {
    return AMOUNT.test(text) ? null : `${name} must begin with a number`;
  }
  const number = numberIn(text);
  if (number === null) return `${name} must be a number`;
  return type === 'Integer' && !Number.isInteger(number) ? `${name} must be a whole number` : null;
}
