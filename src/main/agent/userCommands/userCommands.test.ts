import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { UserCommandInput } from '../../../shared/records/commands';
import { openAgent, openWindow } from '../testing/openAgent';
import { normalizeUserCommands } from './normalizeUserCommands';
import { createUserCommands } from './userCommands';

afterEach(() => void vi.useRealTimers());

const input = (id: string, more: Partial<UserCommandInput> = {}): UserCommandInput => ({
  id,
  title: '',
  text: 'Do it.',
  files: [],
  ...more,
});

function openLibrary(before: unknown = null) {
  const stored = new Map([['commands.user', before]]);
  const settings = {
    getSetting: (key: string) => stored.get(key),
    setSetting: (key: string, value: unknown) => void stored.set(key, value),
  };
  const window = openWindow();
  const library = createUserCommands({ settings, windows: { mainWindows: () => [window] } });
  const save = (id: string, more?: Partial<UserCommandInput>, replace = false) =>
    library.save(input(id, more), { replace });
  const ids = () => library.read().commands.map(({ id }) => id);
  const pushes = () => window.page.pushed.map(([, state]) => state);
  return { library, save, ids, pushes };
}

test.each([
  ['-doors', {}, 'invalid', /^The name may use/],
  ['two_words', {}, 'invalid', /^The name may use/],
  ['a'.repeat(41), {}, 'invalid', /^The name may use/],
  ['doors', { text: ' \n ' }, 'invalid', /^Write the instructions/],
  ['doors', { text: 'x'.repeat(20_001) }, 'invalid', /longer than 20,000/],
  ['doors', { previous_id: 'gone' }, 'not_found', /^There is no command \/gone /],
  ['windows', {}, 'exists', /^You already have a command \/windows/],
  ['windows', { previous_id: 'stairs' }, 'exists', /\/windows/],
])('/%s with %j is refused: %s', (id, more, code, error) => {
  const { save, pushes } = openLibrary();
  save('windows');
  save('stairs');
  expect(save(id, more)).toEqual({ ok: false, code, error: expect.stringMatching(error) });
  expect(pushes()).toHaveLength(2);
});

test('a renamed command keeps its position, creation time and active chats', () => {
  vi.useFakeTimers({ now: Date.parse('2025-01-01') });
  const { library, save, ids, pushes } = openLibrary();
  for (const id of [' Doors ', 'windows', 'stairs']) save(id);
  library.setActive('chat', ['windows', 'gone', 'doors', 'windows']);
  vi.setSystemTime(Date.parse('2025-02-02'));
  expect(save('2-glass', { previous_id: 'Windows', title: 'Glass\t\nparts ' })).toMatchObject({
    ok: true,
    created: false,
    command: {
      title: 'Glass parts',
      icon: 'Sparkles',
      created_at: '2025-01-01T00:00:00.000Z',
      updated_at: '2025-02-02T00:00:00.000Z',
    },
  });
  expect(ids()).toEqual(['doors', '2-glass', 'stairs']);
  expect(library.read().active).toEqual({ chat: ['2-glass', 'doors'] });
  expect(pushes().at(-1)).toEqual(library.read());

  library.remove('doors');
  expect(library.remove('2-glass').active).toEqual({});
  expect(ids()).toEqual(['stairs']);
});

test('at most a hundred commands can be created, but existing ones can be replaced', () => {
  const { save, ids } = openLibrary();
  for (let i = 0; i < 100; i++) save(`c${i}`);
  expect(save('more')).toMatchObject({ code: 'limit' });
  expect(save('c7', { text: 'x'.repeat(20_000) }, true)).toMatchObject({ ok: true, created: false });
  expect(ids()).toHaveLength(100);
});

test('only the last thousand chats are remembered', () => {
  const active = Object.fromEntries(Array.from({ length: 1000 }, (_, i) => [`chat ${i}`, ['doors']]));
  const { library, pushes } = openLibrary({ commands: [{ id: 'doors' }], active });
  library.setActive('chat 0', ['doors']);
  expect(pushes()).toHaveLength(0);
  library.setActive('chat 0', []);
  for (const chat of ['chat 0', 'one more']) library.setActive(chat, ['doors']);
  const chats = Object.keys(library.read().active);
  expect([chats.length, chats[0], ...chats.slice(-2)]).toEqual([1000, 'chat 2', 'chat 0', 'one more']);
});

test('invalid data in the settings is corrected before use', () => {
  const file = { local_path: 'C:\\plans\\Ground floor.pln\\', size: -1 };
  const stored = {
    commands: [null, { id: 'A!' }, { id: 'B', files: [file, file, {}], icon: '<b>' }, { id: 'b' }],
    active: { chat: ['b', 'b', 7, 'x'], other: 'b', empty: [] },
  };
  expect(normalizeUserCommands(stored)).toEqual({
    commands: [
      {
        id: 'b',
        title: 'b',
        description: '',
        icon: 'Sparkles',
        text: '',
        files: [{ ...file, name: 'Ground floor.pln', size: null }],
        created_at: '1970-01-01T00:00:00.000Z',
        updated_at: '1970-01-01T00:00:00.000Z',
      },
    ],
    active: { chat: ['b'] },
  });
  expect(normalizeUserCommands([])).toEqual({ commands: [], active: {} });
});

test('the agent lists and saves commands, but replaces them only on request', async () => {
  const { call, home, agent } = openAgent();
  const use = (name: string, args: Record<string, unknown>) =>
    call('function', { name, arguments: args }).then((answer) =>
      answer.ok ? (answer.result as { output: Record<string, unknown> }).output : answer.error,
    );
  const template = join(home, 'template.csv');
  writeFileSync(template, 'D-01');
  const first = { name: 'Doors', instructions: 'List them.', files: ['template.csv', ' '] };
  expect(await use('save_user_command', first)).toMatchObject({
    saved: { name: 'doors', title: 'doors', files: [template] },
    created: true,
  });
  expect(await use('save_user_command', { name: 'doors', instructions: 'Count them.' })).toMatchObject({
    error: expect.stringContaining('Pass replace: true only if'),
    existing: { instructions: 'List them.', files: [template] },
  });
  const second = { name: 'doors', instructions: 'Count them.', replace: 'true' };
  expect(await use('save_user_command', second)).toMatchObject({
    created: false,
    saved: { files: [template] },
  });
  expect(await use('list_user_commands', {})).toMatchObject({
    commands: [{ name: 'doors', instructions: 'Count them.', files: [{ path: template, exists: true }] }],
    count: 1,
  });
  expect(agent.services.userCommands.read().active).toEqual({});

  expect(await use('save_user_command', { name: 'x', instructions: ' ' })).toMatchObject({
    code: 'exec_failed',
  });
  expect(await use('save_user_command', { ...first, files: ['/etc/hostname'] })).toMatchObject({
    code: 'path_not_allowed',
  });
  expect(await use('save_user_command', { ...first, files: ['none.csv'] })).toMatchObject({
    message: `save_user_command: not a file on this computer: ${join(home, 'none.csv')}`,
  });
});
