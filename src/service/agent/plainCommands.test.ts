import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { indexReading } from '../../main/agent/testing/indexReading';
import { openAgent } from '../../main/agent/testing/openAgent';
import { temporaryFolder } from '../../main/agent/testing/temporaryFolder';
import { searchFiles } from '../../main/agent/tools/files/search/searchFiles';
import type { IndexedModel } from '../../main/modelIndex/modelIndex';
import { storeInProcess } from '../../main/modelIndex/testing/storeInProcess';
import { COMMAND_ICONS } from '../../renderer/app/commands/CommandIcon';
import { plainRequests } from '../../shared/plainRequests';
import type { RunStartFrame, ServiceFrame } from '../../shared/protocol/frames';
import { posixTest } from '../../shell/testing/systems';
import type { ChatPage } from '../testing/ChatPage';
import { TestService } from '../testing/TestService';
import { commandCatalog } from './plainCommands';

const FILES = ['House.rvt', 'Site.ifc', 'Plans.pdf', 'notes.txt'];

let folder: string;
let store: ReturnType<typeof storeInProcess>;
let service: TestService;
let page: ChatPage;
beforeEach(async () => {
  folder = join(temporaryFolder(), 'house');
  mkdirSync(join(folder, 'old'), { recursive: true });
  for (const name of [...FILES, 'old/rooms.csv'])
    writeFileSync(join(folder, name), 'floor: oak\nstair: (ash)\n');
  store = storeInProcess();
  const file = join(temporaryFolder(), 'index.sqlite');
  const entity = (id: string, kind: string, category: string, level?: string) => {
    return { id, kind, category, name: id, ...(level !== undefined && { level }) };
  };
  const entities = [
    ...['Ground', 'First'].map((name) => entity(name, 'level', 'OST_Levels')),
    entity('Hall', 'room', 'OST_Rooms', 'Ground'),
    ...['C1', 'C2'].map((name) => entity(name, 'element', 'OST_StructuralColumns', 'First')),
    entity('C3', 'element', 'OST_StructuralColumns', 'Ground'),
    entity('Site', 'element', 'OST_Site'),
  ];
  await store.apply(file, { batches: [{ domain: 'elements', entities }] });
  const status = { app: 'revit', state: 'ready', usable: true };
  // The tools read only these fields.
  const model = { projectId: 'p', path: join(folder, 'House.rvt'), file, status } as IndexedModel;
  const { call } = openAgent({ modelIndex: indexReading(store, () => [model]) });
  service = await TestService.start();
  const session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
  page.socket.on('message', async (data) => {
    const frame: ServiceFrame = JSON.parse(data.toString());
    if (frame.type === 'approval.request') {
      page.send({ type: 'approval.response', call_id: frame.call_id, approved: true });
    }
    if (frame.type !== 'tool.exec_request') return;
    const { call_id, kind, payload } = frame;
    const run = () => call(kind, payload, { roots: [folder], project_id: 'p' });
    const result = await (TOOLS_OF_PAGES[String(payload.name)]?.(payload.arguments) ?? run());
    page.send({ type: 'tool.exec_result', call_id, ...result });
  });
});
afterEach(async () => {
  service.end();
  await store.stop();
});

/** Tools that need a worker thread or a window. */
const TOOLS_OF_PAGES: Readonly<Record<string, (args: unknown) => Promise<{ ok: true; result: object }>>> = {
  search_files: async (args) => {
    const { root, pattern } = args as { readonly root: string; readonly pattern: string };
    const output = searchFiles({ root, pattern, glob: null, maxResults: 100, timeMs: 10_000 });
    return { ok: true, result: { output } };
  },
  look_at_model: async () => {
    return { ok: true, result: { output: { shots: [{ title: 'From south-west', path: '/a.png' }] } } };
  },
};

async function ask(message: string, more: Partial<RunStartFrame> = {}): Promise<string> {
  page.ask(message, folder, more);
  return page.answer();
}

