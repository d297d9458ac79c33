import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
// The test server sends the responses a test chooses. The bridge of Revit is tested in the same way.
import { answerAsRevit as answerAsBridge, type RevitAnswer } from '../revit/testing/answerAsRevit';
import { createRhinoBridge, rhinoRequest } from './bridge';
import { testFacts } from './testing/facts';

test.each<[string, RevitAnswer, object | null]>([
  ['an empty response', { body: '' }, null],
  ['a blank response', { body: ' ' }, { code: 'bad_reply', status: 200 }],
  ['a failure that is not JSON', { status: 502, body: '<html>' }, { code: 'bad_reply', status: 502 }],
  [
    'a failure without a message',
    { status: 500, body: {} },
    { code: 'failed', message: 'Rhino answered 500' },
  ],
  [
    'a failure with its own message',
    { status: 409, body: { error: { code: 'stale', message: 'Changed', detail: { ids: ['a'] } } } },
    { code: 'stale', status: 409, message: 'Changed', detail: { ids: ['a'] } },
  ],
  ['a response that never ends', { body: '{"a":', stalls: true }, { code: 'timeout', status: 0 }],
])('%s', async (_case, answer, expected) => {
  const { port } = await answerAsBridge(() => answer);
  const got = await rhinoRequest(port, 'GET', 'status', { timeoutMs: 1000 }).catch((error: unknown) => error);
  if (expected === null) expect(got).toBeNull();
  else expect(got).toMatchObject(expected);
});

test('a write sends the token, and reads it again after Rhino has refused it', async () => {
  const home = temporaryFolder();
  const { rhinoTokenPath, rhinoWrite } = createRhinoBridge(testFacts({ home }));
  const write = (token: string) => {
    mkdirSync(dirname(rhinoTokenPath), { recursive: true });
    writeFileSync(rhinoTokenPath, ` ${token}\n`);
  };
  let valid: string | undefined;
  // The refusal isn't JSON, but the token must be read again all the same.
  const { port, asked } = await answerAsBridge(({ token }) =>
    token === valid ? { body: { ok: true } } : { status: 401, body: 'who?' },
  );
  const edit = () => rhinoWrite(port, 'undo', '/a.3dm', { steps: 1, document: 'other' });
  await edit();
  write('one');
  valid = 'one';
  await edit();
  write('two');
  valid = 'two';
  expect(await edit()).toEqual({ ok: true });
  valid = 'three';
  await expect(edit()).rejects.toMatchObject({ status: 401 });
  expect(asked.map(({ token }) => token)).toEqual([undefined, 'one', 'one', 'two', 'two', 'two']);
  expect(asked[0]?.body).toEqual({ steps: 1, document: '/a.3dm' });
});

test('a document is found in the Rhino that lists it, whatever the version of its plugin', async () => {
  const path = '/home/ada/House.3dm';
  const answer = (status: object) => answerAsBridge(() => ({ body: status }));
  const other = await answer({ dolva: '1', documents: [{ path }] });
  const broken = await answer({ dolva: 1, protocol: 1, documents: [null, { path: 7 }, 'x'] });
  const old = await answer({
    dolva: 1,
    protocol: 2,
    documents: [{ path: '/home/ada/house.3dm', serial: 4 }],
  });
  const second = await answer({ dolva: 1, protocol: 1, documents: [] });
  const ports = [other, broken, old, second].map(({ port }) => port);
  const bridge = createRhinoBridge(testFacts({ ports }));
  expect((await bridge.listRhinoInstances()).map(({ port }) => port)).toEqual(ports.slice(1));
  const holder = { port: old.port, document: { serial: 4 }, instance: { outdated: true } };
  expect(await bridge.documents.find(path)).toMatchObject({ status: 'open', holder });
  expect(await bridge.documents.find('/home/ada/Barn.3dm')).toMatchObject({ status: 'closed' });
});
