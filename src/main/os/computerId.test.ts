import { expect, test } from 'vitest';
import { readComputerId } from './computerId';
import type { ProcessResult } from './process';

const MACHINE_ID = 'a'.repeat(32);

test.each([
  ['darwin', '      "IOPlatformUUID" = "1-2"\n', ''],
  ['win32', '\r\n    MachineGuid    REG_SZ    1-2\r\n', 'ERROR'],
  ['linux', `${MACHINE_ID}\n`, 'uninitialized\n'],
] as const)('on %s, the system’s id tells computers apart', async (platform, known, unknown) => {
  const read = (stdout: string) => readComputerId(platform, async () => ({ stdout }) as ProcessResult);
  expect(await read(known)).toMatch(/^[\da-f]{64}$/);
  expect(await read(known.replace(/1-2|aaaa/, 'bbbb'))).not.toBe(await read(known));
  expect(await read(unknown)).toBeNull();
});
