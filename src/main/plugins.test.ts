import { beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from './agent/testing/temporaryFolder';
import { noArchicad } from './archicad/testing/noArchicad';
import { createBackend } from './backend';
import { openPage } from './handlers/testing/openPage';
import { createPlugins } from './plugins';
import { createRevit } from './revit/revit';
import { testFacts as revitFacts } from './revit/testing/facts';
import { createRhino } from './rhino/rhino';
import { testFacts as rhinoFacts } from './rhino/testing/facts';
import { SettingsStore } from './settings';

let links: ReturnType<typeof open>;
beforeEach(() => {
  links = open();
});

function open() {
  const home = temporaryFolder();
  const settings = new SettingsStore(home);
  const needs = {
    settings,
    userData: home,
    backend: createBackend(),
    archicad: noArchicad(),
    revit: createRevit(revitFacts({ home })),
    rhino: createRhino(rhinoFacts({ home })),
    modelIndex: { releasePluginHolds: async () => {} },
  };
  const plugins = createPlugins(needs);
  return { ...needs, plugins, page: openPage({ plugins }) };
}

test('a setting stays unchanged if the installer fails', async () => {
  const { settings, archicad, page } = links;
  settings.setSetting('pluginsArchicad', true);
  vi.spyOn(archicad.plugin, 'disable').mockRejectedValue(new Error('Archicad is running.'));
  expect(await page.request('dolva:plugins:set-archicad', false)).toMatchObject({
    enabled: true,
    loaded: [],
    error: 'Archicad is running.',
  });
  expect(settings.getSetting('pluginsArchicad')).toBe(true);
});

test.each([
  ['revit', { enabled: true }, 'pluginsRevit', true],
  ['rhino', { installed: true }, 'pluginsRhino', true],
  ['rhino', { installed: false }, 'pluginsRhino', false],
] as const)('the setting of %s stores the result %o', async (app, status, key, stored) => {
  const { settings, revit, rhino, modelIndex, page } = links;
  const release = vi.spyOn(modelIndex, 'releasePluginHolds');
  // The code under test reads no other fields of the status.
  vi.spyOn(revit.plugin, 'enable').mockResolvedValue(status as never);
  vi.spyOn(rhino.plugin, 'install').mockResolvedValue(status as never);
  expect(await page.request(`dolva:plugins:set-${app}`, true)).toEqual(status);
  expect(settings.getSetting(key)).toBe(stored);
  expect(release).toHaveBeenCalledTimes(stored ? 1 : 0);
});

test('plug-ins are updated only if their setting is true, and Revit’s only once after a sign-in', async () => {
  const { settings, archicad, revit, rhino, backend, plugins } = links;
  settings.setSetting('pluginsArchicad', 'true');
  settings.setSetting('pluginsRhino', true);
  const upgradeArchicad = vi.spyOn(archicad.plugin, 'upgrade');
  const upgradeRevit = vi.spyOn(revit.plugin, 'upgrade').mockResolvedValue();
  const upgradeRhino = vi.spyOn(rhino.plugin, 'upgrade').mockRejectedValue(new Error('no disk space'));
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
  const revitUpgraded = vi.fn();
  plugins.start(revitUpgraded);
  expect(upgradeRhino).toHaveBeenCalled();
  expect(upgradeArchicad).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(complaints.mock.calls[0]?.[0]).toBe('[rhino] upgrade failed'));

  backend.setAccessToken('token');
  expect(upgradeRevit).not.toHaveBeenCalled();
  settings.setSetting('pluginsRevit', true);
  backend.setAccessToken('token');
  backend.setAccessToken('token');
  expect(upgradeRevit).toHaveBeenCalledTimes(1);
  await vi.waitFor(() => expect(revitUpgraded).toHaveBeenCalled());
});
