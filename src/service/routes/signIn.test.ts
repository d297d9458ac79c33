import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { TestService } from '../testing/TestService';
import { allRoutes } from './all';

const EMAIL = 'anna@example.com';
let service: TestService;
beforeEach(async () => {
  service = await TestService.start();
});
afterEach(() => {
  vi.useRealTimers();
  service.end();
});

/** Moves the clock forward. Timers stay real, because the connections need them. */
function laterBy(minutes: number): void {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
}

describe('a sign-in code', () => {
  test('signs in once, regardless of upper case and spaces in the address', async () => {
    const code = await service.requestCode(' Anna@Example.com ');
    const { status, body } = await service.verify(EMAIL, code);
    expect(status).toBe(200);
    expect(body.user).toMatchObject({ email: EMAIL, user_metadata: {} });
    expect((await service.call('GET', '/api/v1/auth/me', undefined, body)).body).toEqual({
      user: { id: body.user.id, email: EMAIL, full_name: null, avatar_url: null },
      profile_complete: false,
    });
    expect((await service.verify(EMAIL, code)).status).toBe(400);
  });

  test('expires after ten minutes', async () => {
    const code = await service.requestCode(EMAIL);
    laterBy(10);
    expect((await service.verify(EMAIL, code)).status).toBe(400);
  });

  test('expires after five wrong attempts', async () => {
    const code = await service.requestCode(EMAIL);
    const wrong = code === '000000' ? '000001' : '000000';
    for (let tries = 0; tries < 5; tries++) expect((await service.verify(EMAIL, wrong)).status).toBe(400);
    expect((await service.verify(EMAIL, code)).status).toBe(400);
  });

  test('can’t be requested too often', async () => {
    for (let times = 0; times < 10; times++) await service.requestCode(EMAIL);
    const refused = await service.call('POST', '/api/v1/auth/request-otp', { email: EMAIL });
    expect(refused.status).toBe(429);
    expect(refused.body.error.code).toBe('too_many_requests');
    expect(Number(refused.headers.get('Retry-After'))).toBeGreaterThan(3500);
    expect(refused.headers.get('Access-Control-Expose-Headers')).toContain('Retry-After');
    laterBy(61);
    expect(await service.requestCode(EMAIL)).toMatch(/^\d{6}$/);
  });
});

describe('a session', () => {
  test('can be renewed by several windows with the same refresh token', async () => {
    const session = await service.signIn();
    laterBy(61);
    expect((await service.call('GET', '/api/v1/projects', undefined, session)).status).toBe(401);
    const renew = () => service.call('POST', '/auth/v1/token', { refresh_token: session.refresh_token });
    for (const { body } of [await renew(), await renew()]) {
      expect((await service.call('GET', '/api/v1/projects', undefined, body)).status).toBe(200);
    }
  });

  test('stores the user’s name and ends when they sign out', async () => {
    const session = await service.signIn();
    const named = await service.call('PUT', '/auth/v1/user', { data: { full_name: 'Anna Berg' } }, session);
    expect(named.body.user.user_metadata.full_name).toBe('Anna Berg');
    const page = await service.openChat(await service.createChat(session), session);
    const closed = page.closeCode();
    await service.call('POST', '/auth/v1/logout', {}, session);
    expect(await closed).toBe(4401);
    expect((await service.call('GET', '/api/v1/projects', undefined, named.body)).status).toBe(401);
    const renewed = await service.call('POST', '/auth/v1/token', { refresh_token: session.refresh_token });
    expect(renewed.status).toBe(401);
  });
});

test('only the sign-in routes work without a token', async () => {
  const open = allRoutes.filter((route) => route.open).map(({ path }) => path);
  expect(open).toEqual(['/auth/v1/verify', '/auth/v1/token', '/api/v1/auth/request-otp']);
  for (const { method, path } of allRoutes.filter((route) => !route.open)) {
    expect((await service.call(method, path)).status, `${method} ${path}`).toBe(401);
  }
});
