import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { OLDEST_ARCHICAD } from '../../../shared/cad/archicad/plugin';
import { readRegistry } from '../../../shell/registry';
import { findMacApps } from '../../os/macApps';
import { errorOutputOf, type RunProcess } from '../../os/process';
import { startDetached } from '../../os/startDetached';
import type { ArchicadFacts } from '../facts';
import { projectFileVersion } from './projectVersion';

export interface ArchicadInstall {
  readonly version: number;
  readonly program: string;
}

export interface ArchicadVersionCheck {
  /** The installed Archicad that would open the file. */
  readonly archicad: ArchicadInstall | null;
  readonly fileVersion: number | null;
  /** The reason why no installed Archicad can open the file, as a message for the user. */
  readonly problem: string | null;
  readonly several: boolean;
}

const LIST_MS = 10_000;
const OPEN_MS = 30_000;
const WINDOWS_PROGRAM = 'Archicad.exe';
const UNINSTALL_KEYS = ['SOFTWARE', 'SOFTWARE\\WOW6432Node'].map(
  (software) => `HKLM\\${software}\\Microsoft\\Windows\\CurrentVersion\\Uninstall`,
);

type Machine = Pick<ArchicadFacts, 'platform' | 'env' | 'runProcess'>;

const NAME = /^archicad\s+(\d+)/i;

interface ArchicadFolder {
  readonly version: number;
  readonly folder: string;
}

/** Returns the folders of all installed versions of Archicad. Those in the default location come first. */
export async function archicadFolders(machine: Machine): Promise<readonly ArchicadFolder[]> {
  const { platform, env, runProcess } = machine;
  if (platform === 'darwin') {
    const apps = findMacApps(runProcess, "kMDItemFSName == 'Archicad *.app'c");
    return [...(await foldersOfMaker('/Applications')), ...(await apps).flatMap(folderOfMacApp)];
  }
  if (platform !== 'win32') return [];
  const usual = [env.ProgramFiles, env['ProgramFiles(x86)']].flatMap((root) => root || []);
  const found = await Promise.all([...usual.map(foldersOfMaker), registeredFolders(runProcess)]);
  return found.flat();
}

async function foldersOfMaker(root: string): Promise<readonly ArchicadFolder[]> {
  const maker = join(root, 'Graphisoft');
  const names = await readdir(maker).catch(() => []);
  return names.flatMap((name) => {
    const version = NAME.exec(name)?.[1];
    return version ? [{ version: Number(version), folder: join(maker, name) }] : [];
  });
}

/**
 * Returns nothing for other apps, such as the installer: only the program has the same name as its folder.
 */
function folderOfMacApp(path: string): readonly ArchicadFolder[] {
  const folder = dirname(path);
  const version = NAME.exec(basename(folder))?.[1];
  const isProgram = basename(path) === `${basename(folder)}.app`;
  return version && isProgram ? [{ version: Number(version), folder }] : [];
}

/** Finds versions of Archicad on other disks by their uninstall entries in the registry. */
async function registeredFolders(runProcess: RunProcess): Promise<readonly ArchicadFolder[]> {
  const entries = await Promise.all(UNINSTALL_KEYS.map((key) => readRegistry(runProcess, key)));
  return entries.flat().flatMap((entry) => {
    const version = NAME.exec(entry.get('DisplayName') ?? '')?.[1];
    if (!version) return [];
    const candidates = ['InstallLocation', 'DisplayIcon', 'UninstallString'].flatMap((name) => {
      const path = /^"?([^",]+)/.exec(entry.get(name) ?? '')?.[1];
      // The uninstaller is in a subfolder of the program's folder.
      return path ? [path, dirname(path), dirname(dirname(path))] : [];
    });
    const folder = candidates.find((candidate) => existsSync(join(candidate, WINDOWS_PROGRAM)));
    return folder ? [{ version: Number(version), folder }] : [];
  });
}

export const archicadProgram = ({ platform }: Pick<Machine, 'platform'>, folder: string): string =>
  join(folder, platform === 'win32' ? WINDOWS_PROGRAM : `${basename(folder)}.app`);

/**
 * Returns the installed versions of Archicad, the oldest first. Versions that are too old for Dolva's add-on are left
 * out, but not those that are too new.
 */
