import { basename } from 'node:path';
import { pythonMissing } from '../../../os/python';
import type { ToolServices } from '../tool';
import type { ToolCall } from '../toolCall';
import { nativeTestError, type RequestFile } from './request';
import { errorTail, type ResultLine, resultLineOf } from './resultLine';

export interface ClientJob {
  /** Path of the script that submits the job and waits for it. */
  readonly client: string;
  readonly statePath: string;
  readonly request: RequestFile;
  readonly priority: string;
  readonly waitSeconds: number;
  /** Text before the terminal lines of a subagent. */
  readonly prefix: string;
}

export interface ClientEnd {
  /** Null if the client timed out before it printed a result. */
  readonly line: ResultLine | null;
  readonly exitCode: number;
  readonly timedOut: boolean;
  readonly complaint: string;
}

/** Maximum number of characters in the result of a job. */
const MAX_RESULT_LENGTH = 4 * 1024 * 1024;

/** Returns the timeout of the client, which is longer than the time for which it waits for the job. */
export function clientTimeoutMs(waitSeconds: number): number {
  return waitSeconds * 1000 + 60_000;
}

export async function runClient(
  { client, statePath, request, priority, waitSeconds, prefix }: ClientJob,
  call: ToolCall,
  services: ToolServices,
): Promise<ClientEnd> {
  const limits = ['--wait', String(waitSeconds), '--priority', priority];
  const python = await services.python.pythonCommand([
    client,
    '--state',
    statePath,
    'run',
    request.path,
    '--receipt-dir',
    request.receiptDir,
    ...limits,
  ]);
  if (!python) throw noPython(services.platform);
  const title = ['python3 cad_client.py run', basename(request.path), ...limits].join(' ');
  // The output is cut in the middle, and the result is at its end. With twice the limit, the second half can
  // hold a whole result.
  const { stdout, stderr, outcome } = await services.shells.runProgram(
    { ...python, title, prefix, endsSilently: true },
    { cwd: request.receiptDir, timeoutMs: clientTimeoutMs(waitSeconds), outputLimit: 2 * MAX_RESULT_LENGTH },
    call,
  );
  const timedOut = outcome.type === 'timeout';
  const exitCode = timedOut ? 124 : outcome.exit_code;
  const complaint = errorTail(stderr);
  const line = resultLineOf(stdout);
  if (line || timedOut) return { line, exitCode, timedOut, complaint };

  if (pythonMissing({ exit_code: exitCode, stderr })) throw noPython(services.platform);
  const isOld = stderr.includes("invalid choice: 'run'");
  const advice = isOld
    ? 'The delivered script has no "run" verb; call get_scripts for it again.'
    : 'The job may have been submitted: look for it with cad_jobs.py list before you run it again.';
  const reason = `cad_client.py printed no result line (exit ${exitCode}). ${advice}`;
  throw nativeTestError(complaint === '' ? reason : `${reason}\n${complaint}`);
}

function noPython(platform: NodeJS.Platform): Error {
  return nativeTestError(
    platform === 'win32'
      ? 'Python 3 was not found (neither python nor the py launcher runs it; install Python 3, or set DOLVA_PYTHON)'
      : 'python3 was not found on the login-shell PATH (install Python 3, or set DOLVA_PYTHON in your shell profile)',
  );
}
