import { execFile, spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { dirname, isAbsolute } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { parsedJson } from '../../shared/parsedJson';
import { textOr } from '../../shared/read';
import { powerShellData, powerShellRun, withPlainError } from '../powerShell';
import type { ShellSystem } from '../shell';

export interface SystemProgram {
  readonly file: string;
  readonly args: readonly string[];
  readonly stdin?: string;
}

export interface SystemProgramEnd {
  /** Null when the program did its work, else why not. */
  readonly failure: string | null;
  readonly stdout: string;
}

/** Returns once the program has ended. */
export type RunSystemProgram = (program: SystemProgram) => Promise<SystemProgramEnd>;

/** An opener may stay with the program that it started; by then the file is open. */
const OPENER_MS = 5000;
/** Files in a folder that are tried before the folder is moved. */
const MOST_TRIED = 5000;
/** As .NET reports that another program has a file open. */
const SHARING_VIOLATION = -2147024864;
const NO_PROGRAM = 'No program on this computer could open it.';

export const runSystemProgram: RunSystemProgram = ({ file, args, stdin }) =>
  new Promise((resolve) => {
    const child = execFile(file, args, { windowsHide: true }, (error, stdout, said) => {
      resolve({ failure: error ? said.trim() || error.message : null, stdout });
    });
    // A program may end without reading its input.
    child.stdin?.on('error', () => {}).end(stdin);
    child.unref();
  });

const opened = (opening: Promise<SystemProgramEnd>): Promise<string | null> =>
  Promise.race([opening.then(({ failure }) => failure), wait(OPENER_MS, null, { ref: false })]);

/**
 * On Linux the opener becomes the program that it opens, or hands its outputs on to it. That program must
 * outlive this app, so it gets no pipe of ours, which would break, and leaves the terminal's process group.
 */
const launch = (opener: string, target: string): Promise<string | null> =>
  new Promise((resolve) => {
    const child = spawn(opener, [target], { stdio: 'ignore', detached: true });
    child.once('error', () => resolve(NO_PROGRAM));
    child.once('exit', (code) => resolve(code === 0 ? null : NO_PROGRAM));
    setTimeout(() => resolve(null), OPENER_MS).unref();
    child.unref();
  });

/** Brings the foremost window of a process over those of all others, which Windows lets few programs do. */
export const activateScript = (processId: string | number): string => `
  Add-Type -AssemblyName Microsoft.VisualBasic;
  [Microsoft.VisualBasic.Interaction]::AppActivate(${processId})`;

/** Windows opens what a hidden program starts behind the app. Where no new program starts, there is nothing to do. */
const startInFront = (program: string, line = "''") => `
  $process = [Diagnostics.Process]::Start(${program}, ${line});
  try {
    [void]$process.WaitForInputIdle(3000);
    ${activateScript('$process.Id')}
  } catch { }`;
const openScript = (target: string) => startInFront(powerShellData(target));
// Explorer reads its command line in its own way: only the path may stand in quotes.
const selectScript = (path: string) =>
  startInFront("'explorer.exe'", `('/select,' + [char]34 + ${powerShellData(path)} + [char]34)`);

/**
 * Prints a list with a text for each path: empty, or why the path is still there. Only built-in disks have a recycle
 * bin; elsewhere Windows would delete for good, without a question. For a file that is open in another program, Windows
 * would ask in a dialog, perhaps behind the app, and wait.
 */
const recycleScript = (paths: readonly string[]) => String.raw`
  Add-Type -AssemblyName Microsoft.VisualBasic;
  $io = [Microsoft.VisualBasic.FileIO.FileSystem];
  $reasons = foreach ($path in ${powerShellData(paths)}) {
    try {
      $root = [IO.Path]::GetPathRoot($path);
      if ($root.StartsWith('\\') -or (New-Object IO.DriveInfo $root).DriveType -ne 'Fixed') {
        throw 'This drive has no recycle bin. Delete it in Explorer, where it is gone for good.';
      }
      $isFolder = Test-Path -LiteralPath $path -PathType Container;
      $files = if ($isFolder) {
        Get-ChildItem -LiteralPath $path -Recurse -File -Force -ErrorAction SilentlyContinue |
          Select-Object -First ${MOST_TRIED} | ForEach-Object { $_.FullName };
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
 * JavaScript for Automation; prints a list as above. Finder would follow a link and take the folder behind it, and
 * macOS would ask whether it may be told to.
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
  /** File managers that can mark the file are asked first. */
  const showOnLinux = async (path: string) => {
    const items = JSON.stringify([pathToFileURL(path).href]);
    const failure = await opened(run({ file: 'gdbus', args: [...SHOW_ITEMS, items, ''] }));
    return failure === null ? null : launch('xdg-open', dirname(path));
  };
  /** Starting a program for each path would take seconds for a few files. */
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
      return reason === '' ? null : textOr(reason, 'The system did not say whether it was moved.');
    });
  };
  const trashOnLinux = async (path: string) => {
    const { failure } = await run({ file: 'gio', args: ['trash', '--', path] });
    // gio puts its own name and the file's address before what it has to say.
    return failure?.replace(/^gio: \S+: /, '') ?? null;
  };
  return {
    async openPath(path) {
      // An opener would take anything else for an address or an option.
      if (!isAbsolute(path)) return 'Only a whole path can be opened.';
      const found = await stat(path).catch(() => null);
      if (!found) return 'The file does not exist.';
      return (await open(path)) ?? '';
    },
    async openAddress(address) {
      const failure = await open(address);
      if (failure !== null) throw new Error(failure);
    },
    async showInFolder(path) {
      if (!isAbsolute(path)) throw new Error('Only a whole path can be shown.');
      if (!(await stat(path).catch(() => null))) throw new Error('It is no longer there.');
      const showing = {
        darwin: () => run({ file: 'open', args: ['-R', path] }),
        win32: () => runPowerShell(selectScript(path)),
      }[platform as string];
      const failure = showing ? await opened(showing()) : await showOnLinux(path);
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
