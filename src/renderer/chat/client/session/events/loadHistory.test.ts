import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ChatMessage, RunEvent, RunFrame } from '../../../../../shared/protocol/frames';
import { cutOffRunId } from '../../runs/runStatus';
import { eventsOf, runRecord, runStarted } from '../../testing/events';
import { fakeCore } from '../../testing/fakeCore';
import { type ScriptedChats, scriptedChats } from '../../testing/scriptedChats';

let chats: ScriptedChats;

beforeEach(() => {
  vi.stubGlobal('dolva', fakeCore().api);
  chats = scriptedChats();
});

afterEach(() => {
  chats.end();
  vi.unstubAllGlobals();
});

const run = (id = 'r') => chats.session.runs[id];
const call = (call_id: string): RunEvent => ({
  type: 'tool.call',
  call_id,
  kind: 'shell_call',
  label: call_id,
});
const result = (call_id: string): RunEvent => ({ type: 'tool.result', call_id, ok: true, summary: 'done' });
const numbered = (seq: number, event: RunEvent): RunFrame => ({ run_id: 'r', seq, ...event });
const message = (id: string): ChatMessage => ({
  id,
  chat_id: 'c',
  user_id: null,
  role: 'assistant',
  content: id,
  attachments: [],
  run_id: null,
  created_at: '',
});

/** Delays the response to the next request for a run's events until the returned function is called. */
function holdEvents(): () => Promise<void> {
  const { runs } = chats.environment.service;
  const { events } = runs;
  let release = () => {};
  vi.spyOn(runs, 'events').mockImplementationOnce(async (id, query) => {
    const page = await events(id, query);
    await new Promise<void>((resolve) => {
      release = resolve;
    });
    return page;
  });
  return async () => {
    release();
    await vi.waitFor(() => expect(chats.session.loading).toBe(false));
  };
}

it('loads the events of the latest 25 runs, and those of older ones on request', async () => {
  chats.stored.messages.push(message('m1'));
  for (let at = 0; at < 26; at++) chats.stored.runs.push(runRecord(`r${at}`, 'completed'));
  chats.stored.runs[0] = { ...runRecord('r0', 'failed'), error: { code: 'x', message: '' }, input_tokens: 5 };
  chats.stored.runs[25] = runRecord('r25', 'cancelled');
  const unreadable = { type: 'message.segment' } as unknown as RunEvent;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  chats.stored.events.push(...eventsOf('r0', runStarted('x'), unreadable, call('a')));
  chats.stored.events.push(...eventsOf('r25', runStarted('y'), call('b')));
  const events = vi.spyOn(chats.environment.service.runs, 'events');
  await chats.open();
  expect(events).toHaveBeenCalledTimes(25);
  expect(chats.session).toMatchObject({ messagesLoaded: true, activeRunId: null, messages: [{ id: 'm1' }] });
  expect(run('r0')).toMatchObject({
    status: 'failed',
    error: { code: 'x' },
    usage: { input_tokens: 5 },
    history_has_more: false,
    steps: [{ id: 'a', status: 'cancelled' }],
  });
  expect(run('r25')).toMatchObject({ status: 'cancelled', history_has_more: true, steps: [] });
  await chats.actions.loadEarlier('c', 'r25');
  expect(run('r25')).toMatchObject({
    status: 'cancelled',
    history_has_more: false,
    steps: [{ id: 'b', status: 'cancelled' }],
  });
});

