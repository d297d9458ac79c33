/**
 * Result of an edit, a placement, an undo, a redo or a save, shared by all editors. The user has already been
 * informed, so callers only need to react to it:
 *
 *     const outcome = await edits.runEdit(spec);
 *     const created = replyOf(outcome)?.created ?? [];   // exists even if a part was refused
 *     if (!isAccepted(outcome)) showPreviousValue();     // neither done nor waiting for the agent
 *
 * If a response got lost, the edit may or may not have been applied. Edits with the status "unknown" are
 * therefore never repeated automatically.
 */
export type EditOutcome<Reply = unknown> =
  | { readonly status: 'done'; readonly reply: Reply }
  /** `refused` are the ids of the elements that were not changed. */
  | { readonly status: 'partly'; readonly reply: Reply; readonly refused: readonly string[] }
  | RefusedEdit
  /** The edit waits until the agent has finished working in the document. */
  | { readonly status: 'waiting' }
  | { readonly status: 'unknown'; readonly message: string };

export interface RefusedEdit {
  readonly status: 'refused';
  /** Sentence shown to the user. */
  readonly message: string;
  /** Whether the program never processed the edit, so that the same edit may succeed later. */
  readonly isUnseen: boolean;
}

export const refusedEdit = (message: string, isUnseen = false): RefusedEdit => ({
  status: 'refused',
  message,
  isUnseen,
});

/** Returns the program's response if at least a part of the edit was applied. */
export function replyOf<Reply>(outcome: EditOutcome<Reply>): Reply | undefined {
  return outcome.status === 'done' || outcome.status === 'partly' ? outcome.reply : undefined;
}

/**
 * Whether the user's input remains valid: the edit is done, or will be applied once the agent has finished.
 */
export const isAccepted = ({ status }: EditOutcome): boolean => status === 'done' || status === 'waiting';

/** Result of an edit, simplified for placement tools. */
export type PlacementStatus = 'applied' | 'queued' | 'failed';

export function placementStatus({ status }: EditOutcome): PlacementStatus {
  if (status === 'waiting') return 'queued';
  return status === 'done' || status === 'partly' ? 'applied' : 'failed';
}

export const lostResponseMessage = (program: string, label: string): string =>
  `${label}: the response from ${program} got lost. Check there whether it was done.`;
