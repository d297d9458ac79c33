import { writtenText } from '../../../../shared/read';
import { cutText, type ResultLine, reportedText } from './resultLine';

export interface JobState {
  readonly state: string;
  readonly passed: boolean | null;
  /** Reason why the job isn't successful. Missing if it is. */
  readonly error?: string;
}

export function jobStateOf(line: ResultLine, waitSeconds: number): JobState {
  const state = writtenText(line.state) ?? 'unknown';
  const passed = typeof line.passed === 'boolean' ? line.passed : null;
  if (state === 'succeeded' && passed) return { state, passed };
  return { state, passed, error: cutText(reasonOf(line, state, passed, waitSeconds)) };
}

function reasonOf(line: ResultLine, state: string, passed: boolean | null, waitSeconds: number): string {
  if (line.error) return reportedText(line.error);
  if (state === 'succeeded' && passed === false) {
    if (!Array.isArray(line.checks)) return 'a check failed';
    return `${line.checks.length} ${line.checks.length === 1 ? 'check' : 'checks'} failed`;
  }
  return state === 'queued' || state === 'running' ? `still ${state} after ${waitSeconds} s` : state;
}