export async function installedArchicads(machine: Machine): Promise<readonly ArchicadInstall[]> {
  const installs = new Map<number, ArchicadInstall>();
  for (const { version, folder } of await archicadFolders(machine)) {
    const program = archicadProgram(machine, folder);
    if (version >= OLDEST_ARCHICAD && !installs.has(version) && existsSync(program)) {
      installs.set(version, { version, program });
    }
  }
  return [...installs.values()].sort((a, b) => a.version - b.version);
}

/**
 * Picks the Archicad in which a project is opened. This is the oldest version that can read it, because older
 * versions can't open a project that was saved in a newer one.
 */
export async function archicadVersionCheck(
  machine: Machine,
  path: string,
  knownVersion: number | null,
): Promise<ArchicadVersionCheck> {
  const fileVersion = knownVersion ?? (await projectFileVersion(path));
  const installs = await installedArchicads(machine);
  const newest = installs.at(-1) ?? null;
  const archicad =
    fileVersion === null ? newest : (installs.find(({ version }) => version >= fileVersion) ?? null);
  const problem =
    newest && !archicad
      ? `${basename(path)} was saved in Archicad ${fileVersion}, and the newest Archicad on this computer is ${newest.version}. Archicad cannot open a project saved in a newer version: install Archicad ${fileVersion} to open it.`
      : null;
  return { archicad, fileVersion, problem, several: installs.length > 1 };
}

export interface LaunchOptions {
  readonly foreground?: boolean;
  /** Whether a new instance is started while another Archicad is running. Only macOS supports this. */
  readonly separateInstance?: boolean;
}

/** Starts Archicad with the project. Returns null if that succeeded, otherwise the reason. */
export async function launchArchicad(
  { platform, runProcess, openWithSystem }: ArchicadFacts,
  path: string,
  { archicad, several }: ArchicadVersionCheck,
  { foreground = false, separateInstance = false }: LaunchOptions = {},
): Promise<string | null> {
  // An absolute path can't be mistaken for an option.
  const file = resolve(path);
  if (platform === 'darwin') {
    const args = [
      ...(foreground ? [] : ['-g']),
      ...(separateInstance ? ['-n'] : []),
      ...(archicad ? ['-a', archicad.program] : []),
      file,
    ];
    const result = await runProcess({ file: '/usr/bin/open', args, timeoutMs: OPEN_MS });
    if (result.exit_code === 0) return null;
    const lines = errorOutputOf(result).split(/\s*\n\s*/);
    return lines.slice(-3).join(' · ') || `open exited with code ${result.exit_code}`;
  }
  if (platform === 'win32' && several && archicad) return startDetached(archicad.program, [file]);
  return (await openWithSystem(file)) || null;
}

export interface ArchicadProcesses {
  readonly running: boolean;
  /** Null if the system could not list the processes. */
  readonly pids: readonly number[] | null;
}

/** Finds the processes of Archicad, including instances that don't respond yet. */
export async function archicadProcessScan({
  platform,
  runProcess,
}: Pick<ArchicadFacts, 'platform' | 'runProcess'>): Promise<ArchicadProcesses> {
  const { exit_code, stdout } = await runProcess(
    platform === 'win32'
      ? {
          file: 'tasklist',
          args: ['/FI', 'IMAGENAME eq ARCHICAD.EXE', '/FO', 'CSV', '/NH'],
          timeoutMs: LIST_MS,
        }
      : { file: '/bin/ps', args: ['-axww', '-o', 'pid=,comm='], timeoutMs: LIST_MS },
  );
  if (exit_code !== 0) return { running: false, pids: null };
  const pids = stdout.split('\n').flatMap((line) => {
    const pid = (platform === 'win32' ? WINDOWS_TASK : MAC_PROCESS).exec(line)?.[1];
    return pid && !line.includes('Installer.app/') ? [Number(pid)] : [];
  });
  const running = pids.length > 0 || (platform === 'win32' && /archicad/i.test(stdout));
  return { running, pids: running && pids.length === 0 ? null : pids };
}

const WINDOWS_TASK = /^"archicad\.exe","(\d+)"/i;
const MAC_PROCESS = /^\s*(\d+)\s.*\/Archicad[^/]*\.app\/Contents\/MacOS\/Archicad\s*$/i;