describe('events during the loading of the history', () => {
  beforeEach(async () => {
    await chats.open();
    chats.socket.receive(...eventsOf('r', runStarted('x'), call('a')));
    chats.stored.runs.push(runRecord('r', 'running'));
    chats.stored.events.push(...eventsOf('r', runStarted('x'), call('a')));
  });

  it('are included once', async () => {
    const release = holdEvents();
    const loading = chats.actions.reloadHistory('c');
    await vi.waitFor(() => expect(chats.environment.service.runs.events).toHaveBeenCalled());
    chats.socket.receive(
      numbered(3, result('a')),
      numbered(4, { type: 'message.completed', message_id: 'm2', content: 'Done' }),
      numbered(5, { type: 'run.completed', duration_ms: 7 }),
      ...eventsOf('later', runStarted('y', 'm3')),
    );
    chats.actions.flushFrames();
    await release();
    await loading;
    chats.socket.receive(numbered(3, result('a')), numbered(5, { type: 'run.completed', duration_ms: 9 }));
    expect(run()).toMatchObject({ status: 'completed', duration_ms: 7, steps: [{ id: 'a', status: 'ok' }] });
    expect(chats.session).toMatchObject({ messages: [{ id: 'm2' }, { id: 'm3' }], runOrder: ['r', 'later'] });
    expect(chats.session.activeRunId).toBe('later');
  });

  it('keep streamed text that is not stored yet', async () => {
    chats.socket.receive({ run_id: 'r', type: 'message.delta', delta: 'The ro' });
    await chats.actions.reloadHistory('c');
    chats.socket.receive({ run_id: 'r', type: 'message.delta', delta: 'of' });
    expect(run()?.message_draft).toBe('The roof');
  });

  it('replace streamed text that is older than the stored events', async () => {
    chats.socket.receive({ run_id: 'r', type: 'message.delta', delta: 'The ro' });
    chats.stored.events.push(numbered(3, { type: 'message.segment', text: 'The roof' }));
    await chats.actions.reloadHistory('c');
    expect(run()).toMatchObject({ message_draft: '', steps: [{ id: 'a' }, { text: 'The roof' }] });
  });

  it('include the end of a run that was not reported', async () => {
    chats.stored.runs[0] = runRecord('r', 'completed');
    await chats.actions.reloadHistory('c');
    expect(chats.calls).toContainEqual(['announceRunEnded', 'c']);
  });

  it('are not undone by an earlier load that finishes late', async () => {
    const release = holdEvents();
    const older = chats.actions.reloadHistory('c');
    await vi.waitFor(() => expect(chats.environment.service.runs.events).toHaveBeenCalled());
    chats.stored.runs[0] = runRecord('r', 'completed');
    await chats.actions.reloadHistory('c');
    await release();
    await older;
    expect(run()?.status).toBe('completed');
  });
});

it('shows why the history could not be loaded, and keeps what is visible', async () => {
  chats.stored.messages.push(message('m1'));
  await chats.open();
  vi.spyOn(chats.environment.service.chats, 'runs').mockRejectedValueOnce(new Error('Offline.'));
  await chats.actions.reloadHistory('c');
  expect(chats.session).toMatchObject({ error: 'Offline.', loading: false, messages: [{ id: 'm1' }] });
});

it('loads the history later if the service could not be reached at first', async () => {
  vi.spyOn(chats.environment.service.chats, 'messages').mockRejectedValueOnce(new Error('Offline.'));
  await chats.open();
  await vi.waitFor(() => expect(chats.session).toMatchObject({ messagesLoaded: true, error: null }));
});

it('finds the runs that began and ended while the connection was down', async () => {
  await chats.open();
  chats.socket.drop();
  chats.stored.runs.push(runRecord('r', 'completed'));
  chats.stored.messages.push(message('m1'));
  chats.actions.reconnectChat('c');
  await vi.waitFor(() => expect(chats.sockets).toHaveLength(2));
  chats.socket.open();
  await vi.waitFor(() => expect(chats.session).toMatchObject({ runOrder: ['r'], messages: [{ id: 'm1' }] }));
});

it('a run that the service has lost ends, can be continued, and stays visible', async () => {
  const { api, calls } = fakeCore();
  vi.stubGlobal('dolva', api);
  await chats.open();
  chats.socket.receive(...eventsOf('r', runStarted('x'), call('a')));
  chats.actions.reconnectChat('c');
  await vi.waitFor(() => expect(chats.sockets).toHaveLength(2));
  chats.socket.open();
  await vi.waitFor(() => expect(chats.session.activeRunId).toBeNull());
  expect(cutOffRunId(chats.session)).toBe('r');
  expect(calls).toContainEqual({ method: 'tools.cancelAll', args: ['r'] });
  await chats.actions.reloadHistory('c');
  expect(chats.session).toMatchObject({ messages: [{ id: 'm1' }], runs: { r: { steps: [{ id: 'a' }] } } });
});

it.each([
  ['failed', ['r']],
  ['completed', []],
] as const)(
  'a run that has %s during a reload ends here as well, with the commands of %j',
  async (status, ids) => {
    const { api, calls } = fakeCore();
    vi.stubGlobal('dolva', api);
    chats.stored.runs.push(runRecord('r', status));
    await chats.open();
    const idsIn = (wanted: string) =>
      calls.filter(({ method }) => method === wanted).map(({ args }) => args[0]);
    expect([idsIn('tools.runEnded'), idsIn('tools.cancelAll')]).toEqual([['r'], ids]);
  },
);

it.each([
  ['cancelled', 'The ro'],
  ['failed', 'The ro'],
  ['completed', ''],
] as const)('a run that is %s has this unfinished answer after a restart: “%s”', async (status, draft) => {
  chats.stored.runs.push(runRecord('r', status));
  chats.stored.events.push(...eventsOf('r', runStarted('x'), { type: 'message.delta', delta: 'The ro' }));
  await chats.open();
  expect(run()?.message_draft).toBe(draft);
});

