import { expect, test, vi } from 'vitest';
import type { ArchicadUiRequest } from '../../shared/cad/archicad/link';
import { createArchicadCalls } from './calls';
import { createArchicadInstances } from './instances';
import { answerAsArchicad, answered, done, refused } from './testing/answerAsArchicad';
import { testFacts } from './testing/facts';

const PATH = '/home/ada/House.pln';
const A = { elementId: { guid: 'A' } };
const B = { elementId: { guid: 'B' } };

/** Simulates an Archicad that has the project open but lacks some commands. */
async function archicad(...missing: readonly string[]) {
  const asked: [command: string, parameters: unknown][] = [];
  const port = await answerAsArchicad((command, parameters) => {
    if (command === 'GetProjectInfo') return done({ projectPath: '/home/ada/House.pln' });
    if (command === 'GetAddOnVersion') return done({ version: '1.7.4' });
    if (command !== 'API.GetProductInfo') asked.push([command, parameters]);
    if (missing.includes(command)) return refused(4010, 'Unknown');
    if (command === 'GetSelectedElements') return done({ selectedElements: [A] });
    return command.startsWith('API.') ? answered({ official: true }) : done({ from: command });
  });
  return { asked, port, ...createArchicadCalls(createArchicadInstances(testFacts(), [port])) };
}

test.each([
  ['GetStories', true],
  ['FilterElements', true],
  ['IsAddOnCommandAvailable', true],
  ['IsAddOnCommandAvailableNow', false],
  ['SetStories', false],
  ['ForgetStories', false],
])('accepts %s as a read: %s', async (command, isRead) => {
  const { asked, archicadReadCall } = await archicad();
  const answer = await archicadReadCall({ path: PATH, command, parameters: { a: 1 } });
  expect(asked).toEqual(isRead ? [[command, { a: 1 }]] : []);
  expect(answer).toEqual(
    isRead
      ? { ok: true, result: { from: command } }
      : { ok: false, code: 'refused', message: `${command} is not a read; edits go through the editor.` },
  );
});

test('limits the timeout of reads to a valid range', async () => {
  const { archicadReadCall } = await archicad();
  const timers = vi.spyOn(globalThis, 'setTimeout');
  for (const [timeoutMs, limit] of [
    [500, 1000],
    [600_000, 180_000],
    [undefined, 30_000],
  ]) {
    const request = { path: PATH, command: 'GetLayers', official: true, ...(timeoutMs && { timeoutMs }) };
    expect(await archicadReadCall(request)).toEqual({ ok: true, result: { official: true } });
    expect(timers.mock.lastCall?.[1]).toBe(limit);
  }
});

test('returns failures instead of throwing', async () => {
  const { archicadReadCall, archicadUiCall } = await archicad('GetLines');
  expect(await archicadReadCall({ path: PATH, command: 'GetLines' })).toEqual({
    ok: false,
    code: 'not_registered',
    message: 'GetLines: Unknown',
  });
  expect(await archicadUiCall('/elsewhere/House.pln', { route: 'zoom' })).toEqual({
    ok: false,
    code: 'offline',
    message: 'The project is not open in Archicad.',
  });
});

type Asked = readonly [command: string, parameters: object];
const SELECTED: Asked = ['GetSelectedElements', {}];
const change = (parameters: object): Asked => ['ChangeSelectionOfElements', parameters];
const ground: Asked = ['ChangeWindow', { windowType: 'FloorPlan', storyIndex: 0 }];

test.each<[ArchicadUiRequest, readonly Asked[]]>([
  [
    { route: 'select', body: { guids: ['B'] } },
    [SELECTED, change({ removeElementsFromSelection: [A] }), change({ addElementsToSelection: [B] })],
  ],
  [{ route: 'select', body: { guids: ['B'], add: true } }, [change({ addElementsToSelection: [B] })]],
  [{ route: 'deselect', body: { guids: ['B'] } }, [change({ removeElementsFromSelection: [B] })]],
  [{ route: 'deselect' }, [['DeselectAll', {}], SELECTED, change({ removeElementsFromSelection: [A] })]],
  [
    { route: 'zoom', body: { guids: ['B'] } },
    [
      ['ZoomToElements', { elements: [B] }],
      ['FitInWindow', { elements: [B] }],
    ],
  ],
  [{ route: 'activate_story' }, [ground]],
  [{ route: 'pen_set', body: { name: 'Print' } }, [['SetCurrentPenTable', { name: 'Print' }]]],
  [
    { route: 'pen_set', body: { name: 'Print', attributeId: 'P', storyIndex: 0 } },
    [ground, ['SetCurrentPenTable', { attributeId: { guid: 'P' } }]],
  ],
  [
    { route: 'design_option_combination', body: { attributeId: 'main-model-only' } },
    [['SetDesignOptionCombinationOfWindow', { mainModelOnly: true }]],
  ],
  [{ route: 'suspend_groups' }, [['SetSuspendGroupsMode', { suspendGroups: false }]]],
  // A page may be newer than the core, and use a route that doesn't exist here.
  [{ route: 'toString' as 'zoom' }, []],
])('%j', async (request, commands) => {
  const { asked, archicadUiCall } = await archicad('DeselectAll', 'ZoomToElements');
  const last = commands.at(-1)?.[0];
  expect(await archicadUiCall(PATH, request)).toEqual({ ok: true, ...(last && { result: { from: last } }) });
  expect(asked).toEqual(commands);
});
