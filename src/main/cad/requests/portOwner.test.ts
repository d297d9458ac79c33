import { expect, test } from 'vitest';
import { ended, recordPrograms } from '../../os/testing/recordPrograms';
import { PortOwners } from './portOwner';

const NETSTAT = [
  '  Proto  Lokale Adresse         Remoteadresse          Status           PID',
  '  TCP    127.0.0.1:48884        127.0.0.1:50000        HERGESTELLT      9',
  '  TCP    [::]:48884             [::]:0                 ABHÖREN          8',
  '  TCP    127.0.0.1:48884        0.0.0.0:0              ABHÖREN          4711',
  '  TCP    [::1]:48885            [::]:0                 ABHÖREN          4711',
  '  TCP    [::]:48885             [::]:0                 ABHÖREN          8',
  '  TCP    0.0.0.0:48886          0.0.0.0:0              ABHÖREN          4',
  '  UDP    [::]:48885             *:*                                     4711',
].join('\r\n');

const task = (user: string, session = 1) =>
  `"Revit.exe","4711","Console","${session}","900.000 K","Running","${user}","0:01:10","Haus – Autodesk"\r\n`;

test.each([
  ['the user’s own', 48884, task('OFFICE\\J\uFFFDrg M\uFFFDller'), true],
  ['another user’s', 48884, task('OFFICE\\eve'), false],
  ['the user’s own that runs as administrator', 48884, task('Nicht zutreffend'), true],
  ['another user’s whose name is hidden', 48884, task('Nicht zutreffend', 2), false],
  ['a program that has just ended', 48884, 'INFORMATION: Es werden keine Aufgaben ausgef\uFFFDhrt.', true],
  ['a port that Windows itself serves', 48886, task('NT-AUTORIT\uFFFDT\\SYSTEM'), true],
])('refuses only programs of other users on Windows: %s', async (_which, port, tasks, isOwn) => {
  const { runProcess, calls } = recordPrograms((line) => {
    if (line.startsWith('netstat')) return ended(NETSTAT);
    return ended(line.includes(`PID eq ${process.pid} `) ? task('OFFICE\\J\uFFFDrg M\uFFFDller') : tasks);
  });
  const env = { USERDOMAIN: 'OFFICE', USERNAME: 'Jörg Müller' };
  expect(await new PortOwners({ platform: 'win32', env, runProcess }).isOwn(port)).toBe(isOwn);
  expect(calls[1]).toEqual(port === 48884 ? expect.stringContaining('PID eq 4711') : undefined);
});

test.each([
  ['4711\n', 0, true],
  ['', 1, false],
  ['', 127, true],
])('checks the owner of a port on a Mac: %j, exit code %d', async (printed, code, isOwn) => {
  const { runProcess } = recordPrograms(() => ended(printed, '', code));
  expect(await new PortOwners({ platform: 'darwin', env: {}, runProcess }).isOwn(48884)).toBe(isOwn);
});
