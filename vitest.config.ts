import { isBuiltin } from 'node:module';
import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { endWithStarter } from './scripts/recentNode.mjs';
import { setUp } from './scripts/setup.mjs';

// `npx vitest` runs in the user's own Node, which may lack the database.
if (isBuiltin('node:sqlite')) endWithStarter();
else await setUp({ needsBrowser: false, needsBuild: false });

/** Long enough for a busy machine. Nearly every step of a test has its own, shorter timeout. */
const timeouts = (ms) => ({ testTimeout: ms, hookTimeout: ms });

/** Settings of all tests that don't start the app. */
const unit = {
  sequence: { groupOrder: 0 },
  setupFiles: ['scripts/waitSetup.ts', 'scripts/unitSetup.ts'],
  restoreMocks: true,
  ...timeouts(120_000),
};

export default defineConfig({
  test: {
    reporters: ['default', './scripts/countReporter.mjs'],
    projects: [
      {
        test: {
          ...unit,
          name: 'unit',
          include: ['src/!(renderer|shared)/**/*.test.{ts,tsx}', 'scripts/**/*.test.mjs'],
        },
      },
      {
        test: {
          ...unit,
          name: 'pages',
          include: ['src/{renderer,shared}/**/*.test.{ts,tsx}'],
          // The files of a worker share its process and the packages that are loaded, which takes half the
          // time. `unitSetup.ts` resets everything else between them.
          isolate: false,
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
          // Each file starts an app of its own, with several processes. More at once only slow each other down.
          maxWorkers: availableParallelism() < 8 ? 3 : 5,
        },
      },
    ],
  },
});
