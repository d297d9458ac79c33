import type { ChatMessage } from '../../../../shared/protocol/frames';

/** Returns the message that began a run, or undefined as long as it is unknown. */
export function beginningOf(messages: readonly ChatMessage[], runId: string): ChatMessage | undefined {
  return messages.find(({ run_id, role }) => run_id === runId && role === 'user');
}

/**
 * Returns whether the signed-in user began a run, or undefined as long as the message that began it is
 * unknown. The members of a project see each other's runs, but each run may act only for the user who began
 * it: the members also know each other's machine ids, and could otherwise run commands on each other's
 * computers.
 */
export function isOwnRun(
  messages: readonly ChatMessage[],
  runId: string,
  userId: string | null,
): boolean | undefined {
  const beginning = beginningOf(messages, runId);
  return beginning && (beginning.user_id === null || beginning.user_id === userId);
}
