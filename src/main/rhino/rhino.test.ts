import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { openPage, recordedCalls } from '../handlers/testing/openPage';
import { rhinoCacheFile } from './cache';
import { rhinoHandlers } from './rhino';
import { testFacts } from './testing/facts';

type Parts = Parameters<typeof rhinoHandlers>[0];

function open(answers: Parameters<typeof recordedCalls<Parts>>[0] = {}) {
  const home = temporaryFolder();
  const { part, calls } = recordedCalls<Parts>(answers);
  const page = openPage({ rhino: { handlers: rhinoHandlers(part, testFacts({ home })) } });
  return { home, page, calls };
}

test.each([
  [
    ['dolva:rhino:select', 'p', ['1'], 1],
    ['rhinoUiCall', 'p', 'select', { ids: ['1'], add: false }],
  ],
  [
    ['dolva:rhino:open', 'p', { force: 'yes' }],
    ['openInRhino', 'p', { force: false }],
  ],
])('normalizes the arguments of a page: %j', async ([channel = '', ...args], expected) => {
  const { page, calls } = open();
  await page.request(String(channel), ...args);
  expect(calls).toEqual([expected]);
});

test('missing details get neutral defaults, and those without an id are left out', async () => {
  const objects = [{ id: 'a', attributes: { color_source: 'object', plot_weight: 'x' } }, { report: '?' }, 7];
  const { page } = open({ rhinoReadCall: { status: 'ok', result: { objects } } });
  const attributes = {
    color_source: 'object',
    plot_weight: 0,
    linetype_source: 'layer',
    plot_color: [0, 0, 0],
  };
  expect(await page.request('dolva:rhino:details', 'p', ['a'])).toMatchObject({
    result: { objects: [{ id: 'a', report: '', attributes }] },
  });
  expect(await page.request('dolva:rhino:snaps', 'p', ['a'])).toEqual({
    status: 'ok',
    result: { objects: [{ id: 'a', points: [] }] },
  });
});

test('a panel can be drawn even if Rhino leaves out fields', async () => {
  const lights = [{ id: 'a', name: 'Sun', intensity: 'much' }, { name: 'No id' }, null];
  const answer = { status: 'ok', result: { data: lights } };
  const { page } = open({ rhinoReadCall: answer });
  expect(await page.request('dolva:rhino:panel', 'p', 'lights')).toEqual({
    status: 'ok',
    result: { data: [{ id: 'a', name: 'Sun', style: '', enabled: false, intensity: 1, color: [0, 0, 0] }] },
  });
  expect(await page.request('dolva:rhino:panel', 'p', 'notes')).toEqual({
    status: 'ok',
    result: {},
  });
  expect(await page.request('dolva:rhino:panel', 'p', 'constructor')).toEqual({ status: 'ok', result: {} });
});

test('images are named after their view', async () => {
  const { home, page, calls } = open();
  const path = join(home, 'a.3dm');
  await page.request('dolva:rhino:capture', path, { view: 'Perspective 1', output: '/etc/x' });
  await page.request('dolva:rhino:capture', '~/a.3dm');
  await page.request('dolva:rhino:capture', path, { view: '平面' });
  const views = rhinoCacheFile(path, home, 'views');
  expect(calls.map((call) => call[3])).toEqual([
    { view: 'Perspective 1', output: join(views, 'Perspective_1.png') },
    { output: join(views, 'active.png') },
    { view: '平面', output: join(views, '平面.png') },
  ]);
});

test('Rhino comes to the front after it shows the requested panel or command', async () => {
  const rhinoUiCall = (_path: string, route: string) => ({ status: route === 'command' ? 'ok' : 'dialog' });
  const { page, calls } = open({ rhinoUiCall });
  await page.request('dolva:rhino:show', '/a.3dm', { panel: 'Layers' });
  await page.request('dolva:rhino:show', '/a.3dm', { script: '_Zoom' });
  expect(calls).toEqual([
    ['rhinoUiCall', '/a.3dm', 'panel/open', { panel: 'Layers' }],
    ['rhinoUiCall', '/a.3dm', 'command', { script: '_Zoom', label: 'Open in Rhino' }],
    ['bringRhinoToFront'],
  ]);
});
