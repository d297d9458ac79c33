import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { ArchicadBridgeError } from '../bridge';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import { idsOf, type JournalRevision } from '../journal/ChangeLog';
import { archicadEditFailure, asSentence, type EditFailure } from './editContext';
import { uniqueIds } from './replies';
import { type SequenceResult, showsInElements } from './sequence';

export interface EditSpan {
  readonly journal: ArchicadJournal;
  /** Revision before the edit. */
  readonly before: JournalRevision;
  readonly endedAt: number;
}

export type LostOutcome = EditFailure | { readonly status: 'unknown'; readonly message: string };

/**
 * Determines the outcome of an edit that was interrupted after its first change, or whose response was lost.
 * Archicad can't report the outcome of an edit, so this depends on what has changed since.
 */
export async function findLostOutcome(
  { label, operations }: { readonly label: string; readonly operations: readonly ArchicadOp[] },
  { ran, failure }: SequenceResult,
  { journal, before, endedAt }: EditSpan,
): Promise<LostOutcome> {
  const failed = archicadEditFailure(failure?.error);
  const error = failure?.error instanceof ArchicadBridgeError ? failure.error : null;
  const why = asSentence(error?.reason ?? failed.message);
  // The check after the edit may have failed for the same reason.
  if (!journal.hasCheckedSince(endedAt)) await journal.check('write');
  const { complete, sets } = journal.changesSince(before.counter ?? 0, before.session);
  const unknown = (found: string) => ({ status: 'unknown' as const, message: `${label}: ${why} ${found}` });
  if (!complete || !journal.hasCheckedSince(endedAt)) {
    return unknown('It is unknown whether this was done: check in Archicad before you try again.');
  }
  const { length } = uniqueIds(sets.filter(({ source }) => source === 'editor').flatMap(idsOf));
  if (length > 0) {
    const changed = length === 1 ? 'One element has' : `${length} elements have`;
    return unknown(
      `${changed} already changed: check in Archicad whether that is everything. Archicad’s own Undo reverts it.`,
    );
  }
  // Archicad has refused the edit and reverted what it had begun.
  if (!error?.isLost) return failed;
  if (!operations.slice(0, ran.length + 1).every(showsInElements)) {
    return unknown('Check in Archicad whether it was done before you try again.');
  }
  return nothingChanged(why);
}

const nothingChanged = (why: string): EditFailure => ({
  status: 'failed',
  code: 'not_done',
  message: `${why} Nothing was changed: try again.`,
});

/**
 * Returns the outcome of an edit that failed between two changes. `isUndoHalfDone` means that an undo had
 * already made some of its changes.
 */
export function failureBetween(error: unknown, isUndoHalfDone: boolean): EditFailure {
  if (!(error instanceof ArchicadBridgeError) || error.code !== 'timeout') return archicadEditFailure(error);
  const why = asSentence(error.reason);
  if (!isUndoHalfDone) return nothingChanged(why);
  return {
    status: 'failed',
    code: 'not_done',
    message: `${why} Only a part was undone: undo again for the rest.`,
  };
}
