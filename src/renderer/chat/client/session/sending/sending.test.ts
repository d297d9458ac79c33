import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ClientFrame, RunEvent, RunStartFrame } from '../../../../../shared/protocol/frames';
import type { RunRecord } from '../../../../../shared/protocol/rest';
import type { PickedFile } from '../../../../../shared/records/files';
import type { ChatWorkspace } from '../../../../../shared/records/tools';
import { eventsOf, runRecord, runStarted } from '../../testing/events';
import { fakeCore, WORKSPACE } from '../../testing/fakeCore';
import { type ScriptedChats, scriptedChats } from '../../testing/scriptedChats';
import { flushMessages } from '../../unsent/keptMessages';

let chats: ScriptedChats;
let ensure: ReturnType<typeof vi.fn<() => Promise<ChatWorkspace>>>;

beforeEach(async () => {
  ensure = vi.fn(async () => WORKSPACE);
  const kept = new Map<string, Map<string, unknown>>();
  const core = fakeCore({
    workspace: { ensure },
    fs: { readImageWithoutMetadata: async () => new Uint8Array(3) },
    unsent: {
      claim: async (place, key) => ({ own: structuredClone(kept.get(place)?.get(key)), left: [] }),
      keep: (place, key, message) => void kept.set(place, (kept.get(place) ?? new Map()).set(key, message)),
    },
  });
  vi.stubGlobal('dolva', core.api);
  chats = scriptedChats();
  await chats.open();
});

