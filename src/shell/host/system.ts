import { execFile, spawn } from 'node:child_process';
import { dirname, isAbsolute } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { parsedJson } from '../../shared/parsedJson';
import { textOr } from '../../shared/read';
import { answersWithin, FILE_UNREACHABLE } from '../answering';
import { kindAt } from '../kindAt';
import { powerShellData, powerShellRun, withPlainError } from '../powerShell';
import type { ShellSystem } from '../shell';

export interface SystemProgram {
  readonly file: string;
  readonly args: readonly string[];
  readonly stdin?: string;
}

export interface SystemProgramEnd {
  /** Null if the program succeeded, or else the reason for its failure. */
  readonly failure: string | null;
  readonly stdout: string;
}

/** Runs a program and resolves when it has ended. */
export type RunSystemProgram = (program: SystemProgram) => Promise<SystemProgramEnd>;

/**
 * Time in ms after which opening a file counts as successful. Some openers keep running as long as the
 * program that they have started.
 */
const OPENER_MS = 5000;
/** Maximum number of files in a folder that are checked before the folder is moved to the recycle bin. */
const MAX_CHECKED_FILES = 5000;
/** Error code of .NET for a file that another program has open. */
const SHARING_VIOLATION = -2147024864;
const NO_PROGRAM = 'No program on this computer could open it.';

export const runSystemProgram: RunSystemProgram = ({ file, args, stdin }) =>
  new Promise((resolve) => {
    const child = execFile(file, args, { windowsHide: true }, (error, stdout, said) => {
      resolve({ failure: error ? said.trim() || error.message : null, stdout });
    });
    // Writing fails if the program ends without reading its input.
    child.stdin?.on('error', () => {}).end(stdin);
    child.unref();
  });

const opened = (opening: Promise<SystemProgramEnd>): Promise<string | null> =>
  Promise.race([opening.then(({ failure }) => failure), wait(OPENER_MS, null, { ref: false })]);

/**
 * Opens a file or URL on Linux. There, the opener may become the program that it starts, or pass its outputs
 * on to it. This program must outlive the app. It therefore gets no pipes, which would break, and a process
 * group of its own.
 */
const launch = (opener: string, target: string): Promise<string | null> =>
  new Promise((resolve) => {
    const child = spawn(opener, [target], { stdio: 'ignore', detached: true });
    child.once('error', () => resolve(NO_PROGRAM));
    child.once('exit', (code) => resolve(code === 0 ? null : NO_PROGRAM));
    setTimeout(() => resolve(null), OPENER_MS).unref();
    child.unref();
  });

/**
 * Returns a script that brings the window of a process to the front. Windows allows this only to few
 * programs.
 */
export const activateScript = (processId: string | number): string => `
  Add-Type -AssemblyName Microsoft.VisualBasic;
  [Microsoft.VisualBasic.Interaction]::AppActivate(${processId})`;

/**
 * Returns a script that starts a program and brings it to the front. Otherwise Windows would open it behind
 * the app. The error is ignored, because some files open in a program that is already running.
 */
const startInFront = (program: string, line = "''") => `
  $process = [Diagnostics.Process]::Start(${program}, ${line});
  try {
    [void]$process.WaitForInputIdle(3000);
    ${activateScript('$process.Id')}
  } catch { }`;
const openScript = (target: string) => startInFront(powerShellData(target));
// Explorer parses its command line differently from other programs: only the path may be quoted.
const selectScript = (path: string) =>
  startInFront("'explorer.exe'", `('/select,' + [char]34 + ${powerShellData(path)} + [char]34)`);

/**
 * Returns a script that moves files to the recycle bin. It prints an array with one string for each path:
 * empty, or the reason for a failure. Only built-in disks have a recycle bin; on other drives, Windows would
 * delete the files permanently without asking. Open files are detected first, because Windows would otherwise
 * wait for the answer to a dialog, which may be hidden behind the app.
 */
const recycleScript = (paths: readonly string[]) => String.raw`
  Add-Type -AssemblyName Microsoft.VisualBasic;
  $io = [Microsoft.VisualBasic.FileIO.FileSystem];
  $reasons = foreach ($path in ${powerShellData(paths)}) {
    try {
      $root = [IO.Path]::GetPathRoot($path);
      if ($root.StartsWith('\\') -or (New-Object IO.DriveInfo $root).DriveType -ne 'Fixed') {
        throw 'This drive has no recycle bin. To delete the item permanently, use Explorer.';
      }
      $isFolder = Test-Path -LiteralPath $path -PathType Container;
      $files = if ($isFolder) {
        Get-ChildItem -LiteralPath $path -Recurse -File -Force -ErrorAction SilentlyContinue |
          Select-Object -First ${MAX_CHECKED_FILES} | ForEach-Object { $_.FullName };
      } else { $path };
      foreach ($file in $files) {
        try { [IO.File]::Open($file, 'Open', 'Read', 'None').Close() }
        catch {
          $cause = $_.Exception.GetBaseException();
          if ($cause.HResult -eq ${SHARING_VIOLATION}) {
            throw ('Another program has ' + [IO.Path]::GetFileName($file) + ' open. Close it there first.');
          }
        }
      }
      if ($isFolder) { $io::DeleteDirectory($path, 'OnlyErrorDialogs', 'SendToRecycleBin') }
      else { $io::DeleteFile($path, 'OnlyErrorDialogs', 'SendToRecycleBin') }
      '';
    } catch { $_.Exception.GetBaseException().Message }
  }
  ConvertTo-Json -InputObject @($reasons) -Compress`;

