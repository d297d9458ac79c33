import { errorOutputOf, type ProcessResult } from '../process';
import { ToolError } from '../toolError';

export type HelperAnswer = Readonly<Record<string, unknown>>;

const ERROR_LENGTH = 400;
const REFUSALS = /accessibility|not trusted|AXPress failed|access denied|as administrator/i;

/**
 * Returns the JSON object that the helper has printed, ignoring lines around it. Throws the error that the
 * helper reports.
 */
export function parseHelperJson(result: ProcessResult): HelperAnswer {
  const { stdout, exit_code } = result;
  const complaint = errorOutputOf(result);
  const start = stdout.indexOf('{');
  const end = stdout.lastIndexOf('}');
  if (start < 0 || end < start) {
    throw new ToolError(
      'exec_failed',
      complaint.slice(0, ERROR_LENGTH) || `window helper exited ${exit_code}`,
    );
  }
  let answer: HelperAnswer;
  try {
    answer = JSON.parse(stdout.slice(start, end + 1));
  } catch {
    throw new ToolError('exec_failed', 'window helper returned invalid JSON');
  }
  if (answer.ok !== false && exit_code === 0) return answer;
  const message = typeof answer.error === 'string' ? answer.error : complaint || 'window helper failed';
  throw new ToolError(REFUSALS.test(message) ? 'permission_denied' : 'exec_failed', message);
}
