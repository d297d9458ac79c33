import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { indexReading } from '../../../main/agent/testing/indexReading';
import { openAgent } from '../../../main/agent/testing/openAgent';
import { temporaryFolder } from '../../../main/agent/testing/temporaryFolder';
import { writeOldFile } from '../../../main/agent/testing/writeOldFile';
import { searchFiles } from '../../../main/agent/tools/files/search/searchFiles';
import type { IndexBatch } from '../../../main/modelIndex/batch';
import type { IndexedModel } from '../../../main/modelIndex/modelIndex';
import { storeInProcess } from '../../../main/modelIndex/testing/storeInProcess';
import type { MessageAttachment, RunStartFrame, ServiceFrame } from '../../../shared/protocol/frames';
import type { ChatPage } from '../../testing/ChatPage';
import { TestService } from '../../testing/TestService';
import { fileLink } from '../markdown';

const FILES: Readonly<Record<string, string>> = {
  'notes.txt': 'floor: oak\nstair: oak, oak-framed\nOaken: soaked\nl’entrée: 18 m²\n',
  'doors.csv': 'Door;Width;Height\nD-01;80;200\nD-011;180;200\nD-02;1.80;80,5\n',
  'commas.csv': 'Door,Width,Height\nD-01,80,200\nD-02,"80,5",210\n',
  'walls.txt': 'Stahlbeton C30/37\n',
  "O'Neill.txt": 'Call Shaun.\n',
  'old/list.txt': 'Call Ada\n',
  'old/Plans.pdf': '%PDF-1.7',
  'House.ifc': 'ISO-10303-21;',
};

const entity = (id: string, kind: string, category: string, level?: string) => {
  return { id, kind, category, name: id, ...(level !== undefined && { level }) };
};

/** A building with storeys and rooms whose names contain each other. */
const HOUSE: IndexBatch = {
  domain: 'elements',
  entities: [
    ...['Level 1', 'Level 10', 'Level 11'].map((name) => entity(name, 'level', 'OST_Levels')),
    ...['Hall', 'Room 1', 'Kitchen'].map((name) => entity(name, 'room', 'OST_Rooms', 'Level 1')),
    ...['D1', 'D2'].map((name) => entity(name, 'element', 'OST_Doors', 'Level 1')),
    ...['D3', 'D4', 'D5'].map((name) => entity(name, 'element', 'OST_Doors', 'Level 10')),
    ...['W1', 'W2'].map((name) => entity(name, 'element', 'OST_Walls', 'Level 1')),
    entity('Chair', 'element', 'OST_Furniture', 'Level 1'),
  ],
  prop_keys: [{ key: 'NUMBER', name: 'Number' }],
  props: [['Hall', 'NUMBER', null, '101', null, 0]],
  relations: [
    ['D1', 'in_room', 'Hall', null],
    ['D2', 'in_room', 'Kitchen', null],
  ],
};

let folder: string;
let store: ReturnType<typeof storeInProcess>;
let service: TestService;
let page: ChatPage;
let models: IndexedModel[];
/** Commands and shots that the agent has requested. */
let requested: unknown[];

beforeEach(async () => {
  folder = join(temporaryFolder(), 'house');
  for (const [name, content] of Object.entries(FILES)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeOldFile(join(folder, name), content);
  }
  store = storeInProcess();
  models = [];
  requested = [];
  await addModel('House.rvt');
  service = await TestService.start();
  const session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
  const { call } = openAgent({ modelIndex: indexReading(store, () => models) });
  page.socket.on('message', async (data) => {
    const frame: ServiceFrame = JSON.parse(data.toString());
    if (frame.type === 'approval.request') {
      page.send({ type: 'approval.response', call_id: frame.call_id, approved: true });
    }
    if (frame.type !== 'tool.exec_request') return;
    const result = await answerOf(frame, (kind, payload) =>
      call(kind, payload, { roots: [folder], project_id: 'p' }),
    );
    page.send({ type: 'tool.exec_result', call_id: frame.call_id, ...result });
  });
});
afterEach(async () => {
  service.end();
  await store.stop();
});

async function addModel(name: string): Promise<void> {
  const file = join(temporaryFolder(), 'index.sqlite');
  await store.apply(file, { batches: [HOUSE] });
  const status = { app: 'revit', state: 'ready', usable: true };
  const path = join(folder, name);
  // The tools read only these fields.
  models.push({ projectId: 'p', path, file, status } as IndexedModel);
}

