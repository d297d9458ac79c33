import { afterAll } from 'vitest';
import { App } from './App';

let app: App | undefined;
afterAll(() => app?.end());

/**
 * Returns an app that shows its start page. The tests of a file share it, which saves most of the time that a
 * start takes. A test that quits, restarts or crashes the app needs its own.
 */
export async function sharedApp(): Promise<App> {
  const isUsable = await app?.startOver().then(
    () => true,
    // The test before this one has failed and left a frozen page.
    () => false,
  );
  if (app && isUsable) return app;
  await app?.end();
  app = await App.start();
  return app;
}
