export interface NewLinetype {
  readonly name: string;
  readonly pattern: string;
}

/** "Dash, 1, 0.5" is the name and then the lengths of line and gap. Null without either. */
export function parseLinetype(text: string): NewLinetype | null {
  const [name = '', ...pattern] = text.split(',').map((part) => part.trim());
  return name === '' || pattern.length === 0 ? null : { name, pattern: pattern.join(',') };
}