afterEach(() => {
  chats.end();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const picked = (name: string): PickedFile => ({
  path: `/pics/${name}`,
  name,
  kind: 'file',
  size: 3,
  ext: name.split('.').at(-1) ?? '',
  mime: null,
});

/** Writes a message and presses send. */
async function write(text: string): Promise<void> {
  chats.actions.setDraft('c', text);
  await chats.actions.sendMessage('c');
}

/** Makes uploads wait until `finish` is called. */
function delayUpload() {
  let finish = () => {};
  const upload = vi
    .spyOn(chats.environment.service.uploads, 'upload')
    .mockImplementation(
      () => new Promise((resolve) => (finish = () => resolve({ file_id: 'f', size: 3, mime: '' }))),
    );
  return { upload, finish: () => finish() };
}

function starts(): RunStartFrame[] {
  return chats.sockets
    .flatMap(({ sent }) => sent)
    .filter((frame: ClientFrame): frame is RunStartFrame => frame.type === 'run.start');
}

/** Returns the messages that the user sees in the queue. */
const waiting = () => chats.session.queue.filter(({ sent }) => !sent).map(({ message }) => message);

/** Makes the service accept the latest message, and optionally complete its run. */
function confirm(run: string, isDone = false): void {
  const id = starts().at(-1)?.client_run_id ?? '';
  const done = { type: 'run.completed', duration_ms: 1 } as const;
  chats.socket.receive(...eventsOf(run, runStarted(id, `stored-${run}`), ...(isDone ? [done] : [])));
  chats.actions.flushFrames();
}

/** Plays the end of the run that the first message has begun. */
function endFirstRun(): void {
  chats.socket.receive({ type: 'run.completed', run_id: 'r1', seq: 9, duration_ms: 1 });
  chats.actions.flushFrames();
}

it('sends the content of the composer, and shows the message until the service has stored it', async () => {
  const { actions } = chats;
  actions.setDraft('c', ' Draw the roof ');
  actions.setTools('c', { web_search: true });
  actions.setCommands('c', ['plan', 'render', 'my-habit']);
  await actions.addAttachments('c', [picked('a.png'), picked('a.png'), picked('b.ifc')]);
  await actions.sendMessage('c');

  const [frame] = starts();
  expect(frame).toEqual({
    type: 'run.start',
    client_run_id: expect.any(String),
    message: 'Draw the roof',
    attachments: [
      expect.objectContaining({ name: 'a.png', kind: 'image', file_id: 'f', entries: null }),
      expect.objectContaining({ name: 'b.ifc', kind: 'file', file_id: null }),
    ],
    model: 'm',
    reasoning_effort: 'high',
    tools: { web_search: true, computer_use: true, subagents: false },
    required_tools: { web_search: true, computer_use: false, image_generation: false },
    commands: ['plan', 'render'],
    capabilities: expect.arrayContaining(['modes']),
    display: { width: 10, height: 5, scale: 1 },
    workspace: { ...WORKSPACE, outputs: '/house', project: '/house' },
  });
  expect(chats.session).toMatchObject({
    draft: '',
    attachments: [],
    commands: [],
    tools: { web_search: false },
    pendingClientRunId: frame?.client_run_id,
    messages: [{ id: `local-${frame?.client_run_id}`, content: 'Draw the roof', user_id: 'me' }],
  });
  expect(chats.calls).toContainEqual(['applyChatCommands', 'c', ['plan', 'render']]);
  expect(chats.calls).toContainEqual(['setActive', 'c', ['my-habit']]);

  confirm('r');
  expect(chats.session).toMatchObject({
    queue: [],
    pendingClientRunId: null,
    activeRunId: 'r',
    messages: [{ id: 'stored-r', run_id: 'r' }],
  });
});

describe('the user’s text is never lost', () => {
  it('a refused message waits in the queue', async () => {
    chats.actions.setTools('c', { web_search: true });
    await chats.actions.addAttachments('c', [picked('b.ifc')]);
    await write('One');
    chats.actions.setDraft('c', 'Two');
    const client_run_id = starts()[0]?.client_run_id;
    chats.socket.receive({ type: 'error', code: 'busy', message: 'Not now.', client_run_id });
    expect(chats.session).toMatchObject({
      draft: 'Two',
      queue: [
        { message: 'One', tools: { web_search: true }, attachments: [{ name: 'b.ifc' }], isHeld: true },
      ],
      messages: [],
      pendingClientRunId: null,
    });
    expect(chats.calls).toContainEqual(['error', 'Not now.']);
  });

  it('a message without a workspace stays in the composer, and can be sent again', async () => {
    ensure.mockRejectedValueOnce(new Error('The disk is full.'));
    await write('One');
    expect(chats.session).toMatchObject({ draft: 'One', sending: false, messages: [] });
    expect(chats.calls).toContainEqual(['error', 'Could not send the message: The disk is full.']);
    await chats.actions.sendMessage('c');
    expect(starts()).toHaveLength(1);
  });

  it('an image that fails to upload holds the message back, and the others are not uploaded again', async () => {
    const upload = vi.spyOn(chats.environment.service.uploads, 'upload');
    upload.mockImplementationOnce(async () => {
      throw new Error('Too large.');
    });
    await chats.actions.addAttachments('c', [picked('a.png'), picked('b.png')]);
    await chats.actions.sendMessage('c');
    expect(chats.session.attachments).toMatchObject([
      { status: 'error', error: 'Too large.' },
      { status: 'ready', file_id: 'f' },
    ]);
    expect(chats.calls).toContainEqual(['error', 'Could not send the attachments: Too large.']);
    await chats.actions.sendMessage('c');
    expect(upload).toHaveBeenCalledTimes(3);
    expect(starts()).toHaveLength(1);
  });

  it('a message with a deleted file is held back', async () => {
    await chats.actions.addAttachments('c', [picked('brief.txt')]);
    const stat = vi.spyOn(dolva.fs, 'stat').mockResolvedValue({ exists: false } as never);
    await chats.actions.sendMessage('c');
    expect(starts()).toEqual([]);
    expect(chats.session.attachments).toMatchObject([{ name: 'brief.txt', status: 'error' }]);
    stat.mockRestore();
    await chats.actions.sendMessage('c');
    expect(starts()).toHaveLength(1);
  });

  it('files that are moved stay attached and mentioned', async () => {
    await chats.actions.addAttachments('c', [picked('a.doc'), picked('a.docx')]);
    chats.actions.setDraft('c', 'Compare /pics/a.docx and /pics/a.doc.');
    chats.actions.followMovedFiles('/pics/a.doc', '/pics/site plan.doc');
    chats.actions.followMovedFiles('/pics', '/sheets');
    expect(chats.session).toMatchObject({
      draft: 'Compare /sheets/a.docx and "/sheets/site plan.doc".',
      attachments: [
        { name: 'site plan.doc', local_path: '/sheets/site plan.doc' },
        { name: 'a.docx', local_path: '/sheets/a.docx' },
      ],
    });
  });

  it('changes during the preparation of a message are respected', async () => {
    await chats.actions.addAttachments('c', [picked('a.png'), picked('secret.png')]);
    chats.actions.setDraft('c', 'One');
    const [, secret] = chats.session.attachments;
    const sent = chats.actions.sendMessage('c');
    chats.actions.removeAttachment('c', secret?.id ?? '');
    chats.actions.setDraft('c', 'Two');
    await chats.actions.addAttachments('c', [picked('later.ifc')]);
    await chats.actions.sendMessage('c');
    await sent;
    expect(starts()).toMatchObject([{ message: 'One', attachments: [{ name: 'a.png' }] }]);
    expect(chats.session).toMatchObject({ draft: 'Two', attachments: [{ name: 'later.ifc' }] });
  });

  it("adding attachments without text doesn't change the draft", async () => {
    chats.actions.setDraft('c', 'One');
    const sent = chats.actions.sendMessage('c');
    const items = Array.from({ length: 250 }, (_, at) => ({ id: `${at}`, name: null }));
    const elements = { model_path: '/house.pln', model_name: 'house', view: 'plan', items } as const;
    expect(chats.actions.addElementsAttachment('c', elements)).toBe(200);
    const { attachments } = chats.session;
    chats.actions.appendToComposer('c', { text: '', attachments });
    await sent;
    expect(chats.session).toMatchObject({ draft: '', attachments: [...attachments, ...attachments] });
  });

  it('a message is queued if another run begins while it is prepared', async () => {
    chats.actions.setDraft('c', 'One');
    const sent = chats.actions.sendMessage('c');
    chats.socket.receive(...eventsOf('theirs', runStarted('elsewhere')));
    expect(chats.session.sending).toBe(true);
    await chats.actions.sendMessage('c');
    await sent;
    expect(starts()).toEqual([]);
    expect(chats.session).toMatchObject({ draft: '', queue: [{ message: 'One' }], sending: false });
  });

  it('a message is not sent if the user signs out while it is prepared', async () => {
    chats.actions.setDraft('c', 'One');
    const sent = chats.actions.sendMessage('c');
    chats.actions.closeAll();
    await chats.open();
    await sent;
    expect(starts()).toEqual([]);
    expect(chats.session).toMatchObject({ draft: 'One', sending: false, messages: [] });
  });

  it('the next message waits until the service has confirmed the first', async () => {
    await write('One');
    await write('Two');
    expect([starts().length, waiting()]).toEqual([1, ['Two']]);
    confirm('r1', true);
    await vi.waitFor(() => expect(starts().at(-1)).toMatchObject({ message: 'Two', last_run_id: 'r1' }));
  });
});

describe('messages written during a run', () => {
  const sent = () => starts().map(({ message }) => message);

  const ask = (call_id: string) =>
    chats.socket.receive({
      type: 'user.question',
      run_id: 'r1',
      call_id,
      question: 'Oak?',
      options: ['Yes'],
    });

  it('answer the question of the run, unless it is unclear which one', async () => {
    await write('One');
    confirm('r1');
    ask('a');
    await write('No, pine');
    expect(chats.socket.sent.at(-1)).toMatchObject({ type: 'user.answer', call_id: 'a', answer: 'No, pine' });
    expect(chats.session).toMatchObject({ draft: '', queue: [] });
    // The question had timed out before the answer arrived.
    chats.socket.receive({ type: 'user.answered', run_id: 'r1', call_id: 'a', timed_out: true });
    chats.actions.flushFrames();
    expect(chats.session.draft).toBe('No, pine');

    ask('b');
    ask('c');
    await write('Two');
    expect(waiting()).toEqual(['Two']);
  });

  it('are sent one by one, each after the previous run', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    await write('Three');
    expect(waiting()).toEqual(['Two', 'Three']);
    endFirstRun();
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Two']));
    confirm('r2', true);
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Two', 'Three']));
    expect(waiting()).toEqual([]);
  });

  it('are sent even if the run before them began and ended without a connection', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    await write('Three');
    endFirstRun();
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Two']));
    chats.socket.drop();
    const first = { ...runRecord('r1', 'completed'), started_at: '2026-02-01T10:00:00.000Z' };
    chats.stored.runs = [runRecord('r2', 'completed'), first];
    chats.stored.events = eventsOf('r2', runStarted(starts()[1]?.client_run_id ?? '', 'm2'));
    chats.actions.reconnectAll();
    await vi.waitFor(() => expect(chats.sockets).toHaveLength(2));
    chats.socket.open();
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Two', 'Three']));
  });

  it('wait for a run that another window began first', async () => {
    await write('Two');
    const client_run_id = starts()[0]?.client_run_id;
    chats.socket.receive(...eventsOf('theirs', runStarted('elsewhere')));
    chats.socket.receive({ type: 'error', code: 'run_already_active', message: 'Busy.', client_run_id });
    expect([waiting(), chats.session.messages, chats.calls]).toEqual([
      ['Two'],
      [expect.objectContaining({ run_id: 'theirs' })],
      expect.not.arrayContaining([['error', 'Busy.']]),
    ]);
    chats.socket.receive({ type: 'run.completed', run_id: 'theirs', seq: 2, duration_ms: 1 });
    chats.actions.flushFrames();
    await vi.waitFor(() => expect(sent()).toEqual(['Two', 'Two']));
  });

  it.each([
    ['completed', { type: 'run.completed', duration_ms: 1 }],
    ['cancelled', { type: 'run.cancelled' }],
  ] as const)('are sent again if the service was still ending a %s run', async (status, end) => {
    vi.useFakeTimers();
    await write('One');
    confirm('r1');
    chats.socket.receive({ ...end, run_id: 'r1', seq: 9 });
    chats.actions.flushFrames();
    chats.stored.runs = [runRecord('r1', status)];
    await write('Two');
    const client_run_id = starts()[1]?.client_run_id;
    chats.socket.receive({ type: 'error', code: 'run_already_active', message: 'Busy.', client_run_id });
    chats.actions.flushFrames();
    await vi.advanceTimersByTimeAsync(5_000);
    expect([sent(), waiting()]).toEqual([['One', 'Two', 'Two'], []]);
  });

  it('can replace the active run, while others wait after a stop', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    await write('Three');
    chats.actions.steerQueued('c', chats.session.queue[1]?.id ?? '');
    expect(chats.socket.sent.at(-1)).toEqual({ type: 'run.cancel', run_id: 'r1' });
    expect(chats.session.runs.r1).toMatchObject({ status: 'running', stopping: true });
    chats.socket.receive({ type: 'run.cancelled', run_id: 'r1', seq: 9 });
    chats.actions.flushFrames();
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Three']));
    confirm('r2');
    chats.socket.receive({ type: 'run.cancelled', run_id: 'r2', seq: 9 });
    chats.actions.flushFrames();
    expect(waiting()).toEqual(['Two']);
  });

  it('are never sent automatically after a stop, unlike those that are written after it', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    chats.actions.cancelRun('c');
    await write('Three');
    await write('Four');
    chats.socket.receive({ type: 'run.cancelled', run_id: 'r1', seq: 9 });
    chats.actions.flushFrames();
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Three']));
    confirm('r2', true);
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Three', 'Four']));
    confirm('r3', true);
    expect(waiting()).toEqual(['Two']);
    chats.actions.steerQueued('c', chats.session.queue[0]?.id ?? '');
    await vi.waitFor(() => expect(sent()).toEqual(['One', 'Three', 'Four', 'Two']));
  });

  it.each<RunEvent>([
    { type: 'run.cancelled' },
    { type: 'run.failed', error: { code: 'desktop_unavailable', message: 'The computer is asleep' } },
  ])('are sent after the run of another user, however it ends: %j', async (end) => {
    chats.socket.receive(...eventsOf('theirs', runStarted('elsewhere', 'm1', 'you')));
    await write('Two');
    chats.socket.receive({ ...end, run_id: 'theirs', seq: 9 });
    chats.actions.flushFrames();
    await vi.waitFor(() => expect(sent()).toEqual(['Two']));
  });

  it("stay in the queue if they can't be sent", async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    chats.store.setState({ sessions: { c: { ...chats.session, workspace: null } } });
    ensure.mockRejectedValueOnce(new Error('The disk is full.'));
    endFirstRun();
    await vi.waitFor(() => expect(chats.calls).toContainEqual(['error', expect.stringContaining('disk')]));
    expect(waiting()).toEqual(['Two']);
  });

  it('are exchanged with the content of the composer for editing', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    await write('Three');
    const [two, three] = chats.session.queue;
    chats.actions.editQueued('c', two?.id ?? '');
    expect([chats.session.draft, waiting()]).toEqual(['Two', ['Three']]);
    chats.actions.editQueued('c', three?.id ?? '');
    expect([chats.session.draft, waiting()]).toEqual(['Three', ['Two']]);
  });

  it('prevent messages from other sources', async () => {
    await write('One');
    confirm('r1');
    await chats.actions.continueRun('c');
    expect(chats.calls).toContainEqual(['error', expect.stringContaining('A run is already active')]);
    expect(sent()).toEqual(['One']);
  });
});

