import { expect, test, vi } from 'vitest';
import type { AppInfo } from '../../../shared/records/app';
import { fakeDolva } from '../../dev/fakeDolva';
import { fakeService, noConnection } from '../backend/fakeService';
import { registerMachine } from './registerMachine';

test.each([
  ['darwin', 1],
  ['linux', 0],
])('a computer with %s is registered %i times, and a failure is ignored', async (platform, times) => {
  // Only these fields are sent.
  const info = {
    machine_id: 'here',
    hostname: 'desk',
    platform,
    arch: 'arm64',
    app_version: '1',
  } as AppInfo;
  vi.stubGlobal('dolva', fakeDolva({ app: { info: async () => info } }).api);
  const service = fakeService({ 'POST /machines': noConnection });
  await registerMachine();
  expect(service.requests.map(({ body }) => body)).toEqual(Array(times).fill(info));
});
