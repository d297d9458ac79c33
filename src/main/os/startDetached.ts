import { spawn } from 'node:child_process';
import { powerShellData, powerShellRun, withPlainError } from '../../shell/powerShell';
import { errorOutputOf, runProcess } from './process';

/** Timeout in ms for the user's answer to the question of Windows. */
const QUESTION_MS = 120_000;

/**
 * Starts a program that outlives this app, so it must not depend on anything of ours. Returns null if it has
 * started, or the reason why it could not.
 */
export async function startDetached(
  program: string,
  args: readonly string[],
  platform = process.platform,
): Promise<string | null> {
  const error = await start(program, args);
  // Windows asks the user before it starts a program that always runs as administrator.
  if (error?.code === 'EACCES' && platform === 'win32') return startWithQuestion(program, args);
  return error?.message ?? null;
}

function start(program: string, args: readonly string[]): Promise<NodeJS.ErrnoException | null> {
  return new Promise<NodeJS.ErrnoException | null>((settle) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' });
    child.once('spawn', () => settle(null));
    child.once('error', settle);
    child.unref();
  }).catch((error: NodeJS.ErrnoException) => error);
}

async function startWithQuestion(program: string, args: readonly string[]): Promise<string | null> {
  const list =
    args.length === 0 ? '' : ` -ArgumentList ${powerShellData(args.map((arg) => `"${arg}"`).join(' '))}`;
  const script = `Start-Process -FilePath ${powerShellData(program)}${list}`;
  const run = await runProcess({
    ...powerShellRun(withPlainError(script), process.env),
    timeoutMs: QUESTION_MS,
  });
  return run.exit_code === 0 ? null : errorOutputOf(run) || 'Windows did not start it.';
}
