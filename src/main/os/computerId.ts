import { sha256Of } from '../../node/sha256';
import type { RunProcess } from './process';

const QUERY_MS = 5000;

/** Commands that print the id of the system, with a pattern that finds it. */
const QUERIES: Partial<
  Record<NodeJS.Platform, readonly [file: string, args: readonly string[], id: RegExp]>
> = {
  darwin: ['/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], /"IOPlatformUUID" = "([^"]+)"/],
  win32: [
    'reg',
    ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'],
    /\sREG_SZ\s+(\S+)/,
  ],
  linux: ['cat', ['/etc/machine-id'], /^([\da-f]{32})$/m],
};

/**
 * Returns a text that differs between computers, or null if the system's id can't be read. The text is a hash, because
 * the system's id must not leave the computer.
 */
export async function readComputerId(
  platform: NodeJS.Platform,
  runProcess: RunProcess,
): Promise<string | null> {
  const query = QUERIES[platform];
  if (!query) return null;
  const [file, args, pattern] = query;
  const printed = await runProcess({ file, args, timeoutMs: QUERY_MS }).catch(() => null);
  const id = pattern.exec(printed?.stdout ?? '')?.[1];
  return id ? sha256Of(`dolva\n${id}`) : null;
}
