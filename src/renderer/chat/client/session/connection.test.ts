import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FakeDolva } from '../../../dev/fakeDolva';
import { eventsOf, runRecord, runStarted } from '../testing/events';
import { fakeCore } from '../testing/fakeCore';
import { type ScriptedChats, scriptedChats } from '../testing/scriptedChats';

let chats: ScriptedChats;
let core: FakeDolva;

beforeEach(() => {
  vi.useFakeTimers();
  core = fakeCore();
  vi.stubGlobal('dolva', core.api);
  chats = scriptedChats();
});

afterEach(() => {
  chats.end();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a hidden chat stays connected until its run has ended', async () => {
  const isOpen = () => chats.sockets.at(-1)?.readyState === 1;
  await chats.open();
  const events = eventsOf('r', runStarted('x'), { type: 'run.cancelled' });
  chats.socket.receive(...events.slice(0, 1));
  // Waits for the user after the run was stopped.
  chats.actions.setDraft('c', 'One');
  await chats.actions.sendMessage('c');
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

test('the result of a command that was running when the chat closed is sent when it opens again', async () => {
  let finish = (_result: object) => {};
  const exec = vi.fn(() => new Promise<object>((resolve) => (finish = resolve)));
  vi.stubGlobal('dolva', fakeCore({ tools: { exec: exec as never } }).api);
  const request = { type: 'tool.exec_request', call_id: 'a', kind: 'shell_call', payload: {} } as const;
  const events = eventsOf('r', runStarted('x'), request as never);
  chats.stored.runs = [runRecord('r', 'running')];
  chats.stored.events = events;
  await chats.open();
  chats.socket.receive(...events);
  await vi.advanceTimersByTimeAsync(100);
  chats.actions.closeChat('c');
  finish({ ok: true, result: {} });

  await chats.open();
  expect(chats.socket.address).toContain('since_seq=1&run_id=r');
  chats.socket.receive(...events.slice(1));
  await vi.advanceTimersByTimeAsync(100);
  finish({ ok: true, result: {} });
  await vi.advanceTimersByTimeAsync(0);
  expect(chats.socket.sent).toMatchObject([{ type: 'tool.exec_result', call_id: 'a' }]);
});

test('a connection that never opens is given up and tried again', async () => {
  await chats.actions.openChat('c', 'p');
  await vi.advanceTimersByTimeAsync(19_999);
  expect(chats.sockets).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1_500);
  expect(chats.sockets).toHaveLength(2);
});

test('the command of a chat that was deleted while there was no connection is stopped', async () => {
  await chats.open();
  chats.socket.receive(...eventsOf('r', runStarted('x')));
  chats.socket.drop(4404, 'This chat does not exist any more.');
  await vi.advanceTimersByTimeAsync(100);
  expect(chats.session).toMatchObject({ activeRunId: null, runs: { r: { status: 'cancelled' } } });
  expect(core.calls).toContainEqual(expect.objectContaining({ method: 'tools.cancelAll', args: ['r'] }));
});