describe('a message whose connection broke before it was confirmed', () => {
  beforeEach(async () => {
    vi.useFakeTimers();
    await write('One');
    chats.socket.drop();
    await vi.advanceTimersByTimeAsync(1_250);
  });

  it('is confirmed by the history as soon as that can be loaded', async () => {
    const id = starts()[0]?.client_run_id ?? '';
    chats.stored.runs.push(runRecord('r', 'running'));
    chats.stored.events.push(...eventsOf('r', runStarted(id, 'm1')));
    vi.spyOn(chats.environment.service.runs, 'events').mockRejectedValueOnce(new Error('Offline.'));
    chats.socket.open();
    await vi.advanceTimersByTimeAsync(4_999);
    expect(chats.session).toMatchObject({ messages: [{ id: `local-${id}` }], draft: '' });
    await vi.advanceTimersByTimeAsync(1);
    expect(chats.session).toMatchObject({
      messages: [{ id: 'm1', run_id: 'r', content: 'One' }],
      activeRunId: 'r',
      pendingClientRunId: null,
      sending: false,
      draft: '',
    });
  });

  it('is sent again if it has not arrived', async () => {
    chats.socket.open();
    await vi.advanceTimersByTimeAsync(0);
    const [first, ...others] = starts();
    expect(others).toEqual([first]);
    confirm('r');
    expect(chats.session).toMatchObject({ messages: [{ id: 'stored-r', content: 'One' }], queue: [] });
  });
});

