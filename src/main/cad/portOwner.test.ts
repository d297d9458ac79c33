import type { AddressInfo } from 'node:net';
import { createServer } from 'node:net';
import { expect, test } from 'vitest';
import { ended, recordPrograms } from '../os/testing/recordPrograms';
import { isOwnOnLinux, PortOwners } from './portOwner';

const HEAD =
  '  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode';
const line = (port: number, state: string, uid: number, address = '0100007F') =>
  `   0: ${address}:${port.toString(16).toUpperCase()} 00000000:0000 ${state} 00000000:00000000 00:00000000 00000000  ${uid}        0 1`;

test.each([
  ['the user’s own program', [line(48884, '0A', 1000)], true],
  ['a stranger’s program', [line(48884, '0A', 1001)], false],
  ['a stranger’s program on ::', [line(48884, '0A', 1001, '0'.repeat(32))], false],
  [
    'a stranger’s program on ::ffff:127.0.0.1',
    [line(48884, '0A', 1001, '0000000000000000FFFF00000100007F')],
    false,
  ],
  ['a program that is not asked, on ::1', [line(48884, '0A', 1001, `${'0'.repeat(24)}01000000`)], null],
  ['nobody who listens there', [line(48884, '01', 1001), line(48885, '0A', 1001)], null],
])('Linux tells of %s', (_who, lines, isOwn) => {
  expect(isOwnOnLinux([HEAD, ...lines].join('\n'), 48884, 1000)).toBe(isOwn);
});

const NETSTAT = [
  '  Proto  Lokale Adresse         Remoteadresse          Status           PID',
  '  TCP    127.0.0.1:48884        127.0.0.1:50000        HERGESTELLT      9',
  '  TCP    [::]:48884             [::]:0                 ABHÖREN          8',
  '  TCP    127.0.0.1:48884        0.0.0.0:0              ABHÖREN          4711',
  '  TCP    [::1]:48885            [::]:0                 ABHÖREN          4711',
  '  TCP    [::]:48885             [::]:0                 ABHÖREN          8',
  '  UDP    [::]:48885             *:*                                     4711',
].join('\r\n');

test.each([
  ['"Revit.exe","4711","Console","1","900,000 K"', true],
  ['INFO: No tasks are running which match the specified criteria.', false],
])('Windows tells it by the list of the user’s own programs: %s', async (tasks, isOwn) => {
  const { runProcess, calls } = recordPrograms((line) => ended(line.startsWith('netstat') ? NETSTAT : tasks));
  const env = { USERDOMAIN: 'OFFICE', USERNAME: 'ada' };
  expect(await new PortOwners({ platform: 'win32', env, runProcess }).isOwn(48884)).toBe(isOwn);
  expect(calls.at(-1)).toContain('USERNAME eq OFFICE');
  expect(await new PortOwners({ platform: 'win32', env, runProcess }).isOwn(48885)).toBe(false);
  expect(calls.at(-1)).toContain('PID eq 8');
});

test.each(['127.0.0.1', '::'])('a port of this very program is its own: %s', async (address) => {
  const server = createServer().listen(0, address);
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  const { runProcess } = recordPrograms(() => ended(''));
  const { platform, env } = process;
  const owners = new PortOwners({ platform, env, runProcess });
  expect(await owners.isOwn(port)).toBe(true);
  server.close();
});
