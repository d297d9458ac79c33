import { spawn } from 'node:child_process';
import { powerShellData, powerShellRun, withPlainError } from '../../shell/powerShell';
import { errorOutputOf, runProcess } from './process';

/** The user may take a while to answer the question of Windows. */
const QUESTION_MS = 120_000;

/**
 * Starts a program that outlives this app, so nothing of ours may hang on it. Returns null once it runs, else why it
 * could not start.
 */
export async function startDetached(
  program: string,
  args: readonly string[],
  platform = process.platform,
): Promise<string | null> {
  const error = await start(program, args);
  // A program that always runs as administrator starts only after a question of Windows.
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
