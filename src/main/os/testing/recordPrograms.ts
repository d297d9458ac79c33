import type { ProcessResult, RunProcessOptions } from '../process';

export const ended = (stdout = '', stderr = '', exit_code = 0): ProcessResult => ({
  stdout,
  stderr,
  exit_code,
  timed_out: false,
  pid: 1,
});

/** Simulates programs by their command line, and records the command lines in `calls`. */
export function recordPrograms(answer: (line: string) => ProcessResult | undefined) {
  const calls: string[] = [];
  const runProcess = async ({ file, args = [] }: RunProcessOptions) => {
    const line = [file, ...args].join(' ');
    calls.push(line);
    return answer(line) ?? ended();
  };
  return { calls, runProcess };
}
