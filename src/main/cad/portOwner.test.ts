import type { AddressInfo } from 'node:net';
import { createServer } from 'node:net';
import { expect, test } from 'vitest';
import { ended, recordPrograms } from '../os/testing/recordPrograms';
import { isOwnOnLinux, PortOwners } from './portOwner';

const HEAD =
  '  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode';
const line = (port: number, state: string, uid: number) =>
  `   0: 0100007F:${port.toString(16).toUpperCase()} 00000000:0000 ${state} 00000000:00000000 00:00000000 00000000  ${uid}        0 1`;

test.each([
  ['the user’s own program', [line(48884, '0A', 1000)], true],
  ['a stranger’s program', [line(48884, '0A', 1001)], false],
  ['nobody who listens there', [line(48884, '01', 1001), line(48885, '0A', 1001)], null],
])('Linux tells of %s', (_who, lines, isOwn) => {
  expect(isOwnOnLinux([HEAD, ...lines].join('\n'), 48884, 1000)).toBe(isOwn);
});

const NETSTAT = [
  '  Proto  Lokale Adresse         Remoteadresse          Status           PID',
  '  TCP    127.0.0.1:48884        127.0.0.1:50000        HERGESTELLT      9',
  '  TCP    127.0.0.1:48884        0.0.0.0:0              ABHÖREN          4711',
].join('\r\n');

test.each([
  ['"Revit.exe","4711","Console","1","900,000 K"', true],
  ['INFO: No tasks are running which match the specified criteria.', false],
])('Windows tells it by the list of the user’s own programs: %s', async (tasks, isOwn) => {
  const { runProcess, calls } = recordPrograms((line) => ended(line.startsWith('netstat') ? NETSTAT : tasks));
  const env = { USERDOMAIN: 'OFFICE', USERNAME: 'ada' };
  expect(await new PortOwners({ platform: 'win32', env, runProcess }).isOwn(48884)).toBe(isOwn);
  expect(calls.at(-1)).toContain('USERNAME eq OFFICE');
});

test('a port of this very program is its own', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  const { runProcess } = recordPrograms(() => ended(''));
  const { platform, env } = process;
  expect(await new PortOwners({ platform, env, runProcess }).isOwn(port)).toBe(true);
  server.close();
});
