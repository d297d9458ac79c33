import { statSync } from 'node:fs';
import { expect, test } from 'vitest';

const isWindows = process.platform === 'win32';

/**
 * Test that needs shell scripts, links, file modes or paths with slashes. It is skipped on Windows, which
 * lacks them or only allows them to administrators.
 */
export const posixTest: ReturnType<typeof test.skipIf> = test.skipIf(isWindows);

/** Whether the user can create links. On Windows, only administrators can. */
export const hasLinks = !isWindows;

/** Whether the test runs under Wine with `npm run test:windows`. Wine has fewer features than Windows. */
export const isUnderWine = process.env.DOLVA_UNDER_WINE === '1';

/**
 * Checks the permissions of a file or folder. Does nothing on Windows, which has no such modes and protects
 * the user's folders itself.
 */
export function expectMode(path: string, mode: number): void {
  if (!isWindows) expect(statSync(path).mode & 0o777, path).toBe(mode);
}
