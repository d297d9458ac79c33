import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestService } from '../src/service/testing/TestService';
import { App } from './driver/App';
import { Machine } from './driver/AppProcess';
import { printedCode } from './driver/printedCode';
import { REUSE_MS, SignInProxy } from './driver/SignInProxy';

const ACCESS_MS = 6_000;

let service: TestService;
let signIn: SignInProxy;
let env: Readonly<Record<string, string>>;
let app: App;

beforeEach(async () => {
  service = await TestService.start({ accessMs: ACCESS_MS });
  signIn = await SignInProxy.start(`http://localhost:${service.port}`);
  env = { DOLVA_BACKEND: `http://localhost:${service.port}/api/v1`, DOLVA_SIGN_IN: signIn.address };
  app = await App.start({ machine: new Machine({ sessions: {} }), env });
  await app.signIn(printedCode());
  await app.openFolderWith({ 'wood.txt': 'oak\n' });
});
afterEach(async () => {
  await app?.end();
  signIn.end();
  service.end();
});

test('the user stays signed in while the sign-in service is unavailable, and after it lost a response', async () => {
  const { person } = app;
  const wood = () => readFileSync(join(app.machine.home, 'Harbour House', 'wood.txt'), 'utf8');
  await app.write('list');
  await person.sees(/Worked for/);
  signIn.trouble = 'unavailable';
  await wait(ACCESS_MS + 1_000);
  // The history is requested with the expired token.
  await person.press('Chat history');
  await person.key('Escape');
  await app.write('run echo pine >> wood.txt');
  await wait(3_000);
  expect(await person.shown()).toContain('echo pine');
  signIn.trouble = 'none';
  await person.press('Run command');
  await expect.poll(wood, { timeout: 20_000 }).toBe('oak\npine\n');

  signIn.trouble = 'lost';
  await expect.poll(() => signIn.trouble, { timeout: 2 * ACCESS_MS }).toBe('none');
  await wait(REUSE_MS + 500);
  await app.write('run echo ash >> wood.txt');
  await person.press('Run command');
  await expect.poll(wood, { timeout: 20_000 }).toBe('oak\npine\nash\n');
});

test('another service receives no token, and the user is still signed in at the first one', async () => {
  const { machine } = app;
  await app.quit();
  const stored = readFileSync(join(machine.userData, 'dolva.json'), 'utf8');
  const tokens = [...stored.matchAll(/_token\\":\\"([^\\]+)/g)].map(([, token = '']) => token);
  expect(tokens).toHaveLength(2);

  const received: string[] = [];
  const other = createServer(async (request, response) => {
    received.push(request.url + JSON.stringify(request.headers) + (await text(request)));
    response.writeHead(request.method === 'OPTIONS' ? 204 : 401, {
      'Access-Control-Allow-Origin': '*',
      'Access-Control-Allow-Headers': 'authorization, content-type, x-client-info',
    });
    response.end();
  });
  await new Promise<void>((resolve) => other.listen(0, 'localhost', resolve));
  const address = `http://localhost:${(other.address() as AddressInfo).port}`;
  app = await App.start({ machine, env: { DOLVA_BACKEND: `${address}/api/v1` } });
  await app.person.fill('Email', 'ada@office.example');
  await app.person.press('Continue');
  await expect.poll(() => received.length).toBeGreaterThan(0);
  await app.quit();
  other.close();
  for (const token of tokens) expect(received.join('\n')).not.toContain(token);

  app = await App.start({ machine, env: {} });
  await app.signIn();
  await app.person.click('Harbour House');
  await app.person.sees(`They are at localhost:${service.port}, which Dolva used before.`);
  await app.quit();

  app = await App.start({ machine, env });
  await app.person.click('Harbour House');
  await app.person.sees('They are in the local service on this computer');
});

test('logging out stops the running command', async () => {
  const { person } = app;
  const wood = () => readFileSync(join(app.machine.home, 'Harbour House', 'wood.txt'), 'utf8');
  await app.write('run echo pine >> wood.txt; sleep 4; echo ash >> wood.txt');
  await person.press('Run command');
  await expect.poll(wood).toBe('oak\npine\n');
  await person.press('Account');
  await person.press('Log out', 'menuitem');
  await person.sees('Enter your email');
  await wait(5_000);
  expect(wood()).toBe('oak\npine\n');
  await app.signIn(printedCode(), undefined, null);
  await person.click('Harbour House');
  await person.sees('Stopped after');
});
