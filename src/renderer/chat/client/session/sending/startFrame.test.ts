import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { RunEvent, RunStartFrame } from '../../../../../shared/protocol/frames';
import type { FakeDolva } from '../../../../dev/fakeDolva';
import { eventsOf, runStarted } from '../../testing/events';
import { fakeCore, WORKSPACE } from '../../testing/fakeCore';
import { type ScriptedChats, scriptedChats } from '../../testing/scriptedChats';

let chats: ScriptedChats;
let core: FakeDolva;

beforeEach(() => {
  const stat = async (path: string) => {
    if (path === '/unreadable') throw new Error('no access');
    return { kind: path === '/gone.md' ? null : 'file' } as Awaited<ReturnType<typeof dolva.fs.stat>>;
  };
  core = fakeCore({ fs: { stat }, tools: { exec: async () => ({ ok: true, result: null }) } });
  vi.stubGlobal('dolva', core.api);
  chats = scriptedChats();
  const file = (local_path: string) => ({ name: '', local_path, size: null });
  chats.settings.commandNotes = {
    plan: { text: '', files: [file('/gone.md'), file('/unreadable'), file('/rules.md')] },
    render: { text: ' ', files: [file('/gone.md')] },
    other: { text: 'Not in this chat', files: [file('/other.md')] },
  };
});

afterEach(() => {
  chats.end();
  vi.unstubAllGlobals();
});

it('sends the notes on the active commands, with the files that still exist', async () => {
  await chats.open();
  chats.actions.setCommands('c', ['render']);
  chats.actions.setDraft('c', 'Go');
  await chats.actions.sendMessage('c');
  expect(chats.socket.sent).toMatchObject([
    {
      commands: ['plan', 'render'],
      command_notes: { plan: { text: '', files: [{ local_path: '/rules.md' }] } },
    },
  ]);
  expect(Object.keys((chats.socket.sent[0] as { command_notes?: object }).command_notes ?? {})).toEqual([
    'plan',
  ]);
});

it.each([
  ['while the list of models is not loaded', null, { model: 'm', reasoning_effort: 'high' }],
  ['if the service offers it', ['m', 'n'], { model: 'm', reasoning_effort: 'high' }],
  ['not if the service no longer offers it', ['n'], { model: undefined, reasoning_effort: undefined }],
])('sends the stored model and its effort %s', async (_name, offered, expected) => {
  const models = offered?.map((id) => ({ id, label: id, reasoning_efforts: [] }));
  chats.settings.models = models ? { models, modes: [], default_reasoning_effort: 'low' } : null;
  await chats.open();
  chats.actions.setDraft('c', 'Go');
  await chats.actions.sendMessage('c');
  const [{ model, reasoning_effort } = {}] = chats.socket.sent as readonly Partial<RunStartFrame>[];
  expect({ model, reasoning_effort }).toEqual(expected);
});

it('sends the instructions of the user’s own commands that the text names', async () => {
  const command = {
    id: 'my-doors',
    title: 'Doors',
    description: '',
    icon: '',
    text: 'List doors.',
    files: [],
    created_at: '',
    updated_at: '',
  };
  const { commands } = chats.environment;
  vi.spyOn(commands, 'library').mockReturnValue([command]);
  const payloads = vi.spyOn(commands, 'payloads');
  await chats.open();
  chats.actions.setDraft('c', '/my-doors upper floor, as in /my-other and /house/my-doors');
  await chats.actions.sendMessage('c');
  expect(payloads).toHaveBeenCalledWith(['my-doors']);
});

it('gives tools access to the project, to attachments from this computer, and to the chat’s own folders', async () => {
  const attachment = (local_path: string, machine_id?: string) => ({
    name: '',
    local_path,
    kind: 'file' as const,
    file_id: null,
    mime: null,
    size: null,
    entries: null,
    machine_id,
  });
  const message = {
    chat_id: 'c',
    user_id: 'me',
    role: 'user' as const,
    content: '',
    run_id: null,
    created_at: '',
  };
  chats.stored.messages.push({
    ...message,
    id: 'm1',
    attachments: [attachment('/old.pdf', 'here'), attachment('/house')],
  });
  // Members of a project know each other's machine ids.
  chats.stored.messages.push({
    ...message,
    id: 'm0',
    user_id: 'colleague',
    attachments: [attachment('/private', 'here')],
  });
  await chats.open();
  // A message that was just sent in another window.
  const attachments = [attachment('/new.pdf'), attachment('/theirs.pdf', 'there')];
  chats.socket.receive(
    ...eventsOf(
      'r',
      { ...runStarted('x', 'm2'), message: { ...message, id: 'm2', attachments } } as RunEvent,
      { type: 'tool.exec_request', call_id: 'a', kind: 'shell_call', payload: { commands: ['ls'] } },
    ),
  );
  await vi.waitFor(() => expect(chats.socket.sent).toHaveLength(1));
  const notes = ['/gone.md', '/unreadable', '/rules.md'];
  expect(core.calls.find(({ method }) => method === 'tools.exec')?.args).toMatchObject([
    {
      ctx: { roots: ['/house', '/site', '/new.pdf', '/old.pdf', ...notes, WORKSPACE.root], project_id: 'p' },
    },
  ]);
});
