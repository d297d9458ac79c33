import { mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { posixTest } from '../../shell/testing/systems';
import { readComputerId } from './computerId';
import type { ProcessResult, RunProcess } from './process';

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'dolva-computer-'));
});
afterEach(() => rmSync(root, { recursive: true }));

const printing =
  (stdoutOf: (args: string) => string | null): RunProcess =>
  async ({ args = [] }) => {
    const stdout = stdoutOf(args.join(' '));
    return { stdout: stdout ?? '', timed_out: stdout === null } as ProcessResult;
  };

posixTest('on Linux, the system’s id and the disk tell computers apart', async () => {
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
  };
  const read = () =>
    readComputerId({ platform: 'linux', runProcess: printing(() => ''), dataFolder: root, root });
  expect(await read()).toBeNull();
  write('etc/machine-id', 'uninitialized\n');
  expect(await read()).toBeNull();
  write('etc/machine-id', `${'a'.repeat(32)}\n`);
  const ids = [await read()];

  // The data is on an encrypted partition.
  const { dev } = statSync(root);
  const numbers = `${(dev >> 8) & 0xfff}:${(dev & 0xff) | ((dev >> 12) & 0xfff00)}`;
  write('sys/devices/disk/part/partition', '2\n');
  write('sys/devices/disk/device/serial', 'S1 \n');
  mkdirSync(join(root, 'sys/devices/encrypted/slaves'), { recursive: true });
  symlinkSync('../../disk/part', join(root, 'sys/devices/encrypted/slaves/part'));
  mkdirSync(join(root, 'sys/dev/block'), { recursive: true });
  symlinkSync('../../devices/encrypted', join(root, 'sys/dev/block', numbers));
  ids.push(await read());
  expect(await read()).toBe(ids[1]);
  write('sys/devices/disk/device/serial', 'S2\n');
  ids.push(await read());
  write('etc/machine-id', `${'b'.repeat(32)}\n`);
  ids.push(await read());
  expect(new Set(ids).size).toBe(4);
  expect(ids.join()).not.toContain('aaaa');
});

test('on Windows, the system’s id and the one in the firmware tell computers apart', async () => {
  const idOf = (guid: string, firmware: string | null) => {
    const runProcess = printing((args) => {
      if (args.includes('MachineGuid')) return `\r\n    MachineGuid    REG_SZ    ${guid}\r\n`;
      return firmware && `\r\n    SMBiosData    REG_BINARY    ${firmware}\r\n`;
    });
    return readComputerId({ platform: 'win32', runProcess, dataFolder: root });
  };
  const bios = '00050000ac010000' + '0005000041420000'; // Header, and a first table with the text "AB".
  const system = (id: string, later: string) => `${bios}011b010001020304${id.repeat(16)}060506${later}0000`;
  const first = await idOf('guid', system('a1', '41'));
  expect(await idOf('guid', system('a1', '42'))).toBe(first);
  expect(await idOf('guid', system('b2', '41'))).not.toBe(first);
  expect(await idOf('other', system('a1', '41'))).not.toBe(first);
  expect(await idOf('guid', 'ff')).not.toBeNull();
  expect(await idOf('guid', null)).toBeNull();
  expect(await idOf('', system('a1', '41'))).toBeNull();
});

test('on macOS, the system’s id is that of the hardware', async () => {
  const read = (printed: string) =>
    readComputerId({ platform: 'darwin', runProcess: printing(() => printed), dataFolder: root });
  expect(await read('      "IOPlatformUUID" = "1-2"\n')).toMatch(/^[\da-f]{64}$/);
  expect(await read('')).toBeNull();
});
