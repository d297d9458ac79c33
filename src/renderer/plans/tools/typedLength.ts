const NUMBER = String.raw`\d+(?:\.\d+)?`;
/** Feet, inches or both; a dash may only stand between them. */
const IMPERIAL = new RegExp(
  `^(?:(${NUMBER}) ?(?:'|ft)(?: ?-? ?(${NUMBER}) ?(?:"|in))?|(${NUMBER}) ?(?:"|in))$`,
);
const METRIC = new RegExp(`^(${NUMBER}) ?(mm|cm|m)?$`);
const IN_A_METRE = { mm: 1000, cm: 100, m: 1 } as const;

/** The metres that somebody typed, such as 3000, 3.5m, 350cm or 11'6"; null for what is no length. */
export function parseTypedLength(typed: string): number | null {
  const text = typed.trim().toLowerCase().replace(/\s+/g, ' ').replace(',', '.');
  const imperial = IMPERIAL.exec(text);
  if (imperial) {
    const [, feet = '0', inches = '0', onlyInches = '0'] = imperial;
    return lengthOf(Number(feet) * 0.3048 + (Number(inches) + Number(onlyInches)) * 0.0254);
  }
  const metric = METRIC.exec(text);
  if (!metric) return null;
  // The pattern lets no other unit through.
  const unit = (metric[2] ?? 'mm') as keyof typeof IN_A_METRE;
  return lengthOf(Number(metric[1]) / IN_A_METRE[unit]);
}

const lengthOf = (metres: number) => (metres > 0 && Number.isFinite(metres) ? metres : null);

/** Whether a key belongs to a length. Letters do only once it has begun: before, they are the tool's. */
export function isLengthKey(key: string, isTyping: boolean): boolean {
  return /^[\d.,'"-]$/.test(key) || (isTyping && /^[mcftin ]$/i.test(key));
}

/** Whole millimetres, without their unit. */
export function formatMillimetres(metres: number): string {
  return String(Math.round(metres * 1000));
}
