import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { expectMode } from '../testing/systems';
import { openHostShell } from './HostShell';

test('quitting cleans up once and continues if this fails, and other users can’t read the app’s data', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'dolva-host-'));
  chmodSync(folder, 0o755);
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => undefined as never);
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { app } = openHostShell({
    version: '1',
    packaged: false,
    platform: 'linux',
    pageFolders: [],
    browser: null,
    updates: null,
    folders: {
      userData: folder,
      home: folder,
      desktop: folder,
      documents: folder,
      downloads: folder,
      resources: folder,
    },
    pageSettings: async () => ({}),
  });
  const cleanUp = vi.fn(() => {
    // The last window also calls `quit` when it closes during a quit.
    app.quit();
    throw new Error('stuck');
  });
  app.onBeforeQuit.once(cleanUp);
  app.onBeforeQuit.on(() => {});
  app.quit();
  app.quit();
  await vi.waitFor(() => expect(exit).toHaveBeenCalled());
  expect(cleanUp).toHaveBeenCalledTimes(1);
  expect(complaints).toHaveBeenCalledTimes(1);
  for (const own of [folder, join(folder, 'Dolva')]) expectMode(own, 0o700);
  rmSync(folder, { recursive: true });
});
