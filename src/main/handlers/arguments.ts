/** Shapes for what pages pass, which nothing has checked on its way here. */

export function textOf(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

export function limitOf(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}
