import { expect, test } from 'vitest';
import { TOOL_WORDS } from '../../../../main/agent/tools/functionTools';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import type { ToolStep } from '../../client/runTypes';
import { tool } from '../gallery/sampleSteps';
import { groupPhrase } from './groupPhrase';
import { toolPhrase } from './toolPhrase';
import { toolCategory } from './toolSteps';

AppInfoStore.setState({ tools: new Map(Object.entries(TOOL_WORDS)) });

type Fields = Partial<ToolStep> & { readonly name?: string };

test.each<[string, string | null, Fields, string, string]>([
  ['shell_call', 'ls', {}, 'Running command', 'Ran command'],
  [
    'web_search',
    null,
    { label: 'Searching the web: T30 doors' },
    'Searching the web for “T30 doors”',
    'Searched the web for “T30 doors”',
  ],
  ['web_search', null, { label: 'Searching the web' }, 'Searching the web', 'Searched the web'],
  [
    'get_scripts',
    null,
    { label: 'Loading scripts: rhino' },
    'Loading scripts for “rhino”',
    'Loaded scripts for “rhino”',
  ],
  ['read_skill', null, { label: 'Reading skill: doors' }, 'Read skill doors', 'Read skill doors'],
  ['message_peer', null, { label: 'Messaging Planner' }, 'Messaging Planner', 'Messaged Planner'],
  ['wait_for_peer', null, { label: 'Waiting for' }, 'Waiting for a peer', 'Waited for a peer'],
  ['view_image', null, { label: 'A picture' }, 'A picture', 'A picture'],
  ['view_image', 'C:\\shots\\north.png', {}, 'Viewing “north.png”', 'Viewed “north.png”'],
  ['look_at_model', '\n  /m/House.ifc\nstorey 1', {}, 'Looking at “House.ifc”', 'Looked at “House.ifc”'],
  ['model_query', 'House.pln', {}, 'Looking through “House.pln”', 'Looked through “House.pln”'],
  [
    'model_query',
    `{"sql":"SELECT * FROM elements WHERE type = 'Door' AND name LIKE '%fire%'"}`,
    {},
    'Looking through the model for “Door, fire”',
    'Looked through the model for “Door, fire”',
  ],
  [
    'model_query',
    'doors',
    {},
    'Looking through the model for “doors”',
    'Looked through the model for “doors”',
  ],
  [
    'model_get',
    '{"model":"House","ids":["1"]}',
    {},
    'Reading elements of “House”',
    'Read elements of “House”',
  ],
  ['model_get', '{"ids":["1"]}', {}, 'Reading elements of the model', 'Read elements of the model'],
  [
    'native_test',
    null,
    { label: 'Running in the app: Archicad' },
    'Running in the app: Archicad',
    'Ran in the app: Archicad',
  ],
  ['native_test', null, { label: 'Test' }, 'Running in the app: Rhino', 'Ran in the app: Rhino'],
  [
    'apply_patch_call',
    null,
    { label: 'Deleting /p/old plan.txt' },
    'Deleting old plan.txt',
    'Deleted old plan.txt',
  ],
  ['apply_patch_call', null, {}, 'Editing file', 'Edited file'],
  ['function', '/p/plans', { name: 'list_dir' }, 'Listing /p/plans', 'Listed /p/plans'],
  ['function', null, { name: 'read_file' }, 'Read file', 'Read file'],
  ['function', null, { label: 'Calling  make_plan now' }, 'Calling make_plan', 'Called make_plan'],
  [
    'function',
    null,
    { label: 'list_windows', exec_kind: 'function' },
    'Looking for open windows',
    'Looked for open windows',
  ],
  ['function', null, { label: 'Some words' }, 'Some words', 'Some words'],
  ['new_kind', 'x', { label: 'Something new' }, 'Something new', 'Something new'],
])('%s %j %j', (kind, detail, fields, running, finished) => {
  expect(toolPhrase(tool(kind, detail, { ...fields, status: 'running' }))).toBe(running);
  expect(toolPhrase(tool(kind, detail, { ...fields, status: 'error' }))).toBe(finished);
});

test('a group describes what is running, and later what was done', () => {
  const read = [tool('function', 'a', { name: 'read_file' }), tool('function', 'b', { name: 'read_file' })];
  const command = tool('shell_call', 'ls');
  expect(groupPhrase([{ ...command, status: 'running' }, ...read])).toBe('Running commands, reading files');
  expect(groupPhrase([command, ...read])).toBe('Ran a command, read files');
  expect(groupPhrase([command, command])).toBe('Ran commands');
});

test('a function is categorized by what it does', () => {
  const categoryOf = (name: string) => toolCategory(tool('function', null, { name }));
  expect(['list_windows', 'run_powershell', 'look_at_model', 'make_plan'].map(categoryOf)).toEqual([
    'computer',
    'command',
    'model',
    'tool',
  ]);
});
