import { existsSync } from 'node:fs';
import { open, readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { reasonOf } from '../../../node/reasonOf';
import { readRegistry } from '../../../shell/registry';
import { startDetached } from '../../os/startDetached';
import type { RevitFacts } from '../facts';

const PROGRAM_MS = 10_000;
/**
 * Number of bytes to search for the version of Revit that saved a document. It is near the start of the file.
 */
const YEAR_BYTES = 4 * 1024 * 1024;

export interface RevitInstall {
  readonly year: number;
  /** Path of `Revit.exe`. */
  readonly path: string;
}

type Machine = Pick<RevitFacts, 'platform' | 'env' | 'runProcess'>;

/**
 * Returns the year of the Revit that saved a document, or null if the file doesn't name it. Throws if the
 * file can't be read: a newer Revit would convert the document, which can't be undone.
 */
export async function revitYearOfFile(path: string): Promise<number | null> {
  const file = await open(path);
  try {
    const bytes = Buffer.alloc(YEAR_BYTES);
    const { bytesRead } = await file.read(bytes, 0, YEAR_BYTES, 0);
    const begin = bytes.subarray(0, bytesRead);
    const mark = Buffer.from('Format: ', 'utf16le');
    for (let at = begin.indexOf(mark); at >= 0; at = begin.indexOf(mark, at + 2)) {
      const year = begin.toString('utf16le', at + mark.length, at + mark.length + 8);
      if (/^20\d\d$/.test(year)) return Number(year);
    }
    return null;
  } finally {
    await file.close();
  }
}

/** Returns the installed versions of Revit, newest first. */
export async function listRevitInstalls({ env }: Pick<Machine, 'env'>): Promise<readonly RevitInstall[]> {
  const roots = new Set([env.ProgramFiles, env.ProgramW6432].flatMap((root) => root || []));
  const installs = new Map<string, RevitInstall>();
  for (const root of roots) {
    const folder = join(root, 'Autodesk');
    for (const name of await readdir(folder).catch(() => [])) {
      const year = /^revit (20\d\d)$/i.exec(name)?.[1];
      const path = join(folder, name, 'Revit.exe');
      const key = path.toLowerCase();
      if (year && existsSync(path) && !installs.has(key)) installs.set(key, { year: Number(year), path });
    }
  }
  return [...installs.values()].sort((a, b) => b.year - a.year);
}

/**
 * Returns the Revit that saved the document, because a newer one would convert it. Falls back to the newest
 * one.
 */
export async function revitExeFor(machine: Machine, path: string): Promise<RevitInstall | null> {
  const [year, installs] = await Promise.all([revitYearOfFile(path), listRevitInstalls(machine)]);
  const matching = year === null ? null : installs.find((install) => install.year === year);
  return matching ?? (year === null ? null : await registeredRevit(machine, year)) ?? installs[0] ?? null;
}

/** Looks up a Revit that was installed in an unusual folder. */
async function registeredRevit({ runProcess }: Machine, year: number): Promise<RevitInstall | null> {
  const entries = await readRegistry(runProcess, `HKLM\\SOFTWARE\\Autodesk\\Revit\\${year}`);
  const folders = entries.flatMap((entry) => entry.get('InstallationLocation') || []);
  const path = folders.map((folder) => join(folder, 'Revit.exe')).find(existsSync);
  return path ? { year, path } : null;
}

/** Starts Revit. Returns null, or the reason why it couldn't be started. */
export async function startRevit(machine: Machine, path: string, withFile = true): Promise<string | null> {
  if (machine.platform !== 'win32') return 'Revit runs on Windows only.';
  let install: RevitInstall | null;
  try {
    install = await revitExeFor(machine, path);
  } catch (error) {
    return `The file can’t be read now, so its version is unknown. ${reasonOf(error)}`;
  }
  return install
    ? startDetached(install.path, withFile ? [resolve(path)] : [])
    : 'Revit is not installed on this machine (no Revit.exe under Program Files\\Autodesk).';
}

/** Whether a Revit process exists, even if its bridge doesn't respond. */
export async function isRevitRunning({ platform, runProcess }: Machine): Promise<boolean> {
  if (platform !== 'win32') return false;
  const args = ['/FI', 'IMAGENAME eq Revit.exe', '/NH'];
  const { stdout } = await runProcess({ file: 'tasklist', args, timeoutMs: PROGRAM_MS });
  return /revit\.exe/i.test(stdout);
}
