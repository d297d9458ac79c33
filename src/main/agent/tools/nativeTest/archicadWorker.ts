import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { writtenText } from '../../../../shared/read';
import { kindAt } from '../../../../shell/kindAt';
import { pythonMissing } from '../../../os/python';
import type { ToolServices } from '../tool';
import { cutText, errorTail, type ResultLine, reportedText, resultLineOf } from './resultLine';

const START_MS = 200_000;
const OUTPUT_CHARACTERS = 4 * 1024 * 1024;
const HINT =
  'Check that Archicad is running with the project open and shows no dialog, then run the job again.';

/**
 * Starts the program that runs Archicad jobs if it isn't running. Returns null if the installed scripts can't
 * start it; then the agent must have started it before.
 */
export async function ensureArchicadWorker(
  statePath: string,
  projectPath: string | undefined,
  { paths, python, runProcess }: Pick<ToolServices, 'paths' | 'python' | 'runProcess'>,
): Promise<ResultLine | null> {
  const script = join(paths.skillsRoot, 'archicad', 'scripts', 'ac_worker.py');
  if ((await kindAt(script)) !== 'file') return null;
  const project = projectPath === undefined ? [] : ['--project', projectPath];
  const program = await python.pythonCommand([script, 'ensure', '--state', statePath, ...project]);
  if (!program) return null;
  const cwd = dirname(statePath);
  await mkdir(cwd, { recursive: true }).catch(() => {});
  // Not started as a command of the run, because the worker continues to run for the jobs of later runs.
  const end = await runProcess({ ...program, cwd, timeoutMs: START_MS, maxBuffer: OUTPUT_CHARACTERS });
  const result = resultLineOf(end.stdout);
  if (result) return result;
  if (end.stderr.includes("invalid choice: 'ensure'") || pythonMissing(end)) return null;
  const error = end.timed_out
    ? `the worker did not start within ${START_MS / 1000} s`
    : errorTail(end.stderr) || `ac_worker.py ensure ended with exit ${end.exit_code}`;
  return { ok: false, code: end.timed_out ? 'timed_out' : 'worker_failed', error, hint: HINT };
}

export function workerErrorOf({ error }: ResultLine): string {
  return error ? reportedText(error) : 'the Archicad worker did not start';
}

/** Returns the tool's output if the worker could not be started. */
export function notSubmitted(worker: ResultLine): object {
  const error = workerErrorOf(worker);
  const nothingDone = 'Nothing was submitted. Fix what stopped the worker, then run the job again.';
  return {
    error: cutText(`Archicad worker not started: ${error}`),
    job: null,
    state: 'not_submitted',
    passed: null,
    worker: {
      error: cutText(error),
      ...pick(worker, ['code', 'hint', 'open_projects', 'held_by', 'project_path']),
    },
    hint: writtenText(worker.hint) ?? nothingDone,
    artifacts: [],
  };
}

/** Returns a description of the worker if it was started for this job, or null if it was already running. */
export function startedWorker(worker: ResultLine | null): object | null {
  if (worker?.started !== true) return null;
  return { started: true, ...pick(worker, ['project_path', 'took_over_from']) };
}

function pick(worker: ResultLine, names: readonly string[]): object {
  const given = names.filter((name) => worker[name] !== undefined && worker[name] !== null);
  return Object.fromEntries(given.map((name) => [name, worker[name]]));
}
