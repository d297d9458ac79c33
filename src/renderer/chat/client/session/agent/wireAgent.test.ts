import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Stop } from '../../../../../shared/lifecycle';
import type { FakeDolva } from '../../../../dev/fakeDolva';
import { eventsOf, runStarted } from '../../testing/events';
import { fakeCore } from '../../testing/fakeCore';
import { type ScriptedChats, scriptedChats } from '../../testing/scriptedChats';
import { wireAgent } from './wireAgent';

let chats: ScriptedChats;
let core: FakeDolva;
let stop: Stop;

beforeEach(async () => {
  vi.useFakeTimers();
  core = fakeCore();
  vi.stubGlobal('dolva', core.api);
  chats = scriptedChats();
  stop = wireAgent(chats.store, chats.environment);
  await chats.open();
});

afterEach(() => {
  stop();
  chats.end();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const argumentsOf = (method: string) =>
  core.calls.filter((call) => call.method === method).map(({ args }) => args);
const request = { id: 'l', kind: 'os_permission_screen', detail: '', call_id: 'a', run_id: 'r' } as const;

it('shows the core’s requests in a run that has just begun, and refuses those without a run', () => {
  chats.settings.autoApproved = 'p';
  const call = { type: 'tool.call', call_id: 'a', kind: 'shell_call', label: '', subagent_id: 's' } as const;
  chats.socket.receive(...eventsOf('r', runStarted('x'), call));
  core.push('approvals.onRequest', request);
  core.push('approvals.onRequest', { ...request, id: 'other', run_id: 'unknown' });
  expect(argumentsOf('approvals.respond')).toEqual([['other', false]]);
  const approval = { type: 'approval', source: 'local', subagent_id: 's' };
  expect(chats.session.runs.r).toMatchObject({ status: 'waiting_user', steps: [{}, approval] });

  core.push('approvals.onSettled', { id: 'l', approved: true });
  expect(chats.session.runs.r).toMatchObject({ status: 'running', steps: [{}, { resolved: true }] });

  chats.socket.receive({ type: 'run.cancelled', run_id: 'r', seq: 9 });
  core.push('approvals.onRequest', { ...request, id: 'late' });
  expect(argumentsOf('approvals.respond')).toEqual([
    ['other', false],
    ['late', false],
  ]);
  expect(chats.session.activeRunId).toBeNull();
});

it('reports each change in the number of busy chats and whether one waits for the user', () => {
  const approval = { type: 'approval.request', call_id: 'a', kind: 'shell', detail: 'ls' } as const;
  chats.socket.receive(...eventsOf('r', runStarted('x')));
  chats.actions.flushFrames();
  chats.actions.setDraft('c', 'a');
  chats.socket.receive({ ...approval, run_id: 'r', seq: 8 });
  chats.actions.flushFrames();
  chats.socket.receive({ type: 'run.cancelled', run_id: 'r', seq: 9 });
  chats.actions.flushFrames();
  expect(argumentsOf('runs.reportActive')).toEqual([
    [0, false, []],
    [1, false, ['r']],
    [1, true, ['r']],
    [0, false, []],
  ]);
});

it('stops all runs before the app closes, and waits for them only for a limited time', async () => {
  core.push('runs.onStopAll', 1, []);
  expect(argumentsOf('runs.stopped')).toEqual([[1]]);

  chats.socket.receive(...eventsOf('r', runStarted('x')));
  core.push('runs.onStopAll', 2, []);
  expect(chats.socket.sent).toEqual([{ type: 'run.cancel', run_id: 'r' }]);
  await vi.advanceTimersByTimeAsync(2_499);
  expect(argumentsOf('runs.stopped')).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(argumentsOf('runs.stopped')).toEqual([[1], [2]]);

  core.push('runs.onStopAll', 3, []);
  chats.socket.receive({ type: 'run.cancelled', run_id: 'r', seq: 9 });
  chats.actions.flushFrames();
  expect(argumentsOf('runs.stopped')).toEqual([[1], [2], [3]]);
});

it.each([
  ['of a colleague', runStarted('x', 'm1', 'colleague'), []],
  ['on another computer of the user', { ...runStarted('x'), machine_id: 'laptop' }, []],
  ['that another window shows', runStarted('x'), ['r']],
])("doesn't stop a run %s when the window closes", (_case, started, keptRunIds) => {
  chats.socket.receive(...eventsOf('r', started));
  core.push('runs.onStopAll', 1, keptRunIds);
  expect(argumentsOf('runs.stopped')).toEqual([[1]]);
  expect(chats.socket.sent).toEqual([]);
});

it('stops the timers of questions only in chats that the user doesn’t see', () => {
  const question = { type: 'user.question', question: 'Oak?', window_s: 180 } as const;
  chats.socket.receive(...eventsOf('r', runStarted('x'), { ...question, call_id: 'a' }));
  chats.actions.flushFrames();
  expect(chats.socket.sent).toEqual([]);

  chats.settings.shownChat = 'other';
  chats.socket.receive({ ...question, call_id: 'b', run_id: 'r', seq: 8 });
  chats.actions.flushFrames();
  expect(chats.socket.sent).toEqual(['a', 'b'].map((call_id) => ({ type: 'user.question_hold', call_id })));
});

it('cancels the runs when the user presses the kill switch', () => {
  chats.socket.receive(...eventsOf('r', runStarted('x')));
  core.push('computer.onKillSwitch');
  expect(chats.calls).toEqual([['warning', 'Kill switch triggered — stopping computer use.']]);
  expect(argumentsOf('tools.cancelAll')).toEqual([['r']]);
});