test.each([
  ['list', /^`house` contains:\n\n- \[`House.rvt`\]\(\S+House.rvt\)\n.*\n- `old\/`\n/],
  ['List the folder plans', /^I couldn’t list `plans`: `path does not exist/],
  ['find (ash)', /^`\(ash\)` is in:\n\n.*`notes.txt`\]\(\S+\), line 2: `stair: \(ash\)`/s],
  ['Find marble', /^No text file contains `marble`\.$/],
  ['read Rooms.csv', /^\[`old.rooms.csv`\]\(\S+\) contains:\n\n```\nfloor: oak/],
  ['read ../secret.txt', /^I couldn’t read `.*secret.txt`: `It is outside this project/],
  ['read Plans.pdf', /^I can’t read PDF files.*\[`Plans.pdf`\]\(/],
  ['look at Site.ifc', /^\[`Site.ifc`\]\(.+Site\.ifc\), From south-west\n\n!\[\]\(\/a.png\)$/],
  [
    'count the elements of House.rvt',
    /\n\| Type \| Total \| Ground \| First \|\n.*\n\| Rooms \| 1 \| 1 \| {2}\|\n\| Site \| 1 \| {2}\| {2}\|\n\| Structural Columns \| 3 \| 1 \| 2 \|\n/,
  ],
  ['write notes', /colon/],
  ['Which wood is best?', /^I don’t understand that.*`write notes.txt: Call Anna`.*\[`README.md`\]\(/s],
])('%s', async (message, answer) => {
  expect(await ask(message)).toMatch(answer);
});

test('writes a file, but never replaces one that isn’t plain text', async () => {
  expect(await ask('write new/memo.txt: Call Anna:\ntoday')).toMatch(/^I’ve written .*dolva-output/s);
  expect(readFileSync(join(folder, 'new', 'memo.txt'), 'utf8')).toBe('Call Anna:\ntoday\n');
  expect(await ask('write Plans.pdf: Call Anna')).toContain('I never replace PDF files');
  expect(await ask('write notes.txt: gone', { model: 'look-only' })).toContain('I only look');
  expect(readFileSync(join(folder, 'notes.txt'), 'utf8')).toContain('oak');
});

posixTest('returns the output and the exit code of a command', async () => {
  expect(await ask('run echo 42; exit 3')).toMatch(/failed with exit code 3:\n\n```\n42\n```$/);
});

posixTest('names the target of a link that leads outside the project', async () => {
  symlinkSync('/etc/hosts', join(folder, 'link.txt'));
  expect(await ask('read link.txt')).toContain('It leads to /etc/hosts, which is outside this project');
});

test('follows its own suggestions, titles and examples', async () => {
  const { items = [] } = commandCatalog(false).categories[0] ?? {};
  expect(items).toHaveLength(8);
  expect(items.filter(({ icon }) => !COMMAND_ICONS.has(icon))).toEqual([]);
  const suggestions = plainRequests(
    [...FILES, 'H.0001.rvt', 'H backup.pln'].map((name) => join(folder, name)),
  );
  expect(suggestions).toHaveLength(4);
  for (const request of suggestions) expect(await ask(request)).toMatch(/contains|elements of|\/a\.png/);
  for (const { id, title } of items) {
    for (const text of [title, `/${id}`]) {
      page.ask(text, folder);
      if (id !== 'list') {
        const { call_id } = await page.next('user.question');
        page.send({ type: 'user.answer', call_id, answer: 'List', answers: ['List'] });
      }
      expect(await page.answer()).not.toContain('I don’t understand');
    }
  }
});

test('a command from the menu applies to the rest of its chat, except for one that runs something', async () => {
  expect(await ask('/find oak', { commands: ['find'] })).toContain('`floor: oak`');
  expect(await ask('ash', { commands: ['list', 'find'] })).toContain('`stair: (ash)`');
  expect(await ask('touch it', { commands: ['run'] })).toContain('I don’t understand');
});

test('ends the run if the user doesn’t answer', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  page.ask('find', folder);
  const { window_s = 0 } = await page.next('user.question');
  vi.advanceTimersByTime(window_s * 1000);
  vi.useRealTimers();
  expect(await page.next('user.answered')).toMatchObject({ timed_out: true });
  expect(await page.answer()).toContain('I got no answer');
  await page.next('run.completed');
});
