import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { indexReading } from '../../../main/agent/testing/indexReading';
import { openAgent } from '../../../main/agent/testing/openAgent';
import { temporaryFolder } from '../../../main/agent/testing/temporaryFolder';
import type { IndexBatch } from '../../../main/modelIndex/batch';
import type { IndexedModel } from '../../../main/modelIndex/modelIndex';
import { storeInProcess } from '../../../main/modelIndex/testing/storeInProcess';
import type { ServiceFrame } from '../../../shared/protocol/frames';
import type { ChatPage } from '../../testing/ChatPage';
import { TestService } from '../../testing/TestService';

const element = (id: string, category: string) => ({ id, kind: 'element', category, name: id });
const MODELS: Readonly<Record<string, IndexBatch>> = {
  'Shape.3dm': {
    domain: 'elements',
    entities: [
      element('a', 'House::Walls'),
      element('b', 'House::Walls'),
      element('c', 'Old walls'),
      element('d', 'Roof'),
    ],
    prop_keys: [{ key: 'Cost', name: 'Cost' }],
    props: [
      ['a', 'Cost', null, '12', null, 0],
      ['d', 'Cost', null, '80', null, 0],
    ],
  },
  'Villa Anna.rvt': {
    domain: 'elements',
    entities: [element('D1', 'OST_Doors'), element('D2', 'OST_Doors')],
    prop_keys: [{ key: 'FIRE', name: 'Fire Rating' }],
    props: [
      ['D1', 'FIRE', null, 'T30', null, 0],
      // Revit returns the parameters of an element even if they are empty.
      ['D2', 'FIRE', null, '', null, 0],
    ],
  },
};

let store: ReturnType<typeof storeInProcess>;
let service: TestService;
let page: ChatPage;
let models: IndexedModel[];
beforeEach(async () => {
  store = storeInProcess();
  models = [];
  for (const [name, batch] of Object.entries(MODELS)) {
    const file = join(temporaryFolder(), 'index.sqlite');
    await store.apply(file, { batches: [batch] });
    const status = { app: name.endsWith('3dm') ? 'rhino' : 'revit', state: 'ready', usable: true };
    // The tools read only these fields.
    models.push({ projectId: 'p', path: `/p/${name}`, file, status } as IndexedModel);
  }
  const { call } = openAgent({ modelIndex: indexReading(store, () => models) });
  service = await TestService.start();
  const session = await service.signIn();
  page = await service.openChat(await service.createChat(session), session);
  page.socket.on('message', async (data) => {
    const frame: ServiceFrame = JSON.parse(data.toString());
    if (frame.type !== 'tool.exec_request') return;
    const result = await call(frame.kind, frame.payload, { project_id: 'p' });
    page.send({ type: 'tool.exec_result', call_id: frame.call_id, ...result });
  });
});
afterEach(async () => {
  service.end();
  await store.stop();
});

test.each([
  [
    'how many objects are in Shape.3dm',
    '[`Shape.3dm`](/p/Shape.3dm) has 4 objects:\n\n- `House::Walls`: 2 objects\n- `Old walls`',
  ],
  [
    'how many walls are in shape',
    '[`Shape.3dm`](/p/Shape.3dm) has 3 objects:\n\n- `House::Walls`: 2 objects\n- `Old walls`: 1',
  ],
  [
    'how many doors are in Shape.3dm',
    'Rhino only sorts objects by layer, and [`Shape.3dm`](/p/Shape.3dm) has no layer with `door`',
  ],
])('counts the objects of a Rhino model by their layers: %s', async (message, beginning) => {
  page.ask(message, '/p');
  expect((await page.answer()).slice(0, beginning.length)).toBe(beginning);
});

test('counts only the layers of a Rhino model whose names contain whole words of the question', async () => {
  const layers = ['Level 1::Doors', 'Level 1::Walls', 'Level 10::Doors', 'Level 1::Indoor plants'];
  const file = join(temporaryFolder(), 'index.sqlite');
  await store.apply(file, {
    batches: [{ domain: 'elements', entities: layers.map((name) => element(name, name)) }],
  });
  const status = { app: 'rhino', state: 'ready', usable: true };
  models.splice(0, models.length, { projectId: 'p', path: '/p/Tower.3dm', file, status } as IndexedModel);
  page.ask('how many doors are on level 1', '/p');
  expect(await page.answer()).toMatch(
    /^\[`Tower.3dm`\]\(\/p\/Tower.3dm\) has 1 object:\n\n- `Level 1::Doors`: 1 object\n/,
  );
});

