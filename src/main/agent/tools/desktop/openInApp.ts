import { existsSync } from 'node:fs';
import { complaintOf, type RunProcessOptions } from '../../../os/process';
import { ToolError } from '../../../os/toolError';
import { powerShellOf } from '../../shell/shellEnvironment';
import { type FunctionTool, logLine, type ToolServices } from '../tool';
import { optionalStringArg } from '../toolArguments';

const OPENING_MS = 30_000;

/** The names travel in the environment, so that none of them is read as code. */
const START_SCRIPT = [
  "$ErrorActionPreference = 'Stop';",
  '$start = @{ FilePath = $env:DOLVA_APP; PassThru = $true };',
  'if ($env:DOLVA_TARGET) { $start.ArgumentList = [char]34 + $env:DOLVA_TARGET + [char]34 };',
  '(Start-Process @start).Id',
].join(' ');

/** Starts a program, opens a file in it, or opens the file in the program that the system has for it. */
export const openInAppTool: FunctionTool = async (args, call, services) => {
  const app = optionalStringArg(args, 'app');
  const named = optionalStringArg(args, 'path');
  if (!app && !named) throw new ToolError('exec_failed', 'open_in_app: provide "path", "app" or both');
  const path =
    named && services.paths.resolveAgainstRoots(services.paths.expandUserPath(named), call.context.roots);
  if (path && !existsSync(path)) return { output: { ok: false, error: `Path does not exist: ${path}` } };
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
    const error = complaintOf(result) || `${starter.name} exited with ${result.exit_code}`;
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
        program: {
          file: powerShellOf(env),
          args: ['-NoProfile', '-NonInteractive', '-Command', START_SCRIPT],
          env: { DOLVA_APP: app, DOLVA_TARGET: path ?? '' },
        },
      };
    default:
      return null;
  }
}
