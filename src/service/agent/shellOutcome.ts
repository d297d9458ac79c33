import type { ShellCommandRecord } from '../../shared/records/tools';
import type { ReplyFrame } from '../chat/clientFrame';

export interface ShellOutcome {
  readonly stdout: string;
  readonly stderr: string;
  /** Null when the command ran out of time. */
  readonly code: number | null;
}

/** What became of a shell call with one command; a text is the reason why it could not run at all. */
export function shellOutcome(
  reply: Extract<ReplyFrame, { type: 'tool.exec_result' }>,
): ShellOutcome | string {
  if (!reply.ok) return reply.error.message;
  const record = (reply.result as { output?: readonly Partial<ShellCommandRecord>[] } | null)?.output?.[0];
  if (!record?.outcome) return 'The computer gave no result.';
  const { stdout = '', stderr = '', outcome } = record;
  return { stdout, stderr, code: outcome.type === 'exit' ? outcome.exit_code : null };
}

export function summaryOf(outcome: ShellOutcome | string): string {
  if (typeof outcome === 'string') return outcome;
  return outcome.code === null ? 'Stopped, as it took too long' : `Exit code ${outcome.code}`;
}
