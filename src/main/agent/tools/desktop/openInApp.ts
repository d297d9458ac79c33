import { kindAt } from '../../../../shell/kindAt';
import { powerShellData, powerShellRun, withPlainError } from '../../../../shell/powerShell';
import { errorOutputOf, type RunProcessOptions } from '../../../os/process';
import { ToolError } from '../../../os/toolError';
import { type FunctionTool, logLine, type ToolServices } from '../tool';
import { optionalStringArg } from '../toolArguments';

const OPENING_MS = 30_000;

/**
 * Returns a script that starts a program and prints its process id if Windows reports one. Users name
 * programs as in the Start menu ("Word", "Revit"), but Windows itself knows only paths and names such as
 * "winword". The shortest matching entry is the program itself; of several versions, the newest is used.
 */
const startScript = (app: string, path: string | undefined) => String.raw`
  $app = ${powerShellData(app)};
  $start = @{ FilePath = $app; PassThru = $true };
  if ($app -notmatch '[\\/]') {
    $menus = 'Programs', 'CommonPrograms' | ForEach-Object { [Environment]::GetFolderPath($_) };
    $entries = @(Get-ChildItem $menus -Recurse -Filter *.lnk -ErrorAction SilentlyContinue |
      ForEach-Object { @{ Name = $_.BaseName; Path = $_.FullName; Rank = 0 } });
    try { $entries += Get-StartApps | ForEach-Object { @{ Name = $_.Name; Path = 'shell:AppsFolder\' + $_.AppID; Rank = 1 } } } catch { }
    $entry = $entries | Where-Object { $_.Name.StartsWith($app, 'OrdinalIgnoreCase') } |
      Sort-Object { $_.Name.Length }, @{ Expression = { $_.Name }; Descending = $true }, { $_.Rank } |
      Select-Object -First 1;
    # Such an entry may start no process of its own, which Windows would report as a failure.
    if ($entry) { $start = @{ FilePath = $entry.Path } }
  }
  ${path === undefined ? '' : `$start.ArgumentList = [char]34 + ${powerShellData(path)} + [char]34;`}
  (Start-Process @start).Id`;

/** Starts a program, opens a file in a given program, or opens the file in its default program. */
export const openInAppTool: FunctionTool = async (args, call, services) => {
  const app = optionalStringArg(args, 'app');
  const named = optionalStringArg(args, 'path');
  if (!app && !named) throw new ToolError('exec_failed', 'open_in_app: provide "path", "app" or both');
  const path =
    named &&
    (await services.paths.resolveAgainstRoots(
      services.paths.expandUserPath(named.trim()),
      call.context.roots,
    ));
  if (path && (await kindAt(path)) === null)
    return { output: { ok: false, error: `Path does not exist: ${path}` } };
  logLine(['↗ open', app && `-a ${app}`, path].filter(Boolean).join(' '), call, services);

  const starter = app && starterOf(app, path, services);
  if (!starter) {
    if (path) {
      const error = await services.app.openPath(path);
      return { output: error ? { ok: false, error } : { ok: true } };
    }
    const { platform } = services;
    throw new ToolError(
      'exec_failed',
      `not_supported: open_in_app with "app" is not available on ${platform}`,
    );
  }
  const result = await services.runProcess({ ...starter.program, timeoutMs: OPENING_MS });
  if (result.exit_code !== 0) {
    const error = errorOutputOf(result) || `${starter.name} exited with ${result.exit_code}`;
    return { output: { ok: false, error } };
  }
  services.desktop.computer.setTarget(app, call.window);
  const pid = Number(result.stdout);
  return { output: { ok: true, ...(pid > 0 && { pid }) } };
};

interface Starter {
  readonly name: string;
  readonly program: Omit<RunProcessOptions, 'timeoutMs'>;
}

function starterOf(app: string, path: string | undefined, { platform, env }: ToolServices): Starter | null {
  switch (platform) {
    case 'darwin':
      return { name: 'open', program: { file: 'open', args: ['-a', app, ...(path ? [path] : [])] } };
    case 'win32':
      return {
        name: 'Start-Process',
        program: powerShellRun(withPlainError(startScript(app, path)), env),
      };
    default:
      return null;
  }
}
