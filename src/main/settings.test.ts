import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { expectMode } from '../shell/testing/systems';
import { openPage } from './handlers/testing/openPage';
import { SettingsStore } from './settings';

vi.mock('node:fs', { spy: true });

let folder: string;
const file = () => join(folder, 'dolva.json');
const written = () => JSON.parse(readFileSync(file(), 'utf8')) as Record<string, Record<string, unknown>>;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-settings-'));
});
afterEach(() => rmSync(folder, { recursive: true, maxRetries: 10 }));

test('keys are flat, values are returned unchanged, and only this user can read the file', () => {
  const store = new SettingsStore(folder);
  expect(written()).toEqual({ machine: { id: '', computers: {} }, storage: {}, settings: {} });
  store.setSetting('ui.workbench.leftW', 300);
  store.setSetting('ui.off', false);
  store.setSetting('__proto__', 'an entry like any other');
  store.setStorageValue('session:a', '5');
  expect(written().settings).toMatchObject({ 'ui.workbench.leftW': 300, 'ui.off': false });
  expectMode(file(), 0o600);

  const again = new SettingsStore(folder);
  expect(again.getSetting('ui.workbench.leftW')).toBe(300);
  expect(again.getSetting('ui.off')).toBe(false);
  expect(again.getSetting('__proto__')).toBe('an entry like any other');
  expect(again.getSetting('toString')).toBeNull();
  expect(again.getStorageValue('session:a')).toBe('5');
  again.deleteSetting('ui.off');
  again.deleteSetting('absent');
  expect(new SettingsStore(folder).getSetting('ui.off')).toBeNull();
});

test('session keys are kept as texts, apart from the settings', async () => {
  const settings = new SettingsStore(folder);
  const page = openPage({ settings });
  await page.request('dolva:store:set', 'session:a', null);
  await page.request('dolva:store:set', 'ui.a', null);
  expect(await page.request('dolva:store:get', 'session:a')).toBe('null');
  expect(await page.request('dolva:store:get', 'ui.a')).toBeNull();
  expect(settings.getSetting('session:a')).toBeNull();
});

test('an ended sign-in is removed from all files', () => {
  const store = new SettingsStore(folder);
  store.setStorageValue('session:token', 'secret');
  store.setSetting('ui.theme', 'dark');
  store.deleteStorageValue('session:token');
  for (const name of readdirSync(folder))
    expect(readFileSync(join(folder, name), 'utf8')).not.toContain('secret');
});

test('the machine id is made once and taken from the file', () => {
  const id = new SettingsStore(folder).getMachineId();
  expect(id).toMatch(/^[0-9a-f-]{36}$/);
  expect(new SettingsStore(folder).getMachineId()).toBe(id);
});

test('a stored id is returned even if the disk is full', () => {
  const id = new SettingsStore(folder).getMachineId();
  // Keeps the store from writing.
  mkdirSync(`${file()}.tmp`);
  expect(new SettingsStore(folder, undefined, 'office').getMachineId()).toBe(id);
});

test('a computer with a copy of the file gets an id of its own, and each computer keeps its id', () => {
  const idOn = (computer: string | null) => new SettingsStore(folder, undefined, computer).getMachineId();
  const first = idOn(null);
  expect(idOn('office')).toBe(first);
  const copy = idOn('laptop');
  expect(copy).not.toBe(first);
  expect([idOn(null), idOn('office'), idOn('laptop')]).toEqual([copy, first, copy]);
});

test.each([
  ['cut off', '{"settings": {"ui.theme": "li'],
  ['of other types', '{"machine": {"id": 5}, "storage": [], "settings": "light"}'],
  ['without its record', '[]'],
])('a file that is %s is renamed, and the backup is used', (_case, damaged) => {
  const before = new SettingsStore(folder);
  const id = before.getMachineId();
  before.setSetting('ui.theme', 'dark');
  before.setSetting('ui.theme', 'light');
  writeFileSync(file(), damaged);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const tell = vi.fn();
  const store = new SettingsStore(folder, tell);
  expect([store.getMachineId(), store.getSetting('ui.theme')]).toEqual([id, 'dark']);
  expect(tell.mock.calls).toEqual([[expect.stringContaining('before their last change')]]);
  expect(new SettingsStore(folder, tell).getMachineId()).toBe(id);
  expect(tell).toHaveBeenCalledOnce();
});

test('without a backup, the app starts with the defaults', () => {
  writeFileSync(file(), '{"settings": {"ui.theme": "da', { mode: 0o644 });
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const store = new SettingsStore(folder);
  expect(store.getSetting('ui.theme')).toBeNull();
  expect(warning).toHaveBeenCalledOnce();
  store.setSetting('ui.theme', 'light');
  const kept = join(folder, readdirSync(folder).find((name) => name.includes('damaged')) ?? '');
  expect(readFileSync(kept, 'utf8')).toContain('"da');
  expectMode(kept, 0o600);
  expect(new SettingsStore(folder).getSetting('ui.theme')).toBe('light');
});

test('the app also starts with the defaults if the file can’t be read', () => {
  mkdirSync(file());
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  new SettingsStore(folder).setSetting('ui.theme', 'light');
  expect(readdirSync(folder)).toContainEqual(expect.stringContaining('damaged'));
  expect(new SettingsStore(folder).getSetting('ui.theme')).toBe('light');
});

test.each([
  ['dolva.json', 'light'],
  ['dolva.earlier.json', 'dark'],
])('a locked %s is tried again, and never replaced', async (locked, theme) => {
  const before = new SettingsStore(folder);
  before.setSetting('ui.theme', 'dark');
  before.setSetting('ui.theme', 'light');
  if (locked !== 'dolva.json') writeFileSync(file(), 'damaged');
  const kept = readdirSync(folder);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  let failures = Number.POSITIVE_INFINITY;
  const { readFileSync: read } = await vi.importActual<typeof import('node:fs')>('node:fs');
  vi.mocked(readFileSync).mockImplementation((path, options) => {
    if (path !== join(folder, locked) || failures === 0) return read(path, options);
    failures -= 1;
    throw Object.assign(new Error('EACCES'), { code: 'EACCES' });
  });
  expect(() => new SettingsStore(folder)).toThrow('EACCES');
  expect(readdirSync(folder)).toEqual(kept);
  failures = 1;
  expect(new SettingsStore(folder).getSetting('ui.theme')).toBe(theme);
});
