import { test } from 'vitest';

/** A test that needs shell scripts, links or file modes. Windows lacks them, or keeps them for administrators. */
export const posixTest: ReturnType<typeof test.skipIf> = test.skipIf(process.platform === 'win32');

/** Whether `npm run test:windows` runs this test under Wine, which can do less than Windows. */
export const isUnderWine = process.env.DOLVA_UNDER_WINE === '1';