it('finds what happened while the chat was closed, even if it was never connected before', async () => {
  await chats.actions.openChat('c', 'p');
  chats.actions.closeChat('c');
  chats.stored.runs.push(runRecord('r', 'completed'));
  await chats.open();
  await vi.waitFor(() => expect(chats.session.runOrder).toEqual(['r']));
});

it('loads the members again if the author of a message is unknown', async () => {
  chats.stored.messages.push({ ...message('m1'), role: 'user', user_id: 'colleague' });
  await chats.open();
  expect(chats.calls).toContainEqual(['loadMembers']);
});

it('remembers the user’s answers that the service has not reported yet', async () => {
  const question: RunEvent = { type: 'user.question', call_id: 'q', question: 'Which?', options: null };
  chats.stored.runs.push(runRecord('r', 'waiting_user'));
  chats.stored.events.push(...eventsOf('r', runStarted('x'), question));
  await chats.open();
  chats.actions.answerQuestion('c', 'r', 'q', [' Flat ', '']);
  expect(chats.socket.sent).toEqual([
    { type: 'user.answer', call_id: 'q', answer: 'Flat', answers: ['Flat'] },
  ]);

  const nextPage = scriptedChats();
  Object.assign(nextPage.stored, chats.stored);
  await nextPage.open();
  expect(nextPage.session.runs.r?.steps).toMatchObject([{ answer: 'Flat' }]);
  nextPage.end();
});

it("doesn't ask again for what was approved here or in another window", async () => {
  const approval: RunEvent = { type: 'approval.request', call_id: 'a', kind: 'install', detail: 'CAD' };
  chats.stored.runs.push(runRecord('r', 'waiting_user'));
  chats.stored.events.push(...eventsOf('r', runStarted('x'), approval));
  await chats.open();
  const window = scriptedChats();
  Object.assign(window.stored, chats.stored);
  await window.open();
  chats.actions.respondApproval('c', 'r', 'a', true, 'backend');
  window.actions.takeAnswer('me r:a', true);
  expect(window.session.runs.r).toMatchObject({ status: 'running', steps: [{ resolved: true }] });
  window.end();

  // The stored answer must not make the run look busy while the next question is open.
  const question: RunEvent = { type: 'user.question', call_id: 'q', question: 'Which?', options: null };
  chats.stored.events.push(numbered(3, question));
  const reloaded = scriptedChats();
  Object.assign(reloaded.stored, chats.stored);
  await reloaded.open();
  expect(reloaded.session.runs.r).toMatchObject({ status: 'waiting_user', steps: [{ resolved: true }, {}] });
  reloaded.end();

  const later = scriptedChats();
  Object.assign(later.stored, { ...chats.stored, runs: [runRecord('r', 'completed')] });
  await later.open();
  expect(later.session.runs.r?.steps).toMatchObject([{ resolved: true }, {}]);
  later.end();
});

describe('tool calls after a reload', () => {
  const request = (call_id: string, machine_id = 'here') =>
    ({ type: 'tool.exec_request', call_id, kind: 'shell_call', payload: {}, machine_id }) as const;
  const since = () => new URL(chats.socket.address).searchParams.get('since_seq');

  it('are requested again from the oldest one without a result, and each runs only once', async () => {
    const exec = vi.fn(async () => ({ ok: true as const, result: 'done' }));
    vi.stubGlobal('dolva', fakeCore({ tools: { exec } }).api);
    chats.stored.runs.push(runRecord('r', 'running'));
    const events = eventsOf(
      'r',
      runStarted('x'),
      request('theirs', 'there'),
      request('open'),
      request('done'),
      result('done'),
    );
    chats.stored.events.push(...events);
    await chats.open();
    expect(since()).toBe('2');
    chats.socket.receive(...events.slice(2));
    await vi.waitFor(() => expect(chats.socket.sent).toMatchObject([{ call_id: 'open', ok: true }]));
    expect(exec).toHaveBeenCalledTimes(1);
    // The page sends the results of the calls it has taken over, so a new connection need not repeat them.
    chats.actions.reconnectAll();
    await vi.waitFor(() => expect(chats.sockets).toHaveLength(2));
    expect(since()).toBe('5');
  });

  it('run even if an earlier call had the same id', async () => {
    const exec = vi.fn(async () => ({ ok: true as const, result: 'done' }));
    vi.stubGlobal('dolva', fakeCore({ tools: { exec } }).api);
    await chats.open();
    const second = { ...request('same'), payload: { commands: ['ls'] } };
    chats.socket.receive(...eventsOf('r', runStarted('x'), request('same'), result('same'), second));
    await vi.waitFor(() =>
      expect(exec).toHaveBeenCalledWith(expect.objectContaining({ payload: second.payload })),
    );
  });

  it('are not run if their run has ended', async () => {
    const exec = vi.fn();
    vi.stubGlobal('dolva', fakeCore({ tools: { exec } }).api);
    chats.stored.runs.push(runRecord('r', 'running'));
    chats.stored.events.push(...eventsOf('r', runStarted('x')));
    await chats.actions.openChat('c', 'p');
    chats.stored.runs[0] = runRecord('r', 'failed');
    chats.socket.open();
    chats.socket.receive(numbered(2, request('late')));
    await vi.waitFor(() => expect(chats.session.activeRunId).toBeNull());
    await new Promise((rest) => setTimeout(rest, 20));
    expect(exec).not.toHaveBeenCalled();
  });

  it('are requested even if the history only loads after connecting', async () => {
    chats.stored.runs.push(runRecord('r', 'running'));
    chats.stored.events.push(...eventsOf('r', runStarted('x'), request('open')));
    vi.spyOn(chats.environment.service.chats, 'runs').mockRejectedValueOnce(new Error('Offline.'));
    await chats.open();
    await vi.waitFor(() => expect(chats.sockets).toHaveLength(2));
    expect(since()).toBe('1');
  });
});

