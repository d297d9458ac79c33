import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { archicadWaitOf, floorPlanGuids, officialCall, tapirCall } from './bridge';
import { answerAsArchicad, done, refused } from './testing/answerAsArchicad';

test.each<[string, unknown, object]>([
  ['without a project', refused(4001, 'There is No Open Project'), { code: 'no_project' }],
  ['with a dialog', refused(4001, 'It has a modal dialog'), { code: 'user_input', archicadCode: 4001 }],
  ['without the add-on', refused(4010, 'Unknown'), { code: 'not_registered' }],
  ['that refuses', refused(7), { code: 'command_failed', message: 'Do: Archicad refused the command' }],
  [
    'whose add-on refuses',
    done({ error: { code: 3 } }),
    {
      code: 'command_failed',
      message: 'Do: the Archicad plugin refused the command',
      archicadCode: 3,
      detail: { error: { code: 3 } },
    },
  ],
])('the error code tells about an Archicad %s', async (_case, reply, error) => {
  const port = await answerAsArchicad(() => reply);
  await expect(tapirCall(port, 'Do')).rejects.toMatchObject({ name: 'ArchicadBridgeError', ...error });
});

test('a timeout differs from an Archicad that isn’t running', async () => {
  const silent = createServer(() => {});
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const { port: silentPort } = silent.address() as AddressInfo;
  await expect(officialCall(silentPort, 'Do', {}, 40)).rejects.toMatchObject({ code: 'timeout' });
  silent.closeAllConnections();
  await new Promise((resolve) => silent.close(resolve));
  await expect(officialCall(silentPort, 'Do')).rejects.toMatchObject({ code: 'unreachable' });
});

test('quotes a response that isn’t JSON', async () => {
  const port = await answerAsArchicad(() => new Error('Out of memory'));
  await expect(officialCall(port, 'Do')).rejects.toMatchObject({
    code: 'unreachable',
    reason: 'Archicad sent an unreadable response (status 200): Error: Out of memory',
  });
});

test('GUIDs are always upper case, however Archicad spells them', async () => {
  const lower = '0f113c0f-5767-4d55-a8ec-816e409e25d2';
  const upper = '0F113C0F-5767-4D55-A8EC-816E409E25D2';
  const port = await answerAsArchicad(() =>
    done({ wall: { guid: upper }, door: { owner: { guid: lower }, name: lower } }),
  );
  expect(await tapirCall(port, 'Do')).toEqual({
    wall: { guid: upper },
    door: { owner: { guid: upper }, name: lower },
  });
});

test.each([
  ['API cannot run (modal dialog: “Save As”).', { reason: 'dialog', dialog: 'Save As' }],
  ['A modal dialog waits for user input', { reason: 'input', dialog: null }],
  [undefined, { reason: 'dialog', dialog: null }],
])('%s', (message, wait) => {
  expect(archicadWaitOf(message)).toEqual(wait);
});

test('an older add-on lists the floor plan only while it is the active window', async () => {
  let window = 'FloorPlan';
  const port = await answerAsArchicad((command, parameters) => {
    if (command === 'GetCurrentWindowType') return done({ currentWindowType: window });
    return Object.keys(parameters as object).length > 0
      ? done({ elements: [], executionResultForDatabases: [{ success: false }] })
      : done({ elements: [{ elementId: { guid: 'ABC' } }, { elementId: null }] });
  });
  expect(await floorPlanGuids(port)).toEqual(['ABC']);
  window = 'Section';
  await expect(floorPlanGuids(port)).rejects.toThrow(/^GetAllElements: the floor plan can be listed only/);
});
