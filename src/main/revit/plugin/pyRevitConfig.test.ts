import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import {
  enableRevitRoutes,
  matchesFolder,
  readIniSection,
  readRevitRoutes,
  setIniKeys,
} from './pyRevitConfig';

const WANTED = { enabled: 'true', port: '48884' };
const NEW = '[routes]\nenabled = true\nport = 48884\n';

test.each([
  ['an empty file', '', NEW],
  ['other settings', '[core]\nbin = a=b\n', `[core]\nbin = a=b\n\n${NEW}`],
  ['no last line ending', '[core]', `[core]\n\n${NEW}`],
  ['Windows line endings', '[core]\r\na = 1\r\n', `[core]\r\na = 1\r\n\r\n${NEW.replaceAll('\n', '\r\n')}`],
  [
    'a section with other keys and capital letters',
    '[Routes]\n# port=1\nPort=1234\nown : 1\n\n[core]\nport = 1\n',
    '[Routes]\n# port=1\nPort=48884\nown : 1\nenabled = true\n\n[core]\nport = 1\n',
  ],
  [
    'a file with all settings',
    '[routes]\n\tport =\t48884\nenabled = true',
    '[routes]\n\tport =\t48884\nenabled = true',
  ],
])('settings are set in %s', (_case, before, after) => {
  expect(setIniKeys(before, 'routes', WANTED)).toBe(after);
});

test('a repeated section is merged, and the last value counts', () => {
  const text = '[A]\nKey = 1\r\n;b=2\n=3\n[b]\nkey=4\n [a] \n key = x = y \nplain\n';
  expect([...readIniSection(text, 'a')]).toEqual([['key', 'x = y']]);
});

test.each([
  [
    '[routes]\nstatus = On\ncoreapi = yes\nport = none',
    { host: null, port: 48884, enabled: true, coreApi: true },
  ],
  [
    '[routes]\nenabled = 0\nstatus = on\nhost = h\nport = 5',
    { host: 'h', port: 5, enabled: false, coreApi: false },
  ],
  [null, { host: null, port: null, enabled: false, coreApi: false }],
])('reads the settings of pyRevit’s server: %j', async (text, expected) => {
  const path = join(temporaryFolder(), 'pyRevit_config.ini');
  if (text !== null) writeFileSync(path, text);
  expect(await readRevitRoutes(path)).toEqual(expected);
});

test('folders are found with any kind of slashes', () => {
  const folder = 'C:\\Users\\Ada\\plugins';
  for (const text of ['["c:\\\\users\\\\ada\\\\plugins"]', 'C:/Users/Ada/Plugins', folder]) {
    expect(matchesFolder(`userextensions = ${text}`, folder)).toBe(true);
  }
  expect(matchesFolder('userextensions = ["C:\\\\Users"]', folder)).toBe(false);
});

test('all other bytes of the user’s settings are kept, and an unreadable file is not overwritten', async () => {
  const folder = temporaryFolder();
  const path = join(folder, 'pyRevit', 'config.ini');
  expect(await enableRevitRoutes(path)).toBeNull();
  expect(readFileSync(path, 'utf8')).toBe(
    '[routes]\nenabled = true\nhost = 127.0.0.1\nport = 48884\ncore_api = true\n',
  );
  const own = Buffer.from([0x61, 0x3d, 0xfc, 0xff, 0xc3, 0xbc, 0x0a]);
  writeFileSync(path, own);
  await enableRevitRoutes(path);
  expect(readFileSync(path).subarray(0, own.length)).toEqual(own);

  const unreadable = join(folder, 'folder.ini');
  mkdirSync(unreadable);
  expect(await enableRevitRoutes(unreadable)).toMatch(
    /^Could not write .*folder\.ini \(EISDIR.*\)\. With the/,
  );
});
