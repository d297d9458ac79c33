import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ScriptedShell } from '../shell/scripted/ScriptedShell';
import { createApp } from './app';
import { openPage } from './handlers/testing/openPage';

test('pages get information about the app, and Archicad projects open in a suitable version', async () => {
  const shell = new ScriptedShell();
  const shown: string[] = [];
  const showInArchicad = async (path: string) => {
    shown.push(path);
    return null;
  };
  const facts = { platform: 'linux', home: '/home/ann', archicad: { showInArchicad } } as const;
  const app = createApp({ shell, settings: { getMachineId: () => 'm1' }, ...facts });
  const page = openPage({ app }, shell);
  expect(await page.request('dolva:app:info')).toMatchObject({
    home_dir: '/home/ann',
    machine_id: 'm1',
    app_version: '1.2.3',
  });
  expect(await page.request('dolva:app:open-path', '~/Project.PLN')).toBe('');
  await page.request('dolva:app:open-path', '~/notes.txt');
  expect([shown, shell.openedPaths]).toEqual([
    [join('/home/ann/Project.PLN')],
    [join('/home/ann/notes.txt')],
  ]);

  await page.request('dolva:app:open-external', 'file:///etc/passwd');
  await page.request('dolva:app:open-external', 'https://example.com/');
  expect(shell.openedAddresses).toEqual(['https://example.com/']);
});
