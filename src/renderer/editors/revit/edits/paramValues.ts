/**
 * What somebody typed into a field of a parameter, in metres or degrees. Undefined when it is no such value.
 */
export function parseRevitParamValue(kind: string, typed: string): number | string | undefined {
  const text = typed.trim();
  switch (kind) {
    case 'text':
      return text;
    case 'mm': {
      const millimetres = numberIn(text.replace(/\s*mm$/i, ''));
      return millimetres === undefined ? undefined : Math.round(millimetres) / 1000;
    }
    case 'deg':
      return numberIn(text.replace(/\s*(?:°|deg)$/i, ''));
    case 'number':
      return numberIn(text.replace(/\s*[\p{L}²³%/]+$/u, ''));
    default:
      return undefined;
  }
}

/** "1,234.5", "1 234,5" and "1234.5" are the same. */
function numberIn(text: string): number | undefined {
  const plain = text
    .replace(/\s/g, '')
    .replace(/,(?=\d{3}(?!\d))/g, '')
    .replace(',', '.');
  const value = plain === '' ? Number.NaN : Number(plain);
  return Number.isFinite(value) ? value : undefined;
}