it('loads the images that the events refer to, but none from unknown computers', async () => {
  const readImageDataUrl = async (path: string) =>
    path === '/gone.png' ? null : 'data:image/png;base64,AAAA';
  vi.stubGlobal('dolva', fakeCore({ fs: { readImageDataUrl } }).api);
  const images = ['/gone.png', '//evil.example/z.png', '/1.png', '/2.png'].map((path) => ({ path }));
  chats.stored.runs.push(runRecord('r', 'completed'));
  chats.stored.events.push(
    ...eventsOf(
      'r',
      { type: 'tool.result', call_id: 'a', ok: true, summary: '', images },
      { type: 'tool.result', call_id: 'b', ok: true, summary: '', image: { path: '/3.png' } },
    ),
  );
  await chats.open();
  const url = expect.stringMatching(/^blob:/);
  await vi.waitFor(() =>
    expect(run()?.steps).toMatchObject([{ shots: [{ url }, { url }], screenshot: url }, { screenshot: url }]),
  );
});

describe('older events', () => {
  beforeEach(async () => {
    const approval: RunEvent = { type: 'approval.request', call_id: 'ok', kind: 'install', detail: 'CAD' };
    chats.stored.runs.push(runRecord('r', 'running'));
    chats.stored.events.push(...eventsOf('r', runStarted('x'), call('a'), result('a'), approval, call('b')));
    chats.stored.pageSize = 2;
    await chats.open();
  });

  it('are loaded page by page, and keep what only this page knows', async () => {
    chats.actions.respondApproval('c', 'r', 'ok', true, 'backend');
    chats.actions.showLocalApproval({
      id: 'l',
      kind: 'os_permission_screen',
      detail: '',
      call_id: 'b',
      run_id: 'r',
    });
    chats.socket.receive({ run_id: 'r', type: 'message.delta', delta: 'Hm' });
    const events = vi.spyOn(chats.environment.service.runs, 'events');
    await Promise.all([chats.actions.loadEarlier('c', 'r'), chats.actions.loadEarlier('c', 'r')]);
    expect(events).toHaveBeenCalledTimes(1);
    expect(run()).toMatchObject({
      status: 'waiting_user',
      message_draft: 'Hm',
      history_has_more: true,
      history_oldest_seq: 2,
      steps: [
        { id: 'a', status: 'ok' },
        { id: 'ok', resolved: true },
        { id: 'b' },
        { id: 'l', source: 'local' },
      ],
    });
    await chats.actions.loadEarlier('c', 'r');
    await chats.actions.loadEarlier('c', 'r');
    expect(run()).toMatchObject({ history_has_more: false, history_oldest_seq: 1, client_run_id: 'x' });
    expect(run()?.steps).toHaveLength(4);
  });

  it('can be requested again after a failure', async () => {
    vi.spyOn(chats.environment.service.runs, 'events').mockRejectedValueOnce(new Error('Offline.'));
    await chats.actions.loadEarlier('c', 'r');
    expect(chats.calls).toEqual([['error', 'Offline.']]);
    await chats.actions.loadEarlier('c', 'r');
    expect(run()?.steps).toHaveLength(3);
  });
});
