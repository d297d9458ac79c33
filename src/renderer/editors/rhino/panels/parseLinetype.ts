export interface NewLinetype {
  readonly name: string;
  readonly pattern: string;
}

/**
 * Parses a linetype such as "Dash, 1, 0.5": a name, followed by the lengths of dashes and gaps. Returns null
 * if the name or the lengths are missing.
 */
export function parseLinetype(text: string): NewLinetype | null {
  const [name = '', ...pattern] = text.split(',').map((part) => part.trim());
  return name === '' || pattern.length === 0 ? null : { name, pattern: pattern.join(',') };
}
