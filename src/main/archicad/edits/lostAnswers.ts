import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { ArchicadBridgeError } from '../bridge';
import { idsOf } from '../journal/ChangeLog';
import type { ArchicadJournal, JournalRevision } from '../parts';
import { archicadEditFailure, asSentence, type EditFailure } from './editContext';
import { NOTHING_DONE } from './kinds';
import { uniqueIds } from './replies';
import {
  archicadOpTouchedIds,
  isOneCommand,
  type RanOperation,
  type SequenceResult,
  showsInElements,
} from './sequence';

export interface Looked {
  readonly journal: ArchicadJournal;
  /** Before the edit. */
  readonly before: JournalRevision;
  readonly endedAt: number;
}

/**
 * The operation whose answer got lost, if its elements say that it was done. Null when they don't, or can't since
 * another one changed them, too.
 */
export function findCompletedOperation(
  { operations }: { readonly operations: readonly ArchicadOp[] },
  { ran, failure }: SequenceResult,
  { journal, before, endedAt }: Looked,
): RanOperation | null {
  const op = operations[ran.length];
  const isLost = failure?.error instanceof ArchicadBridgeError && failure.error.isLost;
  if (!op || !isLost || !isOneCommand(op) || !journal.hasCheckedSince(endedAt)) return null;
  const ok = archicadOpTouchedIds(op);
  const ids = uniqueIds(ok);
  const others = new Set(uniqueIds(ran.flatMap((each) => archicadOpTouchedIds(each.op))));
  const { complete, sets } = journal.changesSince(before.counter ?? 0, before.session);
  const changed = new Set(
    sets.flatMap(({ modified, deleted }) => (op.op === 'ac.delete' ? deleted : modified)),
  );
  const isDone = complete && ids.every((id) => changed.has(id) && !others.has(id));
  return isDone ? { op, result: { ...NOTHING_DONE, ok }, undoing: failure.undoing } : null;
}

export type FoundOut = EditFailure | { readonly status: 'unknown'; readonly message: string };

/**
 * What became of an edit that broke off after it had begun to change something, or whose answer got lost. Archicad
 * can't be asked about an edit, only what has changed since.
 */
export async function findLostOutcome(
  { label, operations }: { readonly label: string; readonly operations: readonly ArchicadOp[] },
  { ran, failure }: SequenceResult,
  { journal, before, endedAt }: Looked,
): Promise<FoundOut> {
  const failed = archicadEditFailure(failure?.error);
  const error = failure?.error instanceof ArchicadBridgeError ? failure.error : null;
  const why = asSentence(error?.reason ?? failed.message);
  // The check after the edit may have failed for the same reason.
  if (!journal.hasCheckedSince(endedAt)) await journal.check('write');
  const { complete, sets } = journal.changesSince(before.counter ?? 0, before.session);
  const unknown = (found: string) => ({ status: 'unknown' as const, message: `${label}: ${why} ${found}` });
  if (!complete || !journal.hasCheckedSince(endedAt)) {
    return unknown('Nobody can say whether it was done: look in Archicad before you do it again.');
  }
  const { length } = uniqueIds(sets.filter(({ source }) => source === 'editor').flatMap(idsOf));
  if (length > 0) {
    const changed = length === 1 ? 'One element has' : `${length} elements have`;
    return unknown(
      `${changed} changed by then: look in Archicad whether that is all. Its own Undo takes it back.`,
    );
  }
  // Refused outright: it has taken back what it had begun.
  if (!error?.isLost) return failed;
  if (!operations.slice(0, ran.length + 1).every(showsInElements)) {
    return unknown('Look in Archicad whether it was done before you do it again.');
  }
  return nothingChanged(why);
}

const nothingChanged = (why: string): EditFailure => ({
  status: 'failed',
  code: 'not_done',
  message: `${why} Nothing was changed: try again.`,
});

/**
 * Returns the outcome of an edit that failed between two changes. `isUndoHalfDone` tells that an undo had made the
 * first of its own.
 */
export function failureBetween(error: unknown, isUndoHalfDone: boolean): EditFailure {
  if (!(error instanceof ArchicadBridgeError) || error.code !== 'timeout') return archicadEditFailure(error);
  const why = asSentence(error.reason);
  if (!isUndoHalfDone) return nothingChanged(why);
  return { status: 'failed', code: 'not_done', message: `${why} A part is undone: undo again for the rest.` };
}
