import { ChildRun, type OutputStream } from './ChildRun';

export interface RunProcessOptions {
  /**
   * A path, or a name that is searched in PATH. It is not interpreted by a shell. Windows searches `cwd`
   * first, so never run a program by its name in a folder from outside.
   */
  readonly file: string;
  readonly args?: readonly string[];
  readonly cwd?: string;
  /** Variables added to the core's own environment. */
  readonly env?: Readonly<Record<string, string>>;
  readonly stdin?: string;
  readonly timeoutMs: number;
  /**
   * Maximum number of characters kept of each stream, from its beginning and end. Default: 1 MiB. `onData`
   * receives all output.
   */
  readonly maxBuffer?: number;
  readonly onData?: (stream: OutputStream, text: string) => void;
  /** Kills the program and all processes that it has started. */
  readonly signal?: AbortSignal;
}

export interface ProcessResult {
  readonly stdout: string;
  readonly stderr: string;
  /** 124 after a timeout, 127 if the program could not be started, 1 if it ended without an exit code. */
  readonly exit_code: number;
  readonly timed_out: boolean;
  readonly pid: number | null;
}

/** Returns the error message that a program has printed. */
export function errorOutputOf({ stdout, stderr }: ProcessResult): string {
  return stderr.trim() || stdout.trim();
}

/** Type of `runProcess`. Tests replace the function to simulate programs of other systems. */
export type RunProcess = (options: RunProcessOptions) => Promise<ProcessResult>;

const DEFAULT_BUFFER = 1024 * 1024;
const PIPE_GRACE_MS = 2000;

/** Runs a program until it ends. Never rejects; check the exit code. */
export async function runProcess(
  {
    file,
    args = [],
    cwd,
    env,
    stdin,
    timeoutMs,
    maxBuffer = DEFAULT_BUFFER,
    onData,
    signal,
  }: RunProcessOptions,
  platform: NodeJS.Platform = process.platform,
): Promise<ProcessResult> {
  const run = new ChildRun(
    {
      file,
      args,
      cwd,
      stdin,
      timeoutMs,
      maxBuffer,
      env: { ...process.env, ...env },
      graceMs: PIPE_GRACE_MS,
      onData: (stream, text) => onData?.(stream, text),
    },
    platform,
  );
  const stop = () => run.kill();
  signal?.addEventListener('abort', stop);
  if (signal?.aborted) stop();
  const { stdout, stderr, code, timedOut, pid } = await run.ended;
  signal?.removeEventListener('abort', stop);
  return {
    stdout: stdout.cut(),
    stderr: stderr.cut(),
    exit_code: timedOut ? 124 : (code ?? 1),
    timed_out: timedOut,
    pid,
  };
}
