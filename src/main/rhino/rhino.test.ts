import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { openPage, recordedCalls } from '../handlers/testing/openPage';
import { type Rhino, rhinoHandlers } from './rhino';

afterEach(() => vi.unstubAllEnvs());

function open(
  answers: Parameters<typeof recordedCalls<Rhino>>[0] = {},
  platform: 'linux' | 'darwin' = 'linux',
) {
  const home = temporaryFolder();
  const { part, calls } = recordedCalls<Rhino>({ cacheFolderOf: join(home, 'cache'), ...answers });
  const page = openPage({ rhino: { handlers: rhinoHandlers(part, { platform, home }) } });
  return { home, page, calls };
}

test.each([
  [
    ['dolva:rhino:select', 'p', ['1'], 1],
    ['ui', 'p', 'select', { ids: ['1'], add: false }],
  ],
  [
    ['dolva:rhino:undo', 'p'],
    ['edit', 'p', 'undo', {}, 'undo'],
  ],
])('shapes what a page passes: %j', async ([channel = '', ...args], expected) => {
  const { page, calls } = open();
  await page.request(String(channel), ...args);
  expect(calls).toEqual([expected]);
});

test('pictures are named after their view', async () => {
  const { home, page, calls } = open();
  await page.request('dolva:rhino:capture', '/a.3dm', { view: 'Perspective 1', output: '/etc/x' });
  await page.request('dolva:rhino:capture', '/a.3dm');
  const outputs = calls.filter(([name]) => name === 'read').map((call) => call[3]);
  expect(outputs).toEqual([
    { view: 'Perspective 1', output: join(home, 'cache/views/Perspective_1.png') },
    { output: join(home, 'cache/views/active.png') },
  ]);
});

test('Rhino comes to the front of a Mac once it shows what was asked for', async () => {
  const ui = (_path: string, route: string) => ({ status: route === 'command' ? 'ok' : 'failed' });
  const { home, page, calls } = open({ ui }, 'darwin');
  const program = join(home, 'open');
  writeFileSync(program, `#!/bin/sh\necho "$@" >> '${home}/opened'\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${home}${delimiter}${process.env.PATH}`);
  await page.request('dolva:rhino:show', '/a.3dm', { panel: 'Layers' });
  expect(existsSync(join(home, 'opened'))).toBe(false);
  await page.request('dolva:rhino:show', '/a.3dm', { script: '_Zoom' });
  expect(readFileSync(join(home, 'opened'), 'utf8')).toBe('-a Rhino 8\n');
  const body = { script: '_Zoom', label: 'Open in Rhino' };
  expect(calls.at(-1)).toEqual(['ui', '/a.3dm', 'command', body]);
});