type ToolCall = Extract<ServiceFrame, { readonly type: 'tool.exec_request' }>;

/** Runs a tool call. Commands and pictures are only recorded, and files are searched without a worker thread. */
async function answerOf({ kind, payload }: ToolCall, call: ReturnType<typeof openAgent>['call']) {
  if (kind === 'shell_call') {
    requested.push(payload.commands);
    const outcome = { type: 'exit', exit_code: 0 };
    return { ok: true, result: { output: [{ stdout: '', stderr: '', outcome }] } } as const;
  }
  // Arguments of the agent's own calls.
  const args = payload.arguments as { root: string; pattern: string; max_results: number; shots: object[] };
  if (payload.name === 'look_at_model') {
    requested.push(...args.shots);
    const isMissing = args.shots.some((shot) => 'level' in shot && shot.level === 'Cellar');
    const notes = isMissing ? ['level "Cellar" not found (levels: 0: Level 1)'] : [];
    const [shot = {}] = args.shots;
    // Like the real tool, this one accepts a part of a storey's name.
    const level = 'level' in shot ? String(shot.level).replace('Level 2', 'Level 20') : 'Page 3';
    const title = `Picture · ${level}`;
    return {
      ok: true,
      result: { output: { shots: [{ title, path: '/a.png', notes }] } },
    } as const;
  }
  if (payload.name !== 'search_files') return call(kind, payload);
  const search = { root: args.root, pattern: args.pattern, maxResults: args.max_results };
  return { ok: true, result: { output: searchFiles({ ...search, glob: null, timeMs: 10_000 }) } } as const;
}

async function ask(message: string, more: Partial<RunStartFrame> = {}): Promise<string> {
  page.ask(message, folder, more);
  return page.answer();
}

const contentOf = (name: string) => readFileSync(join(folder, name), 'utf8');
const attached = (name: string): MessageAttachment => ({
  name,
  local_path: join(folder, name),
  kind: 'file',
  file_id: null,
  mime: null,
  size: null,
  entries: null,
});

test.each([
  'Save the changes to notes.txt',
  'Put 100 as the width of D-01 into doors.csv',
  'Save a copy of notes.txt as copy.txt',
  'Write “Call Bob” into the last line of notes.txt',
  'Write “oak” and “pine” to notes.txt',
  'Create copy.txt with the text of notes.txt',
  'Create copy.txt with all doors',
  'replace oak with beech once in notes.txt',
  'replace old oak with beech in notes.txt',
  'replace “oak” with “beech” in the first line of notes.txt',
])('refuses what it understands only in part, and gives an example that works: %s', async (message) => {
  const refusal = await ask(message);
  for (const [name, content] of Object.entries(FILES)) expect(contentOf(name)).toBe(content);
  const [, example = ''] = /for example: (.*)$/.exec(refusal) ?? [];
  expect(await ask(example)).toMatch(/^I’ve (?:written|changed)/);
});

test.each([
  ['write to new.txt: Dear Bob, it’s done. Thank you!', 'Dear Bob, it’s done. Thank you!\n'],
  ['write “Hello” to new.txt, please', 'Hello\n'],
  ["create a file new.txt with the text the client's list", "the client's list\n"],
  ["please write 'l'entrée' to new.txt", "l'entrée\n"],
  ['write “Hello” to “list of doors.txt”', 'Hello\n', 'list of doors.txt'],
])('writes only the text, and all of it: %s', async (message, content, file = 'new.txt') => {
  expect(await ask(message)).toContain('I’ve written');
  expect(contentOf(file)).toBe(content);
});

