import type { ShellCommandRecord, TerminalChunk } from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';
import { type ChildEnd, ChildRun, type OutputStream } from '../../os/ChildRun';
import type { PrintedText } from '../../os/PrintedText';
import type { TerminalStream } from '../terminalStream';
import type { ShellInvocation } from './shellEnvironment';
import { TerminalLines } from './shellOutput';

export interface TerminalProgram extends ShellInvocation {
  /** Text shown to the user as the command. */
  readonly title: string;
  /** Text before the line that shows the command. */
  readonly prefix?: string;
  readonly stdin?: string;
  /** Whether the end of the program isn't reported in the terminal, because the caller reports it. */
  readonly endsSilently?: boolean;
}

export interface TerminalProgramOptions {
  readonly cwd: string;
  readonly env: NodeJS.ProcessEnv;
  readonly timeoutMs: number;
  /** Maximum number of characters of each stream that the caller returns. */
  readonly outputLimit: number;
  readonly window: ShellWindow;
  readonly callId: string;
  readonly runId: string;
}

export interface TerminalProgramEnd {
  readonly stdout: PrintedText;
  readonly stderr: PrintedText;
  readonly outcome: ShellCommandRecord['outcome'];
  /** Null if the program could not be started. */
  readonly pid: number | null;
}

export interface TerminalRun {
  /** Never rejects. */
  readonly ended: Promise<TerminalProgramEnd>;
  /** Kills the program and all processes that it has started. */
  kill(): void;
}

const PIPE_GRACE_MS = 1000;

/** Runs a program and shows its output to the user while it runs. */
export function runInTerminal(
  { title, prefix = '', endsSilently = false, ...program }: TerminalProgram,
  { cwd, env, timeoutMs, outputLimit, window, callId, runId }: TerminalProgramOptions,
  terminal: TerminalStream,
  platform: NodeJS.Platform,
): TerminalRun {
  const print = (stream: TerminalChunk['stream'], data: string) => {
    if (data !== '') {
      terminal.pushTerminalData(window, { call_id: callId, run_id: runId, stream, data });
    }
  };
  const lines = { stdout: new TerminalLines(), stderr: new TerminalLines() };
  const tellEnd = (text: string) => {
    if (!endsSilently) terminal.logToolLine(window, callId, runId, text);
  };
  const printRest = (stream: OutputStream) => print(stream, lines[stream].end());

  terminal.pushTerminalData(window, {
    call_id: callId,
    run_id: runId,
    stream: 'system',
    command: title,
    data: `${prefix}$ ${title}\r\n`,
  });
  const run = new ChildRun(
    {
      ...program,
      cwd,
      env,
      timeoutMs,
      maxBuffer: outputLimit,
      graceMs: PIPE_GRACE_MS,
      onData: (stream, piece) => print(stream, lines[stream].write(piece)),
      onTimeout: () => tellEnd(`⏱ Timed out after ${timeoutMs} ms`),
    },
    platform,
  );

  const ended = run.ended.then((end) => {
    printRest('stdout');
    printRest('stderr');
    const outcome = outcomeOf(end);
    if (run.started && outcome.type === 'exit') tellEnd(`↳ exit ${outcome.exit_code}`);
    // The page must receive all output before the result.
    terminal.flushTerminal(window);
    return { stdout: end.stdout, stderr: end.stderr, outcome, pid: end.pid };
  });
  return { ended, kill: () => run.kill() };
}

const SIGNAL_NUMBERS: Partial<Record<NodeJS.Signals, number>> = {
  SIGHUP: 1,
  SIGINT: 2,
  SIGKILL: 9,
  SIGTERM: 15,
};

function outcomeOf({ code, signal, timedOut }: ChildEnd): ShellCommandRecord['outcome'] {
  if (timedOut) return { type: 'timeout' };
  if (code !== null) return { type: 'exit', exit_code: code };
  return { type: 'exit', exit_code: signal ? 128 + (SIGNAL_NUMBERS[signal] ?? 9) : 1 };
}
