import { afterEach, beforeEach, expect, test } from 'vitest';
import { tapirCall } from '../../main/archicad/bridge';
import { type ArchicadSimulator, startArchicadSimulator } from '../archicad/startArchicadSimulator';

let simulator: ArchicadSimulator;
beforeEach(async () => {
  simulator = await startArchicadSimulator({ port: 0 });
});
afterEach(() => simulator.stop());

const ask = () => tapirCall(simulator.port, 'GetStories', {}, 200);

test.each([
  ['fail', { code: 4001, message: 'Waits for user input' }, 'user_input'],
  ['cut', {}, 'unreachable'],
  ['stall', {}, 'timeout'],
  ['delay', { ms: 1000, times: 1 }, 'timeout'],
])('%s affects only the request that it was planned for', async (action, fields, code) => {
  simulator.act(action, { command: 'GetStories', after: 1, ...fields });
  await ask();
  await tapirCall(simulator.port, 'GetAddOnVersion');
  await expect(ask()).rejects.toMatchObject({ code });
  expect(await ask()).toMatchObject({ actStory: 0 });
});