it('a message that the service loses on a working connection is sent again on another', async () => {
  vi.useFakeTimers();
  await write('One');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(chats.sockets).toHaveLength(2);
  chats.socket.open();
  await vi.advanceTimersByTimeAsync(0);
  expect(starts()).toHaveLength(2);
});

describe('the next user, who opens the same chat,', () => {
  const changeUser = () => {
    chats.actions.closeAll();
    vi.spyOn(chats.environment, 'userId').mockReturnValue('you');
    return chats.open();
  };

  it('doesn’t get a draft that was being restored', async () => {
    chats.actions.setDraft('c', 'One');
    chats.actions.closeAll();
    const restored = chats.open();
    await Promise.all([restored, changeUser()]);
    expect(chats.session.draft).toBe('');
  });

  it('doesn’t get a queued message that was being prepared', async () => {
    await write('One');
    confirm('r1');
    await chats.actions.addAttachments('c', [picked('a.png')]);
    await chats.actions.sendMessage('c');
    const { upload, finish } = delayUpload();
    endFirstRun();
    await vi.waitFor(() => expect(upload).toHaveBeenCalled());
    await changeUser();
    const keep = vi.spyOn(dolva.unsent, 'keep');
    chats.actions.setDraft('c', 'Two');
    finish();
    await new Promise((resolve) => setTimeout(resolve));
    flushMessages();
    expect(starts()).toHaveLength(1);
    expect(chats.session.queue).toEqual([]);
    expect(keep).toHaveBeenCalledWith('you p', 'c', expect.objectContaining({ draft: 'Two', queue: [] }));
  });
});

