const DEFAULT_WINDOW_MS = 180_000;

export const windowOf = (windowMs: number | undefined): number => windowMs ?? DEFAULT_WINDOW_MS;

/** Returns text such as "2:05", rounded up to whole seconds. */
export function formatTimeLeft(milliseconds: number): string {
  const seconds = Math.max(0, Math.ceil(milliseconds / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

export function describeWindow(milliseconds: number): string {
  const minutes = milliseconds / 60_000;
  if (!Number.isInteger(minutes)) return `${Math.round(milliseconds / 1000)} seconds`;
  return minutes === 1 ? 'a minute' : `${minutes} minutes`;
}
