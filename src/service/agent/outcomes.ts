import type { RunEvent } from '../../shared/protocol/frames';
import type { PatchResult } from '../../shared/records/fileTools';
import type { ShellCommandRecord, ToolFailure } from '../../shared/records/tools';

/** Outcome of a tool call: its answer and a short summary for the user, or the reason for its failure. */
export type Outcome<Answer> =
  | { readonly answer: Answer; readonly summary: string; readonly pictures?: PictureFiles }
  | { readonly failure: string };

/** Paths of the images from a call. They are shown again when the chat is reopened. */
export type PictureFiles = Pick<Extract<RunEvent, { readonly type: 'tool.result' }>, 'image' | 'images'>;

export interface ShellAnswer {
  readonly stdout: string;
  readonly stderr: string;
  /** Exit code, or null if the command ran out of time. */
  readonly code: number | null;
}

/** Returns the outcome of a call that the app refused or couldn't carry out. */
export function failureOutcome<Answer>(
  { code, message }: ToolFailure,
  otherwise: Answer | undefined,
): Outcome<Answer> {
  if (code === 'exec_failed' && otherwise !== undefined) return { answer: otherwise, summary: '' };
  if (code === 'path_not_allowed') {
    const [, target] = /, a link to (.+)$/s.exec(message) ?? [];
    const place = target === undefined ? 'It is' : `It leads to ${target}, which is`;
    return {
      failure: `${place} outside this project. Attach it to your message so that I can use it. For a new file, attach its folder.`,
    };
  }
  // Error messages of tools begin with the tool's name, which means nothing to the user.
  return { failure: message.replace(/^\w+: /, '') };
}

/** Returns the outcome of a shell call with one command. */
export function shellOutcome(result: unknown): Outcome<ShellAnswer> {
  const record = (result as { output?: readonly Partial<ShellCommandRecord>[] } | null)?.output?.[0];
  if (!record?.outcome) return { failure: 'The computer returned no result.' };
  const { stdout = '', stderr = '', outcome } = record;
  if (outcome.type === 'timeout') {
    return { answer: { stdout, stderr, code: null }, summary: 'Stopped because it took too long' };
  }
  const { exit_code: code } = outcome;
  return { answer: { stdout, stderr, code }, summary: `Exit code ${code}` };
}

/** Returns the outcome of a function call. The caller knows the type of the answer. */
export function functionOutcome<Answer>(result: unknown): Outcome<Answer> {
  const { output } = (result ?? {}) as { readonly output?: Answer };
  return output === undefined
    ? { failure: 'The computer returned no result.' }
    : { answer: output, summary: '' };
}

/** What is known of a file that a patch has written. */
export type WrittenFile = Pick<PatchResult, 'version' | 'former'>;

export function patchOutcome(result: unknown): Outcome<WrittenFile> {
  const { status, output = '', ...written } = (result ?? {}) as Partial<PatchResult>;
  return status === 'completed' ? { answer: written, summary: output } : { failure: output };
}