describe('a message that waited while the line was cut', () => {
  /** Cuts the line during or after the first run, writes a message, and opens a new connection. */
  async function writeOffline(isRunning: boolean, since: readonly RunRecord[]): Promise<void> {
    await write('One');
    confirm('r1', !isRunning);
    chats.socket.drop();
    await write('Two');
    chats.stored.runs = [...since, runRecord('r1', 'completed')];
    chats.actions.reconnectAll();
    await vi.waitFor(() => expect(chats.sockets).toHaveLength(2));
    chats.socket.open();
    // The service repeats the missed events of the run that the page was following.
    if (isRunning) endFirstRun();
  }

  it('is sent even if the events of an old run can’t be loaded', async () => {
    chats.end();
    chats = scriptedChats();
    chats.stored.runs = [{ ...runRecord('r0', 'completed'), started_at: '2026-02-01T10:00:00.000Z' }];
    const { runs } = chats.environment.service;
    const { events } = runs;
    vi.spyOn(runs, 'events').mockImplementation((id, query) =>
      id === 'r0' ? Promise.reject(new Error('Damaged.')) : events(id, query),
    );
    await chats.open();
    await writeOffline(true, chats.stored.runs);
    await vi.waitFor(() => expect(starts().map(({ message }) => message)).toEqual(['One', 'Two']));
  });

  it.each([
    ['for a run', true],
    ['for the connection', false],
  ])('%s is only sent if the chat has not gone on', async (_what, isRunning) => {
    await writeOffline(isRunning, []);
    await vi.waitFor(() => expect(starts()).toHaveLength(2));
    const [, { client_run_id, last_run_id } = {}] = starts();
    expect(last_run_id).toBe('r1');
    const message = 'The chat has gone on.';
    chats.socket.receive({ type: 'error', code: 'chat_has_gone_on', message, client_run_id });
    expect(chats.session).toMatchObject({ queue: [{ message: 'Two', isHeld: true }], sending: false });
    expect(chats.session.messages).not.toContainEqual(expect.objectContaining({ content: 'Two' }));
    expect(chats.calls).toContainEqual(['error', message]);

    chats.stored.runs.unshift({ ...runRecord('r2', 'completed'), started_at: '2026-03-02T10:00:00.000Z' });
    await chats.actions.reloadHistory('c');
    chats.actions.steerQueued('c', chats.session.queue[0]?.id ?? '');
    await vi.waitFor(() => expect(starts()[2]).toMatchObject({ message: 'Two', last_run_id: 'r2' }));
  });
});