/**
 * Script in JavaScript for Automation with the same output as `recycleScript`. It doesn't use Finder, which
 * would follow links and delete their target, and which requires the user's permission.
 */
const MAC_TRASH_SCRIPT = `
  ObjC.import('Foundation');
  const input = $.NSFileHandle.fileHandleWithStandardInput.readDataToEndOfFile;
  const paths = JSON.parse($.NSString.alloc.initWithDataEncoding(input, $.NSUTF8StringEncoding).js);
  JSON.stringify(paths.map((path) => {
    const error = $();
    const url = $.NSURL.fileURLWithPathIsDirectory(path, false);
    if ($.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(url, null, error)) return '';
    const { js: reason } = error.localizedDescription || {};
    return reason || 'macOS could not move it to the trash.';
  }));`;

const SHOW_ITEMS = [
  'call',
  '--session',
  '--timeout=4',
  '--dest=org.freedesktop.FileManager1',
  '--object-path=/org/freedesktop/FileManager1',
  '--method=org.freedesktop.FileManager1.ShowItems',
];

export function makeSystem(
  platform: NodeJS.Platform,
  run: RunSystemProgram,
  env: NodeJS.ProcessEnv = process.env,
): ShellSystem {
  const runPowerShell = (script: string) => run(powerShellRun(withPlainError(script), env));
  const open = (target: string) => {
    if (platform === 'darwin') return opened(run({ file: 'open', args: [target] }));
    if (platform === 'win32') return opened(runPowerShell(openScript(target)));
    return launch('xdg-open', target);
  };
  /** Selects the file in the file manager. If this isn't supported, opens its folder. */
  const showOnLinux = async (path: string) => {
    const items = JSON.stringify([pathToFileURL(path).href]);
    const failure = await opened(run({ file: 'gdbus', args: [...SHOW_ITEMS, items, ''] }));
    return failure === null ? null : launch('xdg-open', dirname(path));
  };
  const show = (path: string) => {
    if (platform === 'darwin') return opened(run({ file: 'open', args: ['-R', path] }));
    if (platform === 'win32') return opened(runPowerShell(selectScript(path)));
    return showOnLinux(path);
  };
  /** Moves all paths with a single program, because starting one for each path would take seconds. */
  const trashAtOnce = async (paths: readonly string[]) => {
    const { failure, stdout } = await (platform === 'darwin'
      ? run({
          file: 'osascript',
          args: ['-l', 'JavaScript', '-e', MAC_TRASH_SCRIPT],
          stdin: JSON.stringify(paths),
        })
      : runPowerShell(recycleScript(paths)));
    const reasons = failure === null ? parsedJson(stdout) : null;
    return paths.map((_path, index) => {
      const reason = Array.isArray(reasons) ? reasons[index] : (failure ?? undefined);
      return reason === '' ? null : textOr(reason, 'The system did not confirm that it was moved.');
    });
  };
  const trashOnLinux = async (path: string) => {
    const { failure } = await run({ file: 'gio', args: ['trash', '--', path] });
    if (failure === null) return null;
    // The message of `gio` contains internal paths, and question marks instead of umlauts in some locales.
    if (/permission denied|not permitted/i.test(failure)) return 'Permission denied.';
    if (/not supported|trash directory/i.test(failure)) return 'Its drive has no trash.';
    return 'The system refused.';
  };
  return {
    async openPath(path) {
      // Openers treat any other text as a URL or an option.
      if (!isAbsolute(path)) return 'Only absolute paths can be opened.';
      if (!(await answersWithin(path))) return FILE_UNREACHABLE;
      if ((await kindAt(path)) === null) return 'The file does not exist.';
      return (await open(path)) ?? '';
    },
    async openAddress(address) {
      const failure = await open(address);
      if (failure !== null) throw new Error(failure);
    },
    async showInFolder(path) {
      if (!isAbsolute(path)) throw new Error('Only absolute paths can be shown.');
      if (!(await answersWithin(path))) throw new Error(FILE_UNREACHABLE);
      if ((await kindAt(path)) === null) throw new Error('The file or folder no longer exists.');
      const failure = await show(path);
      if (failure !== null) throw new Error('The folder could not be opened on this computer.');
    },
    async moveToTrash(paths) {
      if (platform === 'darwin' || platform === 'win32') return trashAtOnce(paths);
      const reasons: (string | null)[] = [];
      for (const path of paths) reasons.push(await trashOnLinux(path));
      return reasons;
    },
  };
}
