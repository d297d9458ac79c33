const PLAIN_NUMBER = /^[-+]?(\d+\.?\d*|\.\d+)$/;

/** "1,234.5", "1 234,5" and "1234.5" are the same. Null for what is no number. */
export function numberIn(typed: string): number | null {
  const plain = typed
    .replace(/\s/g, '')
    // No group of three follows a lone zero: 0,125 is an eighth.
    .replace(/(?<!^[-+]?0),(?=\d{3}(?!\d))/g, '')
    .replace(',', '.');
  const value = PLAIN_NUMBER.test(plain) ? Number(plain) : Number.NaN;
  return Number.isFinite(value) ? value : null;
}

const NUMBER = String.raw`\d+(?:\.\d+)?`;
/** Feet, inches or both; a dash may only stand between them. */
const IMPERIAL = new RegExp(
  `^([-+]?)(?:(${NUMBER}) ?(?:'|ft)(?: ?-? ?(${NUMBER}) ?(?:"|in))?|(${NUMBER}) ?(?:"|in))$`,
);
const METRIC = /^(.*?)(mm|cm|m)?$/;
const IN_A_METRE = { mm: 1000, cm: 100, m: 1 } as const;

/** The metres that somebody typed, such as 3000, 3,000 mm, 3.5m, 350cm or 11'6"; null for what is no length. */
export function lengthIn(typed: string): number | null {
  const text = typed.trim().toLowerCase().replace(/\s+/g, ' ');
  const imperial = IMPERIAL.exec(text.replace(',', '.'));
  if (imperial) {
    const [, sign, feet = '0', inches = '0', onlyInches = '0'] = imperial;
    const metres = Number(feet) * 0.3048 + (Number(inches) + Number(onlyInches)) * 0.0254;
    return sign === '-' ? -metres : metres;
  }
  const [, amount = '', unit = 'mm'] = METRIC.exec(text) ?? [];
  // Nobody groups metres: "1,250 m" is one and a quarter.
  const number = numberIn(unit === 'm' ? amount.replace(/^([^,.]*),([^,.]*)$/, '$1.$2') : amount);
  // The pattern lets no other unit through.
  return number === null ? null : number / IN_A_METRE[unit as keyof typeof IN_A_METRE];
}
