import type { RunProcess } from '../process';
import { ToolError } from '../toolError';
import { type HelperAnswer, parseHelperJson } from './helperAnswer';

/** Runs the native helper, once for each request. */
export interface HelperProgram {
  /** Returns the path of the program. Throws if it isn't available, with the reason. */
  requireWindowHelper(): string;
  ask(verb: string, ...args: readonly string[]): Promise<HelperAnswer>;
  /** Presses a control. The signal ends the program. */
  press(args: readonly string[], signal?: AbortSignal): Promise<HelperAnswer>;
}

const TIMEOUT_MS = 20_000;
const MAX_OUTPUT = 4 * 1024 * 1024;

const UNANSWERED_PRESS =
  'The program did not respond to the press, but may have carried it out and be busy or show a dialog. Take a screenshot before you press again.';

const INTERRUPTED_PRESS = 'Stopped during a click. The program may have carried it out.';
const UNANSWERED = 'The window helper didn’t respond in time.';

const MISSING: Partial<Record<NodeJS.Platform, string>> = {
  win32:
    'the Windows window helper (dolva-ax.exe) is not built. Reinstall dependencies so the .NET Framework compiler can build it.',
  darwin: 'this build of Dolva can’t see or press other apps on a Mac.',
};
const NO_SUCH_SYSTEM = 'accessibility app control and window screenshots need macOS or Windows';

export function createHelperProgram(
  platform: NodeJS.Platform,
  runProcess: RunProcess,
  helperExecutable: () => string | null,
): HelperProgram {
  const requireWindowHelper = () => {
    const executable = helperExecutable();
    if (executable) return executable;
    throw new ToolError('exec_failed', `not_supported: ${MISSING[platform] ?? NO_SUCH_SYSTEM}`);
  };
  const run = (args: readonly string[], signal?: AbortSignal) =>
    runProcess({
      file: requireWindowHelper(),
      args,
      timeoutMs: TIMEOUT_MS,
      maxBuffer: MAX_OUTPUT,
      signal,
    });
  return {
    requireWindowHelper,
    async ask(...args) {
      const result = await run(args);
      if (result.timed_out) throw new ToolError('exec_failed', UNANSWERED);
      return parseHelperJson(result);
    },
    async press(args, signal) {
      const result = await run(['press', ...args], signal);
      if (signal?.aborted && result.exit_code !== 0) throw new ToolError('cancelled', INTERRUPTED_PRESS);
      // A control that opens a dialog may only respond when the dialog is closed.
      if (result.timed_out) throw new ToolError('exec_failed', UNANSWERED_PRESS);
      return parseHelperJson(result);
    },
  };
}

/** Returns command-line options, without those that have no value. */
export function options(values: Readonly<Record<string, string | number | undefined>>): readonly string[] {
  return Object.entries(values).flatMap(([name, value]) =>
    value === undefined || value === '' ? [] : [`--${name}`, String(value)],
  );
}
