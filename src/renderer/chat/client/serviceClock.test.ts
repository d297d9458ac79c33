import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { eventsOf, runStarted } from './testing/events';
import { fakeCore } from './testing/fakeCore';
import type { ScriptedChats } from './testing/scriptedChats';

const NOW = Date.parse('2026-03-01T10:00:00.000Z');
const MINUTE = 60_000;

let chats: ScriptedChats;
let serviceNow: () => number;

beforeEach(async () => {
  vi.resetModules();
  vi.useFakeTimers({ now: NOW });
  vi.stubGlobal('dolva', fakeCore().api);
  // Each test begins without a known difference.
  ({ serviceNow } = await import('./serviceClock'));
  chats = (await import('./testing/scriptedChats')).scriptedChats();
  await chats.open();
});
afterEach(() => {
  chats.end();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Sends a message to a service whose clock is ahead by this time, and which responds after a while. */
async function exchange(aheadMs: number, responseMs: number, reconnects = false): Promise<void> {
  chats.actions.setDraft('c', 'list');
  await chats.actions.sendMessage('c');
  const start = chats.socket.sent.find(({ type }) => type === 'run.start');
  if (start?.type !== 'run.start') throw new Error('The message was not sent.');
  if (reconnects) {
    chats.socket.drop();
    await vi.advanceTimersByTimeAsync(2_000);
    chats.socket.open();
  }
  const started_at = new Date(Date.now() + aheadMs).toISOString();
  await vi.advanceTimersByTimeAsync(responseMs);
  chats.socket.receive(...eventsOf('r', { ...runStarted(start.client_run_id), started_at }));
  chats.actions.flushFrames();
}

test.each([
  ['behind', -4 * MINUTE, 200, false, -4 * MINUTE],
  ['ahead', 4 * MINUTE, 200, false, 4 * MINUTE - 200],
  ['as exact as the response can tell', 0, 200, false, 0],
  ['unknown after a slow response', 4 * MINUTE, 5_001, false, 0],
  ['ahead, also after a reconnection', 4 * MINUTE, 200, true, 4 * MINUTE - 200],
])('the clock of the service is %s', async (_name, aheadMs, responseMs, reconnects, expected) => {
  await exchange(aheadMs, responseMs, reconnects);
  expect(serviceNow() - Date.now()).toBe(expected);
});
