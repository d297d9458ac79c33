import type { RunEvent } from '../../shared/protocol/frames';
import type { PatchResult } from '../../shared/records/fileTools';
import type { ShellCommandRecord, ToolFailure } from '../../shared/records/tools';

/** What came of a tool call: its answer and a few words for the user, or why it failed. */
export type Outcome<Answer> =
  | { readonly answer: Answer; readonly summary: string; readonly pictures?: PictureFiles }
  | { readonly failure: string };

/** Where the pictures of a call lie, for when the chat is opened anew. */
export type PictureFiles = Pick<Extract<RunEvent, { readonly type: 'tool.result' }>, 'image' | 'images'>;

export interface ShellAnswer {
  readonly stdout: string;
  readonly stderr: string;
  /** Null when the command ran out of time. */
  readonly code: number | null;
}

/** Of a call that the app refused or could not carry out. */
export function failureOutcome<Answer>(
  { code, message }: ToolFailure,
  otherwise: Answer | undefined,
): Outcome<Answer> {
  if (code === 'exec_failed' && otherwise !== undefined) return { answer: otherwise, summary: '' };
  if (code === 'path_not_allowed') {
    const [, target] = /, a link to (.+)$/s.exec(message) ?? [];
    const place = target === undefined ? 'It lies' : `It leads to ${target}, which lies`;
    return { failure: `${place} outside this project. Attach it to your message, and I can use it.` };
  }
  // Tools begin with their own name, which says nothing to the user.
  return { failure: message.replace(/^\w+: /, '') };
}

/** Of a shell call with one command. */
export function shellOutcome(result: unknown): Outcome<ShellAnswer> {
  const record = (result as { output?: readonly Partial<ShellCommandRecord>[] } | null)?.output?.[0];
  if (!record?.outcome) return { failure: 'The computer gave no result.' };
  const { stdout = '', stderr = '', outcome } = record;
  if (outcome.type === 'timeout') {
    return { answer: { stdout, stderr, code: null }, summary: 'Stopped, as it took too long' };
  }
  const { exit_code: code } = outcome;
  return { answer: { stdout, stderr, code }, summary: `Exit code ${code}` };
}

/** Of a function, whose answer the caller knows. */
export function functionOutcome<Answer>(result: unknown): Outcome<Answer> {
  const { output } = (result ?? {}) as { readonly output?: Answer };
  return output === undefined ? { failure: 'The computer gave no result.' } : { answer: output, summary: '' };
}

export function patchOutcome(result: unknown): Outcome<null> {
  const { status, output = '' } = (result ?? {}) as Partial<PatchResult>;
  return status === 'completed' ? { answer: null, summary: output } : { failure: output };
}