test.each([
  [
    'Replace 80 with 90 in doors.csv',
    'Door;Width;Height\nD-01;90;200\nD-011;180;200\nD-02;1.80;80,5\n',
    'I left `80` in 3 places where it’s only a part of `180`, `1.80`, `80,5`.',
  ],
  ['replace 80 by 90 in commas.csv', 'Door,Width,Height\nD-01,90,200\nD-02,"80,5",210\n', 'in 1 place'],
  [
    'change D-01 to D-03 in doors.csv',
    'Door;Width;Height\nD-03;80;200\nD-011;180;200\nD-02;1.80;80,5\n',
    'a part of `D-011`.',
  ],
  [
    'replace oak with beech in notes.txt',
    'floor: beech\nstair: beech, beech-framed\nOaken: soaked\nl’entrée: 18 m²\n',
    'a part of `soaked`.',
  ],
  ['replace “beton” with “holz” in walls.txt', 'Stahlholz C30/37\n', 'I’ve changed 1 line'],
  ['replace “ C30/37” with “” in walls.txt', 'Stahlbeton\n', 'I’ve changed 1 line'],
])('replaces whole words and numbers: %s', async (message, content, answer) => {
  expect(await ask(message)).toContain(answer);
  const [, file = ''] = / in (\S+)$/.exec(message) ?? [];
  expect(contentOf(file)).toBe(content);
});

test('never changes a number that only contains the one named', async () => {
  expect(await ask('replace 18 with 20 in doors.csv')).toContain('`18` is only a part of `180`');
  expect(contentOf('doors.csv')).toBe(FILES['doors.csv']);
});

test.each([
  ['Search for oak', /^`oak` is in 3 lines of 1 file/],
  ['Find oak in notes.txt', /^`oak` is in 3 lines of 1 file/],
  ['search notes.txt for oak', /^`oak` is in 3 lines of 1 file/],
  ['find Plans.pdf', /^I’ve found 1 file called `Plans.pdf`:\n\n- \[`old.Plans.pdf`\]/],
  ['find files called Rooms.pdf', /^There is no file called `Rooms.pdf`/],
  ['look for call in old', /^`call` is in 1 line of 1 file/],
  ['search “call for” in notes.txt', /^No text file in `notes.txt` contains `call for`/],
  ['search call for bids', /^No text file in `house` contains `call for bids`/],
  ['search old for call', /^`call` is in 1 line of 1 file/],
  ['read the minutes', /^There is no file `minutes`\.$/],
  ['read the first line of notes.txt', /^There is no file `first line of notes.txt`.*: read notes.txt$/],
  ["find l'entrée", /^`l'entrée` is in 1 line/],
  ["read O'Neill.txt", /Call Shaun/],
  ['read O’Neill.txt', /Call Shaun/],
  [
    'List all walls thicker than 20 cm',
    /^Without a language model, I can only count .*How many walls are in the model\?$/,
  ],
  ['How many doors are on Level 1?', /has 2 doors on Level 1:/],
  ['how many doors are there in all?', /has 5 doors:/],
  ['how many doors are there on Level 1 in total?', /has 2 doors on Level 1:/],
  ['how many doors are in the room Kitchen', /has 1 door in Kitchen:/],
  ['how many doors are in room 1', /has 0 doors in Room 1/],
  ['how many doors are on Level 2', /There is no storey or room `Level 2`/],
  ['Which doors have no number?', /has 5 doors without `number`:.*Only these have it: rooms\./s],
  ['Which rooms have no number?', /has 2 rooms without `number`:(?!.*Only these)/s],
  ['How many objects are there?', /has 8 objects:/],
  ['Search the model for halls', /^`halls` was found in 1 element of \[`House.rvt`\]\(.*House.rvt\):/],
])('answers about files and models: %s', async (message, answer) => {
  expect(await ask(message)).toMatch(answer);
});

test.each([
  ['look at page 3 of Plans.pdf', { view: 'drawing', drawing: 'Page 3' }],
  ['look at the upper floor plan of House.ifc', { view: 'plan', level: 'upper' }],
  ['show me the plan of Level 1 of House.ifc', { view: 'plan', level: 'Level 1' }],
  ['look at the north elevation of House.ifc', { view: 'elevation', side: 'north' }],
  ['look at House.ifc from the south-west', { view: '3d', camera: 'iso_sw' }],
])('shows the drawing that was asked for: %s', async (message, shot) => {
  expect(await ask(message)).toContain('![](/a.png)');
  expect(requested).toEqual([{ ...shot, labels: false }]);
});

