import type { ProcessResult, RunProcess, RunProcessOptions } from '../../process';

/** Runs scripts with prepared output and records them. */
export function answerScripts(answer: Partial<ProcessResult> | ((script: string) => string)) {
  const runs: RunProcessOptions[] = [];
  const runProcess: RunProcess = async (options) => {
    runs.push(options);
    const given = typeof answer === 'function' ? { stdout: answer(options.stdin ?? '') } : answer;
    return { stdout: '', stderr: '', exit_code: 0, timed_out: false, pid: 1, ...given };
  };
  return { runs, runProcess };
}
