import { toast } from 'sonner';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ChatMessage, RunEvent, RunFrame, ServiceFrame } from '../../../../../shared/protocol/frames';
import { ApiError } from '../../../../app/backend/client';
import type { FakeDolva } from '../../../../dev/fakeDolva';
import { closeUserToasts } from '../../../../kit/notices/offerUndo';
import { eventsOf, runRecord, runStarted } from '../../testing/events';
import { fakeCore } from '../../testing/fakeCore';
import { type ScriptedChats, scriptedChats } from '../../testing/scriptedChats';

let chats: ScriptedChats;
let core: FakeDolva;

beforeEach(async () => {
  vi.useFakeTimers();
  core = fakeCore();
  vi.stubGlobal('dolva', core.api);
  chats = scriptedChats();
  await chats.open();
  chats.socket.receive(...eventsOf('r', runStarted('elsewhere')));
  chats.actions.flushFrames();
});

afterEach(() => {
  chats.end();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const frame = (event: RunEvent, seq?: number): RunFrame => ({ run_id: 'r', seq, ...event });
const run = () => chats.session.runs.r;
const asked = (method: string) => core.calls.filter((call) => call.method === method).map(({ args }) => args);

it('connects with an id by which the service can reach this computer', () => {
  expect(new URL(chats.socket.address).searchParams.get('machine_id')).toBe('here');
});

it('updates a chat once for all events between two animation frames', async () => {
  const writes = vi.fn();
  const stop = chats.store.subscribe(writes);
  for (let at = 2; at < 12; at++) chats.socket.receive(frame({ type: 'message.delta', delta: 'a' }, at));
  await vi.advanceTimersByTimeAsync(99);
  expect(writes).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(writes).toHaveBeenCalledTimes(1);
  expect(run()?.message_draft).toBe('a'.repeat(10));
  stop();
});

it('applies a repeated event once, and continues after an unreadable one', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const first = frame({ type: 'message.delta', delta: 'a' }, 2);
  const broken = frame({ type: 'message.segment' } as unknown as RunEvent, 3);
  const passing = frame({ type: 'message.delta', delta: 'b' });
  chats.socket.receive(first, broken, first, passing, passing);
  expect(run()?.message_draft).toBe('abb');
});

it('shows a message from another window, and its answer', () => {
  chats.socket.receive(
    ...eventsOf(
      's',
      runStarted('x', 'm2', 'you'),
      { type: 'message.completed', message_id: 'm3', content: 'Hello' },
      { type: 'message.completed', message_id: 'm3', content: 'Hello' },
    ),
  );
  expect(chats.session.messages).toMatchObject([
    { id: 'm1', run_id: 'r' },
    { id: 'm2', run_id: 's', user_id: 'you' },
    { id: 'm3', role: 'assistant', content: 'Hello' },
  ]);
  // The name of the sender isn't known yet.
  expect(chats.calls).toContainEqual(['loadMembers']);
});

describe('requests for approval', () => {
  const request = (kind: string, machine_id?: string, detail = 'LibreOffice'): RunFrame => ({
    ...frame({ type: 'approval.request', call_id: 'a', kind, detail }, 2),
    machine_id,
  });
  const answered = { type: 'approval.response', call_id: 'a', approved: true };

  it.each([
    ['wait for the user in the mode "ask"', null, request('install'), undefined],
    ['are answered immediately in the mode "auto"', 'p', request('install', 'here'), true],
    ['wait for the user if that mode was chosen in another project', 'q', request('install'), undefined],
    ['always wait if they have no description', 'p', request('install', 'here', ' '), undefined],
    ['always wait if they are about subagents', 'p', request('subagents'), undefined],
    ['always wait if they are about system permissions', 'p', request('os_permission_screen'), undefined],
  ] as const)('%s', (_name, project, given, resolved) => {
    chats.settings.autoApproved = project;
    chats.socket.receive(given);
    expect(run()).toMatchObject({ status: resolved ? 'running' : 'waiting_user' });
    expect(run()?.steps).toMatchObject([resolved ? { resolved, auto: true } : { type: 'approval' }]);
    expect(chats.socket.sent).toEqual(resolved ? [answered] : []);
  });

  it('only show that the run waits if they are for another computer', () => {
    chats.settings.autoApproved = 'p';
    chats.socket.receive(request('install', 'there'));
    expect([run()?.steps, chats.socket.sent]).toEqual([[], []]);
    // Sent when nobody sees a question, which then waits without a time limit.
    chats.socket.receive(frame({ type: 'user.question_held', call_id: 'a' }));
    expect(run()?.waits_elsewhere).toBe(true);
    chats.socket.receive(frame({ type: 'message.delta', delta: 'a' }));
    expect(run()?.waits_elsewhere).toBe(false);
  });

  it('get the same answer again when the service repeats them', () => {
    chats.socket.receive(request('install'));
    chats.actions.respondApproval('c', 'r', 'a', false, 'backend');
    chats.settings.autoApproved = 'p';
    chats.socket.receive({ ...request('install'), seq: 3 });
    expect(run()?.steps).toMatchObject([{ resolved: false }]);
    const declined = { ...answered, approved: false };
    expect(chats.socket.sent).toEqual([declined, declined]);
  });

  it('are all approved when the user turns on automatic approval', () => {
    chats.socket.receive(request('install'));
    chats.socket.receive(frame({ type: 'approval.request', call_id: 'b', kind: 'subagents', detail: '' }, 3));
    chats.settings.autoApproved = 'q';
    chats.actions.approvePendingApprovals();
    expect(chats.socket.sent).toEqual([]);
    chats.settings.autoApproved = 'p';
    chats.actions.approvePendingApprovals();
    expect(chats.socket.sent).toEqual([answered]);
    chats.actions.respondApproval('c', 'r', 'b', true, 'backend');
    expect(chats.calls).toContainEqual(['setSubagentsEnabled', true]);
  });
});

describe('the end of a run', () => {
  const failed = (code: string): RunEvent => ({ type: 'run.failed', error: { code, message: '' } });

  it.each([
    ['was interrupted', failed('connection_lost')],
    ['was stopped', { type: 'run.cancelled' } as const],
    ['was ended by the service', failed('budget')],
  ])('releases its resources and cancels its tool calls if it %s', (_name, end) => {
    chats.socket.receive(frame(end, 2));
    expect(chats.session.activeRunId).toBeNull();
    expect(asked('tools.runEnded')).toEqual([['r']]);
    expect(asked('sync.runEnded')).toEqual([['c']]);
    expect(asked('tools.cancelAll')).toEqual([['r']]);
    expect(chats.calls).toEqual([
      ['touchChat', 'c'],
      ['announceRunEnded', 'c'],
    ]);
  });

  it('adds the recorded cost to the project', async () => {
    const record = runRecord('r', 'completed');
    const get = vi.spyOn(chats.environment.service.runs, 'get');
    for (const cost_usd of [0.1, 0.12, 0.12]) get.mockResolvedValueOnce({ ...record, cost_usd });
    chats.socket.receive(frame({ type: 'run.completed', duration_ms: 1 }, 2));
    chats.actions.flushFrames();
    await vi.advanceTimersByTimeAsync(4_000 + 15_000 + 30_000 + 60_000 + 120_000);
    const bumps = chats.calls.filter(([name]) => name === 'bumpProjectCost').map((call) => call[2]);
    expect(bumps).toEqual([0.1, expect.closeTo(0.02)]);
    expect(get).toHaveBeenCalledTimes(3);
    expect(run()).toMatchObject({ cost_usd: 0.12 });
  });
});

it('opens the files that the agent wants to show, and creates the folders of its subagents', async () => {
  await chats.actions.ensureWorkspace('c');
  const show = { type: 'tool.call', kind: 'open_in_app', label: '', open_path: '/a.pdf' } as const;
  chats.socket.receive(
    frame({ ...show, call_id: 'a' }, 2),
    { ...frame({ ...show, call_id: 'b' }, 3), subagent_id: 's' },
    frame({ type: 'subagent.started', subagent_id: 's', title: '', kind: '', folder: 'doors' }, 4),
  );
  chats.actions.flushFrames();
  expect(chats.calls).toEqual([['openFileTab', '/a.pdf', { chatId: 'c' }]]);
  expect(asked('workspace.ensureSubagent')).toEqual([['/chat/sub', 's', 'doors']]);
  // Another project may be open by now.
  chats.actions.leaveChat('c');
  chats.socket.receive(frame({ ...show, call_id: 'c' }, 5));
  chats.actions.flushFrames();
  expect(chats.calls).toHaveLength(1);
});

it('closes the chats of a project that is no longer shared', async () => {
  const changed = { type: 'project.changed', project_id: 'p', change: 'members' } as const;
  chats.socket.receive({ ...changed, user_id: 'you' });
  expect(chats.calls).toEqual([['loadMembers']]);
  chats.socket.receive({ ...changed, user_id: 'me' } satisfies ServiceFrame);
  expect(chats.socket.sent).toEqual([]);
  expect(chats.session).toMatchObject({ socketStatus: 'closed', activeRunId: null });
  expect(asked('tools.cancelAll')).toEqual([['r']]);
  expect(asked('tools.runEnded')).toEqual([['r']]);
  await vi.advanceTimersByTimeAsync(0);
  expect(chats.calls.slice(-3)).toEqual([
    ['removeProjectLocally', 'p'],
    ['forgetMembers', 'p'],
    ['message', 'You no longer have access to “House”'],
  ]);
});

it.each([
  ['forbidden', true],
  ['internal_error', false],
])('a refusal with the code %s closes the project: %s', async (code, isLost) => {
  const error = new ApiError(403, code, 'No.');
  const projects = chats.environment.projects();
  const readProject = async () => ({ kind: 'failed', error }) as const;
  vi.spyOn(chats.environment, 'projects').mockReturnValue({ ...projects, readProject });
  await chats.actions.checkAccess('p');
  expect(chats.calls.some(([name]) => name === 'removeProjectLocally')).toBe(isLost);
});

it('the next user can’t copy what was written in a project that was lost', async () => {
  const dismiss = vi.spyOn(toast, 'dismiss').mockReturnValue('');
  vi.spyOn(dolva.unsent, 'take').mockResolvedValue({ c: { draft: 'One' } });
  chats.socket.receive({ type: 'project.changed', project_id: 'p', change: 'deleted' });
  await vi.advanceTimersByTimeAsync(0);
  expect(chats.calls.at(-1)).toEqual(['message', '“House” was deleted']);
  closeUserToasts();
  expect(dismiss).toHaveBeenCalledWith('lost p');
});

describe('a run that a colleague began', () => {
  const exec = vi.fn(async () => ({ ok: true as const, result: {} }));
  const command = { type: 'tool.exec_request', kind: 'shell_call', payload: {}, machine_id: 'here' } as const;
  const events = (userId: string) =>
    eventsOf(
      's',
      runStarted('x', 'm2', userId),
      { type: 'approval.request', call_id: 'may', kind: 'shell', detail: 'rm plan.dwg', machine_id: 'here' },
      { ...command, call_id: 'do' },
      { type: 'tool.call', call_id: 'show', kind: 'open_in_app', label: '', open_path: 'https://a.example' },
      { type: 'tool.call', call_id: 'click', kind: 'computer_call', label: '' },
    );

  beforeEach(() => {
    exec.mockClear();
    vi.stubGlobal('dolva', fakeCore({ tools: { exec } }).api);
    chats.settings.autoApproved = 'p';
  });

  it.each([
    ['colleague', 0],
    ['me', 1],
  ])('does nothing on this computer, unlike one’s own: %s', async (userId, times) => {
    chats.socket.receive(...events(userId));
    chats.actions.flushFrames();
    chats.actions.approvePendingApprovals();
    await vi.advanceTimersByTimeAsync(0);
    expect(exec).toHaveBeenCalledTimes(times);
    expect(chats.calls.filter(([name]) => name === 'openFileTab')).toHaveLength(times);
    expect(chats.socket.sent).toHaveLength(2 * times);
    expect(chats.session.runs.s).toMatchObject({ status: 'running', computer_active: times === 1 });
    chats.socket.receive({ type: 'run.completed', run_id: 's', seq: 9, duration_ms: 1 });
    chats.actions.flushFrames();
    expect(chats.calls.filter(([name]) => name === 'countRequest')).toHaveLength(times);
  });

  it('does nothing either while the message that began it is unknown', async () => {
    const { message, ...started } = runStarted('x', 'm2', 'colleague');
    vi.spyOn(chats.environment.service.chats, 'messages').mockRejectedValueOnce(new Error('Offline.'));
    chats.socket.receive(...eventsOf('s', started, ...events('').slice(1)));
    await vi.advanceTimersByTimeAsync(4_000);
    const own = { ...message, run_id: 's', user_id: 'me' } as ChatMessage;
    chats.stored.messages = [{ ...own, user_id: 'colleague' }];
    await vi.advanceTimersByTimeAsync(10_000);
    expect([exec.mock.calls, chats.socket.sent]).toEqual([[], []]);

    chats.stored.messages = [{ ...own, id: 'm3', run_id: 't' }];
    chats.socket.receive(...eventsOf('t', started, { ...command, call_id: 'mine' }));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(exec).toHaveBeenCalledTimes(1);
  });
});

describe('images of tools', () => {
  const png = 'iVBORw0KGgo=';
  const relay = async (kind: 'computer_action' | 'function', name: string, result: unknown) => {
    core = fakeCore({ tools: { exec: async () => ({ ok: true, result }) } });
    vi.stubGlobal('dolva', core.api);
    const payload = { name, action: { type: 'screenshot' } };
    chats.socket.receive(frame({ type: 'tool.exec_request', call_id: 'a/1', kind, payload }));
    await vi.advanceTimersByTimeAsync(0);
  };

  it.each([
    [
      'computer_action',
      '',
      { screenshot: { image_base64_png: png, width: 4, height: 3 } },
      { screenshot_size: { width: 4, height: 3 } },
    ],
    [
      'function',
      'look_at_model',
      {
        images: [`data:image/png;base64,${png}`, png],
        output: { shots: [{ path: '/1', width: 4, height: 3 }] },
      },
      { shots: [{ width: 4 }, { width: 0 }], screenshot_size: { width: 4, height: 3 } },
    ],
    [
      'function',
      'view_image',
      { images: [png], output: { artifacts: [{}, { shown: { width: 4, height: 3 } }] } },
      { screenshot_size: { width: 4, height: 3 } },
    ],
  ] as const)('%s %s: the images appear in the tool step', async (kind, name, result, expected) => {
    const revoke = vi.spyOn(URL, 'revokeObjectURL');
    await relay(kind, name, result);
    expect(revoke).not.toHaveBeenCalled();
    const [step] = run()?.steps ?? [];
    expect(step).toMatchObject({ ...expected, screenshot: expect.stringMatching(/^blob:/) });
    await relay(kind, name, result);
    expect(revoke).toHaveBeenCalledWith(step?.type === 'tool' && step.screenshot);
  });
});
