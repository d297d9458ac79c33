import { ChildRun, type OutputStream } from './ChildRun';

export interface RunProcessOptions {
  /**
   * A path, or a name looked up on the search path. No shell reads it. Windows looks for a bare name in `cwd`
   * first, so never start one in a folder that came from somebody else.
   */
  readonly file: string;
  readonly args?: readonly string[];
  readonly cwd?: string;
  /** Beside what the core itself was started with. */
  readonly env?: Readonly<Record<string, string>>;
  readonly stdin?: string;
  readonly timeoutMs: number;
  /**
   * Characters kept of each stream, 1 MiB unless told otherwise: its beginning and its end. `onData` sees the
   * rest, too.
   */
  readonly maxBuffer?: number;
  readonly onData?: (stream: OutputStream, text: string) => void;
  /** Ends the program with all that it started. */
  readonly signal?: AbortSignal;
}

export interface ProcessResult {
  readonly stdout: string;
  readonly stderr: string;
  /** 124 after a time-out, 127 when the program did not start, 1 when it ended without a code. */
  readonly exit_code: number;
  readonly timed_out: boolean;
  readonly pid: number | null;
}

/** What a program says of its failure. */
export function errorOutputOf({ stdout, stderr }: ProcessResult): string {
  return stderr.trim() || stdout.trim();
}

/** Hand it in where a test answers for the programs of another system. */
export type RunProcess = (options: RunProcessOptions) => Promise<ProcessResult>;

const DEFAULT_BUFFER = 1024 * 1024;
const PIPE_GRACE_MS = 2000;

/** Runs a helper program to its end. Never rejects; read the exit code. */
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