test('counts the doors of all rooms in a large model, and says how many names it leaves out', async () => {
  const many = (count: number, name: (at: number) => string, kind: string, category: string) =>
    Array.from({ length: count }, (_, at) => ({ id: name(at), kind, category, name: name(at) }));
  const file = join(temporaryFolder(), 'index.sqlite');
  const batch: IndexBatch = {
    domain: 'elements',
    entities: [
      ...many(80, (at) => `Storey ${at}`, 'level', 'Level'),
      ...many(2250, (at) => `Office ${at}`, 'room', 'OST_Rooms'),
      ...many(2250, (at) => `Door ${at}`, 'element', 'OST_Doors'),
    ],
    relations: Array.from(
      { length: 2250 },
      (_, at) => [`Door ${at}`, 'in_room', `Office ${at}`, null] as const,
    ),
  };
  await store.apply(file, { batches: [batch] });
  const status = { app: 'revit', state: 'ready', usable: true };
  models.splice(0, models.length, { projectId: 'p', path: '/p/Tower.rvt', file, status } as IndexedModel);
  page.ask('how many doors are in Office', '/p');
  const answer = await page.answer();
  expect(answer).toMatch(
    /^\[`Tower\.rvt`\]\(\/p\/Tower\.rvt\) has 2250 doors in Office 0, .* and 2245 more:/,
  );
  expect(answer).toContain('… and 2210 more.');
  page.ask('how many doors are in Cellar', '/p');
  expect(await page.answer()).toMatch(/Its storeys:.*… and 60 more\n.*… and 2230 more$/s);
});

test('says at once that a file can’t be indexed', async () => {
  page.ask('how many walls are in Harbour.ifc', '/p');
  expect(await page.answer()).toBe(
    '`Harbour.ifc` can’t be indexed, so I can’t count anything in it. Only Archicad, Revit and Rhino models can.',
  );
});

test('finds a model whose name has umlauts, as macOS may store them', async () => {
  models = models.map((model) => ({ ...model, path: model.path.replace('Villa Anna', 'Bu\u0308ro') }));
  page.ask('how many doors are in B\u00fcro.rvt', '/p');
  expect(await page.answer()).toContain('has 2 doors');
});

test('says why no model can be queried', async () => {
  const reason = 'not a readable Rhino file';
  const status = { app: 'rhino', state: 'failed', skipped: true, usable: false, error: reason };
  models.splice(0, models.length, { projectId: 'p', path: '/p/Shape.3dm', file: '', status } as IndexedModel);
  page.ask('how many walls are in the model', '/p');
  expect(await page.answer()).toBe(
    `Couldn’t be indexed:\n\n- Shape.3dm: ${reason}\n\nIndexing was skipped. To start indexing, choose “Index this project’s models” in the menu beside the project’s name.`,
  );
});

test('asks which model is meant, accepts a typed name, and refuses unknown parameters', async () => {
  const ask = async (message: string, typed: string) => {
    page.ask(message, '/p');
    const { call_id, options } = await page.next('user.question');
    expect(options).toEqual(['Shape.3dm', 'Villa Anna.rvt']);
    page.send({ type: 'user.answer', call_id, answer: typed, answers: [typed] });
    return page.answer();
  };
  expect(await ask('which doors have no fire rating', 'Barn')).toContain('There is no indexed model `Barn`');
  expect(await ask('which doors have no fire rating', 'villa anna')).toContain(
    '[`Villa Anna.rvt`](/p/Villa%20Anna.rvt) has 1 door without `fire rating`:\n\n- `D2`',
  );
  page.ask('which doors have no firerateing', '/p');
  expect(await page.answer()).toBe(
    'This model has no parameter "firerateing". Near it: "FIRE", "Fire Rating".',
  );
  page.ask('which objects in shape.3dm have no cost', '/p');
  expect(await page.answer()).toContain('has 2 objects without `cost`:');
  page.ask('which roofs have no cost', '/p');
  expect(await page.answer()).toContain('has 0 objects without `cost`.');
});
