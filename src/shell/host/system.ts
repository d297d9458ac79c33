import { execFile, spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { dirname, isAbsolute } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { ShellSystem } from '../shell';

/** Answers once the program has ended: null when it did its work, else why not. */
export type RunSystemProgram = (
  program: string,
  args: readonly string[],
  env?: Readonly<Record<string, string>>,
) => Promise<string | null>;

/** An opener may stay with the program that it started; by then the file is open. */
const OPENER_MS = 5000;
const NO_PROGRAM = 'No program on this computer could open it.';

export const runSystemProgram: RunSystemProgram = (program, args, env = {}) =>
  new Promise((resolve) => {
    const options = { env: { ...process.env, ...env }, windowsHide: true };
    const child = execFile(program, args, options, (error, _out, said) => {
      resolve(error ? said.trim() || error.message : null);
    });
    child.unref();
  });

const opened = (opening: Promise<string | null>): Promise<string | null> =>
  Promise.race([opening, wait(OPENER_MS, null, { ref: false })]);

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

// The path travels in the environment, never in the script, so that no name of a file is read as code.
const POWERSHELL = ['-NoProfile', '-NonInteractive', '-Command'] as const;
const OPEN_SCRIPT = 'Start-Process -FilePath $env:DOLVA_TARGET';
// Explorer reads its command line in its own way: only the path may stand in quotes.
const SELECT_SCRIPT =
  "Start-Process -FilePath explorer.exe -ArgumentList ('/select,' + [char]34 + $env:DOLVA_TARGET + [char]34)";
// Only built-in disks have a recycle bin. Elsewhere the call below would delete for good, without a question.
const TRASH_SCRIPT = [
  '$root = [IO.Path]::GetPathRoot($env:DOLVA_TARGET);',
  "if ($root.StartsWith('\\\\') -or (New-Object IO.DriveInfo $root).DriveType -ne 'Fixed')",
  "{ [Console]::Error.Write('This drive has no recycle bin. Delete it in Explorer, where it is gone for good.'); exit 1 }",
  'Add-Type -AssemblyName Microsoft.VisualBasic;',
  '$io = [Microsoft.VisualBasic.FileIO.FileSystem];',
  'if (Test-Path -LiteralPath $env:DOLVA_TARGET -PathType Container)',
  "{ $io::DeleteDirectory($env:DOLVA_TARGET, 'OnlyErrorDialogs', 'SendToRecycleBin') }",
  "else { $io::DeleteFile($env:DOLVA_TARGET, 'OnlyErrorDialogs', 'SendToRecycleBin') }",
].join(' ');
const FINDER_TRASH = [
  'on run argv',
  'tell application "Finder" to delete (POSIX file (item 1 of argv) as alias)',
  'end run',
].flatMap((line) => ['-e', line]);

const SHOW_ITEMS = [
  'call',
  '--session',
  '--timeout=4',
  '--dest=org.freedesktop.FileManager1',
  '--object-path=/org/freedesktop/FileManager1',
  '--method=org.freedesktop.FileManager1.ShowItems',
];

export function makeSystem(platform: NodeJS.Platform, run: RunSystemProgram): ShellSystem {
  const open = (target: string) => {
    if (platform === 'darwin') return opened(run('open', [target]));
    if (platform === 'win32')
      return opened(run('powershell.exe', [...POWERSHELL, OPEN_SCRIPT], { DOLVA_TARGET: target }));
    return launch('xdg-open', target);
  };
  /** File managers that can mark the file are asked first. */
  const showOnLinux = async (path: string) => {
    const items = JSON.stringify([pathToFileURL(path).href]);
    const failure = await opened(run('gdbus', [...SHOW_ITEMS, items, '']));
    return failure === null ? null : launch('xdg-open', dirname(path));
  };
  const trash = (path: string) => {
    if (platform === 'darwin') return run('osascript', [...FINDER_TRASH, path]);
    if (platform === 'win32')
      return run('powershell.exe', [...POWERSHELL, TRASH_SCRIPT], { DOLVA_TARGET: path });
    return run('gio', ['trash', '--', path]);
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
        darwin: () => run('open', ['-R', path]),
        win32: () => run('powershell.exe', [...POWERSHELL, SELECT_SCRIPT], { DOLVA_TARGET: path }),
      }[platform as string];
      const failure = showing ? await opened(showing()) : await showOnLinux(path);
      if (failure !== null) throw new Error('The folder could not be opened on this computer.');
    },
    async moveToTrash(path) {
      const failure = await trash(path);
      // gio puts its own name and the file's address before what it has to say.
      if (failure !== null) throw new Error(failure.replace(/^gio: \S+: /, ''));
    },
  };
}
