import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { BridgeError } from '../cad/requests/bridgeRequest';
import { createRevitBridge, revitBusyMessage, revitInstanceFromStatus, revitRequest } from './bridge';
import { answerAsRevit, type RevitAnswer } from './testing/answerAsRevit';
import { testFacts } from './testing/facts';

test.each(['status', '/status', '//dolva/status', 'dolva/status'])('%s is the same route', async (route) => {
  const { port, asked } = await answerAsRevit(() => ({ body: {} }));
  await revitRequest(port, 'GET', route, { query: { wire: 'x', document: 'C:\\A b.rvt' } });
  expect(asked[0]?.address).toBe('/dolva/status?wire=text&document=C%3A%5CA+b.rvt');
});

const wrapped = (more = {}) => ({ dolva_wire: 1, json: '{"a":1}', ...more });

test.each<[string, RevitAnswer, object]>([
  ['a wrapped response', { body: wrapped() }, { a: 1 }],
  ['a wrapper with other fields', { body: wrapped({ b: 2 }) }, wrapped({ b: 2 })],
  ['an empty response', { body: ' ' }, {}],
  ['a response that is not JSON', { body: '<html>' }, { code: 'bad_reply', status: 200 }],
  [
    'a failure without a message',
    { status: 500, body: '' },
    { code: 'http_500', message: 'levels failed with HTTP 500' },
  ],
  ['a failure that is not JSON', { status: 502, body: '<html>' }, { code: 'http_502', status: 502 }],
  [
    'a failure with its own message',
    { status: 422, body: { error: { code: 'no', message: 'Not now', detail: 3 } } },
    { code: 'no', status: 422, message: 'Not now', detail: 3 },
  ],
  ['a response that never ends', { body: '{"a":', stalls: true }, { code: 'timeout', status: 0 }],
])('%s', async (_case, answer, expected) => {
  const { port } = await answerAsRevit(() => answer);
  const got = await revitRequest(port, 'GET', 'levels', { timeoutMs: 200 }).catch((error: unknown) => error);
  expect(got).toMatchObject(expected);
});

test('a write sends the token, and reads it again once if Revit refuses it', async () => {
  const home = temporaryFolder();
  const bridge = createRevitBridge(testFacts({ home }));
  const write = (token: string) => {
    mkdirSync(dirname(bridge.revitTokenPath), { recursive: true });
    writeFileSync(bridge.revitTokenPath, ` ${token}\n`);
  };
  let valid = 'one';
  const { port, asked } = await answerAsRevit(({ token }) =>
    token === valid ? { body: { ok: true } } : { status: 401, body: 'who?' },
  );
  write('one');
  await bridge.revitPost(port, 'ops', { key: 'k' });
  expect(asked).toMatchObject([{ token: 'one', body: { key: 'k', token: 'one' } }]);
  valid = 'two';
  write('two');
  expect(await bridge.revitPost(port, 'reload')).toEqual({ ok: true });
  valid = 'three';
  await expect(bridge.revitPost(port, 'reload')).rejects.toMatchObject({ status: 401 });
  expect(asked.map(({ token }) => token)).toEqual(['one', 'one', 'two', 'two', 'two']);
});

test.each([
  [{ api: { running_for_s: 20 } }, null],
  [{ api: { running_for_s: 21 } }, 'Revit is busy with a long command'],
  [{ api: { inflight: 1, served_age_s: 25 } }, 'Revit is busy with a long command'],
  [{ api: { running_for_s: 5, inflight: 3, served_age_s: 99 } }, null],
  [
    { modal: { open: true, title: 'Save' }, api: { running_for_s: 99 } },
    'Revit is waiting in a dialog: Save',
  ],
  [{ modal: { open: true } }, 'Revit is waiting in a dialog'],
])('%o is busy with: %s', (status, busyReason) => {
  expect(revitInstanceFromStatus(1, status)).toMatchObject({ busy: busyReason !== null, busyReason });
});

test('a document is found in the Revit that lists it', async () => {
  const path = '/home/ada/House.rvt';
  const status = (session: string, documents: unknown) => ({ body: { bridge: { session }, documents } });
  const others = await answerAsRevit(() => ({ body: { documents: [{ path }] } }));
  const broken = await answerAsRevit(() => status('a', [null, { path: 7 }, 'x']));
  const holder = await answerAsRevit(() => status('b', [{ path: '/home/ada/house.RVT/', serial: 4 }]));
  const second = await answerAsRevit(() => status('c', []));
  const ports = [others.port, broken.port, holder.port, second.port];
  const bridge = createRevitBridge(testFacts({ ports }));
  expect((await bridge.listRevitInstances()).map(({ session }) => session)).toEqual(['a', 'b', 'c']);
  const found = { status: 'open', holder: { port: holder.port, document: { serial: 4 } } };
  expect(await bridge.documents.find(path)).toMatchObject(found);
  expect(await bridge.documents.find('/home/ada/Barn.rvt')).toEqual({
    status: 'closed',
    isProgramRunning: true,
  });
});

test('the message names the open dialog', () => {
  const busy = (detail?: unknown) => revitBusyMessage(new BridgeError('busy', 503, 'Not now', detail));
  expect(busy({ modal: { title: 'Print' } })).toBe('Revit is waiting in a dialog: Print');
  expect(busy()).toBe('Not now');
});
