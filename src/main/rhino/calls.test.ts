import { expect, test } from 'vitest';
import { BridgeError } from '../cad/requests/bridgeRequest';
import { mapRhinoError } from './calls';

test.each([
  ['command_running', { prompt: 'Next point' }, { status: 'command_running', prompt: 'Next point' }],
  ['dialog', null, { status: 'dialog', message: expect.stringContaining('Close it') }],
  ['busy', null, { status: 'dialog', message: expect.stringContaining('Rhino is busy') }],
  ['unreachable', null, { status: 'offline' }],
  ['undo_unavailable', null, { status: 'rejected', code: 'undo_unavailable' }],
  ['timeout', null, { status: 'failed', code: 'timeout' }],
  ['unauthorized', null, { status: 'rejected', message: expect.stringContaining('Restart Rhino') }],
])('the viewer gets a usable result when Rhino reports %s', (code, detail, expected) => {
  expect(mapRhinoError(new BridgeError(code, 0, 'No', detail))).toMatchObject({
    message: 'No',
    ...expected,
  });
});