test('says what it can show instead of something else', async () => {
  expect(await ask('look at Plans.pdf from the north')).toMatch(/only show the pages.*page 1 of Plans.pdf$/);
  expect(await ask('look at the kitchen of House.ifc')).toMatch(
    /^I can’t show `kitchen` alone\. I can show /,
  );
  expect(requested).toEqual([]);
  expect(await ask('look at the Cellar plan of House.ifc')).toMatch(/levels: 0: Level 1/);
  expect(await ask('look at the plan of Level 2 of House.ifc')).toContain(
    'no `Level 2`, only “Picture · Level 20”',
  );
  writeFileSync(join(folder, 'House of Anna.ifc'), '');
  expect(await ask('look at House of Anna.ifc')).toContain('`House of Anna.ifc`, Picture');
});

test('understands a request with the path of an attached file, wherever the user has put it', async () => {
  const askWith = (name: string, message: (path: string) => string) =>
    ask(message(join(folder, name)), { attachments: [attached(name)] });
  expect(await askWith('notes.txt', (path) => `find oak ${path}`)).toMatch(/^`oak` is in 3 lines of 1 file/);
  expect(await askWith('notes.txt', (path) => `"${path}" find oak`)).toMatch(
    /^`oak` is in 3 lines of 1 file/,
  );
  expect(await askWith('notes.txt', (path) => `find oak in ${path}`)).toMatch(
    /^`oak` is in 3 lines of 1 file/,
  );
  expect(await askWith('notes.txt', (path) => `read ${path}`)).toContain('Oaken');
  expect(await askWith('House.rvt', (path) => `how many doors are in ${path}?`)).toContain('has 5 doors');
  expect(await askWith('House.ifc', (path) => `how many doors are there? ${path}`)).toContain(
    'I can’t count',
  );
  await askWith('notes.txt', (path) => `run cat ${path}`);
  expect(requested).toEqual([[`cat ${join(folder, 'notes.txt')}`]]);
});

const linkTo = (name: string) => fileLink(name, join(folder, name));

test('searches and counts in the attached file', async () => {
  await addModel('Barn.rvt');
  expect(await ask('find oak', { attachments: [attached('walls.txt')] })).toMatch(
    /^No text file in `walls.txt`/,
  );
  await ask('look at page 3', { attachments: [attached('old/Plans.pdf')] });
  expect(requested).toEqual([{ view: 'drawing', drawing: 'Page 3', labels: false }]);
  const inBarn = { attachments: [attached('Barn.rvt')] };
  expect(await ask('how many doors are there', inBarn)).toContain(`${linkTo('Barn.rvt')} has 5 doors`);
  const inIfc = { attachments: [attached('House.ifc')] };
  expect(await ask('how many doors are there', inIfc)).toContain('I can’t count anything in it');
  expect(await ask('how many doors are in House.rvt', inBarn)).toContain(
    `${linkTo('House.rvt')} has 5 doors`,
  );
});

test('asks which model is meant only once in a chat, unless its tab is visible', async () => {
  await addModel('old/House.rvt');
  await addModel('Barn.rvt');
  const inTab = { open_files: [join(folder, 'Barn.rvt')] };
  expect(await ask('how many doors are there', inTab)).toContain(`${linkTo('Barn.rvt')} has 5 doors`);
  page.ask('how many doors are in House.rvt', folder, inTab);
  const { call_id, options } = await page.next('user.question');
  const chosen = join('old', 'House.rvt');
  expect(options).toEqual(['House.rvt', chosen]);
  page.send({ type: 'user.answer', call_id, answer: chosen, answers: [chosen] });
  expect(await page.answer()).toContain(`${linkTo(chosen)} has 5 doors`);
  expect(await ask('how many walls are there', inTab)).toContain(`${linkTo(chosen)} has 2 walls`);
  expect(await ask('how many walls are in House', inTab)).toContain(`${linkTo(chosen)} has 2 walls`);
  expect(await ask('how many walls are in Barn')).toContain(`${linkTo('Barn.rvt')} has 2 walls`);
  expect(await ask('how many walls are there')).toContain(`${linkTo('Barn.rvt')} has 2 walls`);
});

test('runs commands unchanged, and none that wasn’t called one', async () => {
  await ask("/run-command echo l'entrée", { commands: ['run-command'] });
  expect(requested).toEqual([["echo l'entrée"]]);
  expect(await ask('remove the second door', { commands: ['run-command'] })).toContain('I don’t understand');
  expect(requested).toHaveLength(1);
});
