import { isBuiltin } from 'node:module';
import { defineConfig } from 'vitest/config';
import { endWithStarter } from './scripts/recentNode.mjs';
import { setUp } from './scripts/setup.mjs';

// `npx vitest` runs in the user's own Node, which may lack the database.
if (isBuiltin('node:sqlite')) endWithStarter();
else await setUp({ needsBrowser: false, needsBuild: false });

/** Long enough for a busy machine. Nearly every step of a test has its own, shorter timeout. */
const timeouts = (ms) => ({ testTimeout: ms, hookTimeout: ms });

export default defineConfig({
  test: {
    reporters: ['default', './scripts/countReporter.mjs'],
    projects: [
      {
        test: {
          name: 'unit',
          sequence: { groupOrder: 0 },
          include: ['src/**/*.test.{ts,tsx}', 'scripts/**/*.test.mjs'],
          setupFiles: ['scripts/waitSetup.ts', 'scripts/unitSetup.ts'],
          restoreMocks: true,
          ...timeouts(120_000),
        },
      },
      {
        test: {
          name: 'app',
          // After the others, which are quick to tell what is wrong.
          sequence: { groupOrder: 1 },
          include: ['e2e/**/*.test.ts'],
          setupFiles: ['scripts/waitSetup.ts'],
          ...timeouts(240_000),
          // Each file starts an app of its own; more at once only slow each other down.
          maxWorkers: 3,
        },
      },
    ],
  },
});
