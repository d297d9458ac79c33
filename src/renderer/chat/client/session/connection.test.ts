import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { eventsOf, runStarted } from '../testing/events';
import { fakeCore } from '../testing/fakeCore';
import { type ScriptedChats, scriptedChats } from '../testing/scriptedChats';

let chats: ScriptedChats;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('dolva', fakeCore().api);
  chats = scriptedChats();
});

afterEach(() => {
  chats.end();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a chat that nobody looks at keeps its connection as long as its run goes on', async () => {
  const isOpen = () => chats.sockets.at(-1)?.readyState === 1;
  await chats.open();
  const events = eventsOf('r', runStarted('x'), { type: 'run.cancelled' });
  chats.socket.receive(...events.slice(0, 1));
  chats.actions.leaveChat('c');
  await vi.advanceTimersByTimeAsync(70_000);
  expect(isOpen()).toBe(true);

  chats.socket.receive(...events.slice(1));
  chats.actions.flushFrames();
  await vi.advanceTimersByTimeAsync(70_000);
  expect(isOpen()).toBe(false);
  expect(chats.session.socketStatus).toBe('idle');

  await chats.open();
  chats.actions.leaveChat('c');
  await chats.actions.openChat('c', 'p');
  await vi.advanceTimersByTimeAsync(70_000);
  expect(chats.sockets).toHaveLength(2);
  expect(isOpen()).toBe(true);
});
