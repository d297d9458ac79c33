import { isRecord } from '../../../../shared/isRecord';
import { writtenText } from '../../../../shared/read';
import type { JobState } from './jobState';
import type { ResultLine } from './resultLine';
import type { ClientEnd } from './runClient';

const MAX_RETURNED_LENGTH = 32_768;
const TOO_LARGE = 'The returned parts were too large to show here; read them from the receipt file.';

export interface JobFindings {
  readonly line: ResultLine;
  readonly end: ClientEnd;
  readonly job: JobState;
  /** Key under which the job was submitted. */
  readonly key: string;
  readonly worker: object | null;
  readonly review: object | null;
  readonly artifacts: readonly object[];
  readonly receiptPath: string | undefined;
  /** Fields that are part of every output of the tool. */
  readonly common: object;
}

/**
 * Returns the tool's output for a job. Fields of the client's report that don't have the expected type are
 * left out.
 */
export function jobOutput({ line, end, job, key, worker, review, artifacts, ...rest }: JobFindings): object {
  const take = (name: string, fits: (value: unknown) => boolean, as = name) =>
    fits(line[name]) ? { [as]: line[name] } : {};
  const { error, state, passed } = job;
  return {
    ...(error !== undefined && { error }),
    key: line.key ?? key,
    job: line.job ?? null,
    state,
    passed,
    ...take('ops', Array.isArray),
    ...take('precondition_mismatch', Boolean),
    ...take('blocked_by', isRecord),
    ...take('receipts', isRecord),
    ...take('revision_before', isFilled),
    ...take('revision_after', isFilled),
    ...take('checks', Array.isArray),
    ...(worker && { worker }),
    ...(review && { review }),
    ...returnedIn(line),
    ...take('next', isFilled, 'hint'),
    ...take('requester', isFilled),
    ...take('precondition', isFilled),
    ...take('elapsed_s', Number.isFinite),
    artifacts,
    ...(rest.receiptPath !== undefined && { receipt_path: rest.receiptPath }),
    ...rest.common,
    exit_code: end.exitCode,
    ...(end.timedOut && { timed_out: true }),
    ...(error !== undefined && end.complaint !== '' && { stderr_tail: end.complaint }),
  };
}

function isFilled(value: unknown): boolean {
  return writtenText(value) !== undefined;
}

function returnedIn({ returned }: ResultLine): object {
  if (!Array.isArray(returned)) return {};
  return JSON.stringify(returned).length > MAX_RETURNED_LENGTH ? { returned_error: TOO_LARGE } : { returned };
}

/** Returns the tool's output if the status of the job is unknown. */
export function unknownJobOutput(
  error: string,
  key: string,
  common: object,
  { complaint }: ClientEnd,
): object {
  return {
    error: `${error}; the job may still be running — check with cad_jobs.py status`,
    key,
    job: null,
    state: 'unknown',
    passed: null,
    hint: 'Do not resubmit the same key. Find the job with cad_jobs.py list and reattach with cad_client.py watch <job> --receipt-dir <your folder>; if it stays unknown, report the job id and stop this line of work (only the main agent reconciles).',
    artifacts: [],
    ...common,
    exit_code: 124,
    timed_out: true,
    ...(complaint !== '' && { stderr_tail: complaint }),
  };
}
