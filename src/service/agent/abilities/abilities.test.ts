import { expect, test } from 'vitest';
import { COMMAND_ICONS } from '../../../renderer/app/commands/CommandIcon';
import { plainRequests } from '../../../shared/plainRequests';
import { plainRequest } from './ability';
import { abilities } from './all';

const understood: readonly (readonly [message: string, title: string, wish: object])[] = [
  ['list the folder', 'List the folder', {}],
  ['Can you please list all files in the project folder?', 'List the folder', {}],
  ['what’s in here?', 'List the folder', {}],
  ['Which files are in plans?', 'List the folder', { path: 'plans' }],
  ['show me the files in “Level 1”', 'List the folder', { path: 'Level 1' }],
  ['list the plans folder', 'List the folder', { path: 'plans' }],
  ['ls ..', 'List the folder', { path: '..' }],
  ['find fire door', 'Find a text', { text: 'fire door' }],
  ["search the project for 'Müller & Söhne'.", 'Find a text', { text: 'Müller & Söhne' }],
  ['Where is “fire door” mentioned?', 'Find a text', { text: 'fire door' }],
  ['look for the word "oak" in specs/doors', 'Find a text', { text: 'oak', path: 'specs/doors' }],
  ['find a text', 'Find a text', {}],
  ['read notes.md, please.', 'Read a file', { path: 'notes.md' }],
  ['What does the file C:\\Haus\\notes.txt say?', 'Read a file', { path: 'C:\\Haus\\notes.txt' }],
  ["what's in notes.md?", 'Read a file', { path: 'notes.md' }],
  ['show me "room book.csv"', 'Read a file', { path: 'room book.csv' }],
  ['run `git status`', 'Run a command', { command: 'git status' }],
  ['run the command ls .', 'Run a command', { command: 'ls .' }],
  ['Run this:\n```sh\necho one\necho two\n```', 'Run a command', { command: 'echo one\necho two' }],
  ['run the tests', 'Run a command', {}],
  ['write “Hello” to notes.txt', 'Write a file', { path: 'notes.txt', text: 'Hello' }],
  ['create a file todo.md with the text Call Anna', 'Write a file', { path: 'todo.md', text: 'Call Anna' }],
  ['save this as my list.md: oak\npine', 'Write a file', { path: 'my list.md', text: 'oak\npine' }],
  [
    'replace “oak” with “beech, white” in lists/wood.txt',
    'Replace a text',
    { old: 'oak', text: 'beech, white', path: 'lists/wood.txt' },
  ],
  ['change D-01 to D-02 in doors.csv', 'Replace a text', { old: 'D-01', text: 'D-02', path: 'doors.csv' }],
  ['How many walls are there in the model?', 'Ask the model', { things: 'walls' }],
  ['which doors have no fire rating?', 'Ask the model', { things: 'doors', lacking: 'fire rating' }],
  [
    'Which doors on Ground Floor have no fire rating?',
    'Ask the model',
    { things: 'doors', place: 'Ground Floor', lacking: 'fire rating' },
  ],
  ['what windows are on the Upper Floor?', 'Ask the model', { things: 'windows', place: 'Upper Floor' }],
  ['how many windows are in Villa.pln', 'Ask the model', { things: 'windows', place: 'Villa.pln' }],
  ['list all doors', 'Ask the model', { things: 'doors' }],
  ['search the model for F90', 'Ask the model', { words: 'F90' }],
  ['ask the model: select 1', 'Ask the model', { sql: 'select 1' }],
  ['look at the floor plan of House.ifc', 'Look at a model', { path: 'House.ifc', view: 'floor plan' }],
  ['Look at my model House.ifc from the north', 'Look at a model', { path: 'House.ifc', side: 'north' }],
  ['look at A.pln with [{"zoom": 1.5}]', 'Look at a model', { path: 'A.pln', shots: '[{"zoom": 1.5}]' }],
  ['show me House.pln', 'Look at a model', { path: 'House.pln' }],
  ['ask me something', 'Ask me something', {}],
];

function understand(message: string) {
  for (const ability of abilities) {
    const wish = ability.understand(plainRequest(message));
    if (wish !== null) return { title: ability.title, wish };
  }
  return null;
}

test.each(understood)('understands: %s', (message, title, wish) => {
  const found = understand(message);
  expect(found?.title).toBe(title);
  if (title !== 'Ask me something') expect(found?.wish).toEqual(wish);
});

test('understands its own suggestions', () => {
  const files = ['/a/My House.pln', '/a/b/Site (2).ifc', 'C:\\a\\room list.csv'];
  const rest = ['/a/H.0001.rvt', '/a/H backup.pln', '/a/The whole house.pln', '/a/cube.obj'];
  expect(plainRequests([...rest, ...files])).toEqual(plainRequests(files));
  const titles = [...plainRequests(files), ...plainRequests([])].map((request) => understand(request)?.title);
  expect(titles).toEqual([
    'Ask the model',
    'Look at a model',
    'Read a file',
    'List the folder',
    'Write a file',
  ]);
});

test.each(abilities.map((ability) => [ability]))(
  'understands its own title, example and command: $title',
  (ability) => {
    expect(understand(ability.id.replaceAll('-', ' '))?.title).toBe(ability.title);
    expect(understand(ability.title)?.title).toBe(ability.title);
    expect(understand(ability.example)?.title).toBe(ability.title);
  },
);

test.each([
  'How thick should an oak door be?',
  'change the plan to fit in the garden',
  'write a letter to the mayor',
  'How many doors does a good house need?',
  'What walls are made of?',
  'Hello!',
])('doesn’t misunderstand requests that it can’t carry out: %s', (message) =>
  expect(understand(message)).toBeNull(),
);

test('the app has an icon for each ability', () => {
  expect(abilities.filter(({ icon }) => !COMMAND_ICONS.has(icon))).toEqual([]);
});
