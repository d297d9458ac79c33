import { once } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { TestService } from '../testing/TestService';

let service: TestService;
beforeEach(async () => {
  service = await TestService.start();
});
afterEach(() => service.end());

test.each(['http://dolva.localhost:4000', 'http://localhost:5173'])('lets pages of %s in', async (origin) => {
  const { status, headers } = await fetch(`http://localhost:${service.port}/api/v1/projects`, {
    method: 'OPTIONS',
    headers: { origin },
  });
  expect([status, headers.get('Access-Control-Allow-Origin')]).toEqual([204, '*']);
  expect(headers.get('Access-Control-Allow-Headers')).toContain('authorization');
  expect(headers.get('Access-Control-Allow-Methods')).toContain('PATCH');
});

test.each(['https://example.com', 'http://localhost.example.com', 'http://notlocalhost', 'null'])(
  'refuses requests from pages of %s',
  async (origin) => {
    const answer = await fetch(`http://localhost:${service.port}/api/v1/auth/request-otp`, {
      method: 'POST',
      headers: { origin },
      body: JSON.stringify({ email: 'anna@example.com' }),
    });
    expect([answer.status, answer.headers.get('Access-Control-Allow-Origin')]).toEqual([403, null]);
    const socket = new WebSocket(`ws://localhost:${service.port}/ws/chats/any`, { origin });
    const [error] = await once(socket, 'error');
    expect(error.message).toBe('socket hang up');
  },
);

test('limits the size of requests without a session', async () => {
  const email = `${'a'.repeat(2_000_000)}@example.com`;
  expect((await service.call('POST', '/api/v1/auth/request-otp', { email })).status).toBe(413);
});

test('refuses addresses without the key if one is set', async () => {
  await service.restart({ key: 'secret' });
  const ask = async (path: string) => (await fetch(`http://localhost:${service.port}${path}`)).status;
  expect(await ask('/secret/api/v1/projects')).toBe(401);
  for (const path of ['/api/v1/projects', '/guess/api/v1/projects', '/']) expect(await ask(path)).toBe(403);
  const socket = new WebSocket(`ws://localhost:${service.port}/guess/ws/chats/any`);
  const [error] = await once(socket, 'error');
  expect(error.message).toBe('socket hang up');
});

test.each([
  ['only the app knows the key', 'secret', /^{"code":"\d{6}"}$/],
  ['every program can ask', '', /^(null)?$/],
])('a sign-in code is only returned if allowed: %s', async (_, key, expected) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await service.restart({ key, answersCodes: true });
  const answer = await fetch(`http://localhost:${service.port}/${key && `${key}/`}api/v1/auth/request-otp`, {
    method: 'POST',
    body: JSON.stringify({ email: 'anna@example.com' }),
  });
  expect(await answer.text()).toMatch(expected);
});