it('a message to a chat without access waits for the user', async () => {
  chats.socket.drop(4403, 'not yours');
  await write('One');
  await vi.waitFor(() => expect(chats.sockets).toHaveLength(2));
  chats.socket.open();
  chats.socket.drop(4403, 'not yours');
  expect(chats.session).toMatchObject({
    queue: [{ message: 'One', isHeld: true }],
    messages: [],
    pendingClientRunId: null,
  });
  expect(chats.calls).toContainEqual(['error', expect.stringContaining('can’t be reached any more')]);
});

it('a message that is sent while the history loads doesn’t wait for the user', async () => {
  chats.end();
  chats = scriptedChats();
  chats.stored.runs = [runRecord('r1', 'completed')];
  let loadHistory = () => {};
  const history = new Promise<{ items: [] }>((resolve) => {
    loadHistory = () => resolve({ items: [] });
  });
  vi.spyOn(chats.environment.service.chats, 'messages').mockReturnValueOnce(history);
  const opened = chats.open();
  await vi.waitFor(() => expect(chats.session.loading).toBe(true));
  const sent = chats.actions.sendMessage('c', { message: 'One' });
  await vi.waitFor(() => expect(chats.session.messages).toHaveLength(1));
  setTimeout(loadHistory);
  await Promise.all([opened, sent]);
  await vi.waitFor(() => expect(starts().map(({ message }) => message)).toEqual(['One']));
});

