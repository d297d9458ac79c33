import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sha256Of } from '../../node/sha256';
import type { RunProcess } from './process';

const QUERY_MS = 5000;
const WINDOWS_ID = ['HKLM\\SOFTWARE\\Microsoft\\Cryptography', 'MachineGuid'] as const;
const WINDOWS_FIRMWARE = ['HKLM\\SYSTEM\\CurrentControlSet\\Services\\mssmbios\\Data', 'SMBiosData'] as const;
/** Files in the folder of a disk that may contain its serial number, for each type of disk. */
const SERIAL_FILES = ['wwid', 'device/wwid', 'device/serial', 'device/cid', 'serial'];

export interface ComputerFacts {
  readonly platform: NodeJS.Platform;
  readonly runProcess: RunProcess;
  /** Folder whose disk counts as part of the computer on Linux. */
  readonly dataFolder: string;
  /** Root folder of the system. Tests replace it. */
  readonly root?: string;
}

/**
 * Returns a text that differs between computers, even if one has a copy of the other's disk. Returns null if
 * the system's id can't be read. The text is a hash, because the system's id must not leave the computer.
 */
export async function readComputerId(facts: ComputerFacts): Promise<string | null> {
  const parts = await partsOf(facts).catch(() => null);
  return parts && sha256Of(['dolva', ...parts].join('\n'));
}

/** Returns the system's id and, because a copied disk includes it, an id of the hardware if there is one. */
async function partsOf(facts: ComputerFacts): Promise<readonly string[] | null> {
  const { platform, runProcess, dataFolder, root = '/' } = facts;
  if (platform === 'darwin') {
    const args = ['-rd1', '-c', 'IOPlatformExpertDevice'];
    const { stdout } = await runProcess({ file: '/usr/sbin/ioreg', args, timeoutMs: QUERY_MS });
    const [, id] = /"IOPlatformUUID" = "([^"]+)"/.exec(stdout) ?? [];
    return id ? [id] : null;
  }
  if (platform === 'win32') {
    const query = async ([key, value]: readonly [string, string]) => {
      const args = ['query', key, '/v', value];
      const { stdout, timed_out } = await runProcess({ file: 'reg', args, timeoutMs: QUERY_MS });
      // Without the id of the hardware, the same computer would count as another one.
      if (timed_out) throw new Error('The registry did not respond.');
      return /\sREG_\w+\s+(\S+)/.exec(stdout)?.[1] ?? '';
    };
    const [id, firmware] = await Promise.all([query(WINDOWS_ID), query(WINDOWS_FIRMWARE)]);
    return id ? [id, firmwareIdIn(Buffer.from(firmware, 'hex'))] : null;
  }
  const id = (await readFile(join(root, 'etc/machine-id'), 'utf8')).trim();
  return /^[\da-f]{32}$/.test(id) ? [id, await diskSerial(dataFolder, root)] : null;
}

/**
 * Returns the id of the computer in the tables of its firmware (SMBIOS), or an empty text. They begin after a
 * header of 8 bytes. Each has its type, the length of its fixed part, and texts that end with two zeros. The
 * table of type 1 has the id at offset 8.
 */
function firmwareIdIn(data: Buffer): string {
  let start = 8;
  while (start + 4 <= data.length) {
    const length = data.readUInt8(start + 1);
    if (data[start] === 1 && length >= 24) return data.toString('hex', start + 8, start + 24);
    const end = data.indexOf('\0\0', start + length, 'latin1');
    if (end === -1 || length < 4) break;
    start = end + 2;
  }
  return '';
}

/** Returns the serial number of the disk that has a folder, or an empty text if there is no single disk. */
async function diskSerial(folder: string, root: string): Promise<string> {
  try {
    const { dev } = await stat(folder, { bigint: true });
    const major = ((dev >> 8n) & 0xfffn) | ((dev >> 32n) & ~0xfffn);
    const minor = (dev & 0xffn) | ((dev >> 12n) & ~0xffn);
    let disk = await realpath(join(root, `sys/dev/block/${major}:${minor}`));
    // An encrypted disk or a logical volume lies on others.
    for (let below = await slavesOf(disk); below.length > 0; below = await slavesOf(disk)) {
      if (below.length > 1) return '';
      disk = await realpath(join(disk, 'slaves', below[0] ?? ''));
    }
    // A partition lies in the folder of its disk.
    if (await readText(join(disk, 'partition'))) disk = dirname(disk);
    const serials = await Promise.all(SERIAL_FILES.map((name) => readText(join(disk, name))));
    return serials.find(Boolean) ?? '';
  } catch {
    return '';
  }
}

const slavesOf = (disk: string) => readdir(join(disk, 'slaves')).catch((): string[] => []);
const readText = (path: string) =>
  readFile(path, 'utf8').then(
    (text) => text.trim(),
    () => '',
  );
