/**
 * What became of an edit, a placement, an undo, a redo or a save, in each of the editors. Whoever gets one need not
 * tell the user, who has heard of it already, but goes on from it:
 *
 *     const outcome = await edits.runEdit(spec);
 *     const created = replyOf(outcome)?.created ?? [];   // there by now, even if a part was refused
 *     if (!isAccepted(outcome)) showWhatItWasBefore();   // neither done nor waiting for the agent
 *
 * An answer that got lost is neither yes nor no: what is "unknown" is never sent anew by itself.
 */
export type EditOutcome<Reply = unknown> =
  | { readonly status: 'done'; readonly reply: Reply }
  | { readonly status: 'partly'; readonly reply: Reply; readonly refused: readonly RefusedPart[] }
  | RefusedEdit
  /** For the agent, which works in the document. */
  | { readonly status: 'waiting' }
  | { readonly status: 'unknown'; readonly message: string };

export interface RefusedEdit {
  readonly status: 'refused';
  /** A sentence for the user. */
  readonly message: string;
  /** The program has not looked at it, so that the same edit may pass later. */
  readonly isUnseen: boolean;
}

/** An element that was left as it is. */
export interface RefusedPart {
  readonly id: string;
  readonly message: string;
}

export const refusedEdit = (message: string, isUnseen = false): RefusedEdit => ({
  status: 'refused',
  message,
  isUnseen,
});

/** What the program has answered, if it did anything at all. */
export function replyOf<Reply>(outcome: EditOutcome<Reply>): Reply | undefined {
  return outcome.status === 'done' || outcome.status === 'partly' ? outcome.reply : undefined;
}

/** Whether what the user has entered holds: it is done, or will be once the agent has finished. */
export const isAccepted = ({ status }: EditOutcome): boolean => status === 'done' || status === 'waiting';

/** What a tool that places elements goes on from. */
export type PlacementStatus = 'applied' | 'queued' | 'failed';

export function placementStatus({ status }: EditOutcome): PlacementStatus {
  if (status === 'waiting') return 'queued';
  return status === 'done' || status === 'partly' ? 'applied' : 'failed';
}