describe('after a restart', () => {
  /** Opens the same chat in a new page, with what the old one had stored. */
  async function restart({ isOffline = false } = {}): Promise<ScriptedChats> {
    flushMessages();
    const next = scriptedChats();
    Object.assign(next.stored, chats.stored);
    if (isOffline) vi.spyOn(next.environment.service.chats, 'runs').mockRejectedValue(new Error('Offline.'));
    // The page that was closed stores nothing more.
    const keep = vi.spyOn(dolva.unsent, 'keep').mockReturnValue();
    chats.end();
    keep.mockRestore();
    chats = next;
    await chats.open();
    return chats;
  }

  it('drafts and queued messages are restored with their chips', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    chats.actions.setDraft('c', '/plan Three');
    chats.actions.setCommands('c', ['plan']);
    chats.actions.setTools('c', { web_search: true });
    await chats.actions.addAttachments('c', [picked('a.png')]);
    await restart();
    expect(chats.session).toMatchObject({
      draft: '/plan Three',
      commands: ['plan'],
      tools: { web_search: true, computer_use: false },
      attachments: [{ name: 'a.png', status: 'pending' }],
      queue: [{ message: 'Two' }],
      messages: [],
    });
  });

  it.each([
    ['completed', ['One', 'Two']],
    ['cancelled', ['One']],
  ] as const)('messages that waited for a run that is now %s: %j are sent', async (status, expected) => {
    await write('One');
    confirm('r1');
    await write('Two');
    const [first] = starts();
    chats.stored.runs = [runRecord('r1', status)];
    await restart();
    const sent = () => [first, ...starts()].map((start) => start?.message);
    await vi.waitFor(() => expect(sent()).toEqual(expected));
    expect(waiting()).toHaveLength(2 - expected.length);
  });

  it('messages that waited are sent even if the first start after that was offline', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    chats.stored.runs = [runRecord('r1', 'completed')];
    vi.spyOn(console, 'error').mockImplementation(() => {});
    await restart({ isOffline: true });
    await write('Three');
    confirm('r3', true);
    await vi.waitFor(() => expect(starts().map(({ message }) => message)).toEqual(['Three', 'Two']));
  });

  it.each([
    ['has arrived', true, ['Three']],
    ['was lost', false, ['Two', 'Three']],
  ])(
    'a message that was on its way and %s, and the one behind it: %j',
    async (_what, hasArrived, expected) => {
      await write('One');
      confirm('r1');
      await write('Two');
      await write('Three');
      endFirstRun();
      await vi.waitFor(() => expect(starts()).toHaveLength(2));
      const first = { ...runRecord('r1', 'completed'), started_at: '2026-02-01T10:00:00.000Z' };
      chats.stored.runs = hasArrived ? [runRecord('r2', 'completed'), first] : [first];
      chats.stored.events = hasArrived ? eventsOf('r2', runStarted(starts()[1]?.client_run_id ?? '')) : [];
      await restart();
      await vi.waitFor(() => expect(starts()).toHaveLength(1));
      if (!hasArrived) confirm('r2', true);
      await vi.waitFor(() => expect(starts().map(({ message }) => message)).toEqual(expected));
      expect(starts().at(-1)?.last_run_id).toBe('r2');
    },
  );

  it('a message that waited when its run was stopped still waits for the user', async () => {
    await write('One');
    confirm('r1');
    await write('Two');
    chats.actions.cancelRun('c');
    const later = { ...runRecord('r2', 'completed'), started_at: '2026-03-02T10:00:00.000Z' };
    chats.stored.runs = [later, runRecord('r1', 'cancelled')];
    await restart();
    expect(chats.session).toMatchObject({ draft: '', queue: [{ message: 'Two' }] });
    await write('Three');
    confirm('r3', true);
    expect(starts().map(({ message }) => message)).toEqual(['Three']);
    expect(chats.session.queue).toHaveLength(1);
  });

  it('the first message of a chat is sent with its old id', async () => {
    await write('One');
    const [{ client_run_id } = {}] = starts();
    await restart();
    await vi.waitFor(() => expect(starts()).toMatchObject([{ message: 'One', client_run_id }]));
  });
});
