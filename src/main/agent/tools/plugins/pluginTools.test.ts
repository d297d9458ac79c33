import { expect, test } from 'vitest';
import type { ArchicadAddonStatus } from '../../../../shared/records/cad';
import { openAgent } from '../../testing/openAgent';

const copy = { archicad: 27, libraryPath: '/lib', addOnPath: '/addon', listedIn: null, listWaiting: false };
const STATUS: ArchicadAddonStatus = {
  enabled: true,
  installed: true,
  version: '1.4',
  libraryPath: '/lib',
  copies: [copy, { ...copy, archicad: 28, listedIn: '/list', listWaiting: true }],
  skillsUpdated: false,
  conflicts: [],
  tooNew: [],
  loaded: [{ archicad: 27, port: 19723, version: '1.4', ok: true }],
  error: null,
};

test('returns the status of a plug-in, and why it has to wait for its program', async () => {
  const others = openAgent({}, 'linux').agent.services.plugins;
  const archicad = { status: async () => STATUS, install: async () => STATUS, remove: async () => STATUS };
  const { call } = openAgent({ plugins: { ...others, archicad } }, 'linux');
  const use = async (name: string, plugin?: string) => {
    const answer = await call('function', { name, arguments: { plugin } });
    return answer.ok ? answer.result : answer.error.message;
  };
  expect(await use('plugin_status', ' ArchiCAD ')).toMatchObject({
    output: {
      plugin: 'archicad',
      installed: true,
      already_enabled: true,
      library_path: '/lib',
      copies: [
        { archicad: 27, library_path: '/lib', add_on_path: '/addon' },
        { archicad: 28, add_on_list: '/list', waits_for_archicad_to_quit: true },
      ],
      add_on_list_note: expect.stringMatching(/Add-Ons folder of Archicad 28 \(.* Archicad 28 is open: /),
      addon: { required: '1.4', loaded: [{ archicad: 27, version: '1.4', ok: true }] },
    },
  });
  expect(await use('install_plugin', 'archicad')).toMatchObject({ output: { already_enabled: false } });
  expect(await use('plugin_status', 'rhino')).toMatchObject({
    output: { plugin: 'rhino', installed: false, rhino_installed: false, already_enabled: false },
  });
  expect(await use('install_plugin', 'revit')).toMatch(/^The Revit plugin runs on Windows only/);
  expect(await use('install_plugin')).toEqual({
    output: { error: 'Unknown plugin <empty>', available: ['archicad', 'revit', 'rhino'] },
  });
});
