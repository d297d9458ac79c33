import { statSync } from 'node:fs';
import { expect, test } from 'vitest';

const isWindows = process.platform === 'win32';

/** A test that needs shell scripts, links or file modes. Windows lacks them, or keeps them for administrators. */
export const posixTest: ReturnType<typeof test.skipIf> = test.skipIf(isWindows);

/** Whether this user may make links, which Windows keeps for administrators. */
export const hasLinks = !isWindows;

/** Whether `npm run test:windows` runs this test under Wine, which can do less than Windows. */
export const isUnderWine = process.env.DOLVA_UNDER_WINE === '1';

/** Checks who may use a file or folder. Windows has no such modes, but closes a user's folders to others. */
export function expectMode(path: string, mode: number): void {
  if (!isWindows) expect(statSync(path).mode & 0o777, path).toBe(mode);
}
