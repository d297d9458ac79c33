import { randomUUID } from 'node:crypto';
import type {
  ArchicadOp,
  ArchicadOpsOutcome,
  ArchicadOpsRequest,
  ArchicadOpsResult,
  RefusedElement,
} from '../../../shared/cad/archicad/operations';
import { ArchicadBridgeError } from '../bridge';
import { inOpenProject, ProjectNotOpen } from '../openProject';
import type {
  ArchicadHolder,
  ArchicadInstances,
  ArchicadJournals,
  ArchicadPlans,
  ArchicadWatches,
} from '../parts';
import { archicadEditFailure, type EditContext } from './editContext';
import { createdIdsForUndo, type EditedArchicad, hasEffect, type OpResult } from './kinds';
import { type EditSpan, failureBetween, findCompletedOperation, findLostOutcome } from './lostAnswers';
import { uniqueIds } from './replies';
import {
  archicadOpTouchedIds,
  editedArchicad,
  leavesStep,
  makesUnknownIds,
  type RanOperation,
  runArchicadOp,
  runArchicadOpSequence,
  type SequenceResult,
} from './sequence';
import { runStepOperation } from './stepOperations';
import type { UndoHistory } from './UndoHistory';
import type { UndoStep } from './undoSteps';
import { inWorksheetWindow, onFloorPlanWindow } from './windows';

export interface ApplyParts {
  readonly instances: ArchicadInstances;
  readonly journals: ArchicadJournals;
  readonly plans: Pick<ArchicadPlans, 'noteCreatedElements'>;
  readonly watches: Pick<
    ArchicadWatches,
    'noteArchicadStoriesEdited' | 'archicadViewerWatching' | 'onArchicadWatched'
  >;
}

type StepRequest = Omit<ArchicadOpsRequest, 'expected'>;
export type StepMode = 'edit' | 'undo' | 'redo';

export type AppliedOutcome =
  | Exclude<ArchicadOpsOutcome, { readonly status: 'ok' }>
  | { readonly status: 'ok'; readonly result: Omit<ArchicadOpsResult, 'undo'> };

export interface AppliedStep {
  readonly outcome: AppliedOutcome;
  /** The step for the undo history, or null if there is nothing to undo. */
  readonly step: UndoStep | null;
  readonly replaced: readonly (readonly [old: string, now: string])[];
  /** The reason why this undo or redo can never succeed, or null if another attempt may. */
  readonly lapsed: string | null;
  /** Remaining operations of an undo that was interrupted after some of them were done, otherwise null. */
  readonly rest: readonly ArchicadOp[] | null;
}

/** Runs one edit, undo or redo, and makes the journal record its changes. */
export async function applyOpsStep(
  ctx: EditContext,
  request: StepRequest,
  mode: StepMode,
  history: UndoHistory,
  parts: ApplyParts,
): Promise<AppliedStep> {
  const { file, journal } = ctx;
  const { operations, label } = request;
  const touched = uniqueIds(operations.flatMap(archicadOpTouchedIds));
  const op = operations.length > 1 ? 'ac.batch' : (operations[0]?.op ?? null);
  const endNote = journal.noteEditorOp(operations.some(makesUnknownIds) ? [] : touched, op, label);

  const before = journal.revision();
  const first = await runUnderLock(ctx, request, mode, history, parts);
  const { cleanup, hasWritten } = first;
  const created = createdBy(first.ran);
  if (!request.databaseId) parts.plans.noteCreatedElements(file, created);
  const span = { journal, before, endedAt: Date.now() };
  history.settle();
  // Checked after a failure as well, so that the changes made before it become visible.
  await journal.check('write');
  endNote(created);
  const run = withFoundDone(request, first, span);
  const { ran, failure } = run;
  const results = ran.map(({ result }) => result);
  const replaced = results.flatMap((result) => result.replaced);
  // If an operation was refused before it changed anything, the operations before it remain valid and form a
  // step of their own.
  const isHalfDone = failure !== null && !run.isUnclear && ran.some(tookEffect);
  const isPartly = isHalfDone && mode !== 'undo';
  // The next undo continues with these operations. If it started from the beginning, it would move elements
  // twice.
  const rest = isHalfDone && mode === 'undo' ? operations.slice(ran.length) : null;
  if (failure && hasWritten && !isHalfDone) {
    history.doubt(journal.changesSince(before.counter ?? 0, before.session).sets);
  }
  if (hasWritten) journal.assumeModified();
  const hasStories = ran.some((each) => each.op.op === 'ac.stories' && each.result.failed.length === 0);
  if (hasStories) parts.watches.noteArchicadStoriesEdited(file);

  const left = isPartly ? notDone(operations.slice(ran.length), failure.error) : [];
  const failed = [...results.flatMap((result) => result.failed), ...left];
  const mayHaveChanged = run.isUnclear || (ran.some(tookEffect) && !isHalfDone);
  const lapsed = mode === 'edit' || failure || ran.some(tookEffect) ? null : lapseOf(results);
  const refusal =
    failure && !isPartly
      ? mayHaveChanged
        ? await findLostOutcome(request, run, span)
        : failureBetween(failure.error, rest !== null)
      : failed.length > 0 && !ran.some(tookEffect)
        ? { status: 'rejected' as const, failed, message: failed[0]?.message || 'Archicad refused the edit.' }
        : lapsed !== null
          ? { status: 'rejected' as const, failed, message: lapsed }
          : null;
  if (refusal) {
    history.addCleanup(cleanup);
    const line = { source: 'editor', kind: mode === 'edit' ? 'ops' : mode, ids: touched, op };
    const result = refusal.status === 'unknown' ? 'unknown' : 'failed';
    await parts.journals
      .appendJournalLine(file, { ...line, key: request.key, label, result })
      .catch((error: unknown) => console.warn('[archicad] journal line not written', error));
    return { outcome: refusal, step: null, replaced, lapsed, rest };
  }
  const { revision, counter } = journal.revision();
  const hasStep = mode !== 'undo' && operations.some(leavesStep);
  const step = hasStep ? stepOf(request, ran, cleanup, counter ?? 0) : null;
  // The data stored for undoing isn't needed if the step can't be undone.
  if (!step?.inverse) history.addCleanup(cleanup);
  return { outcome: { status: 'ok', result: resultOf(ran, left, revision) }, step, replaced, lapsed, rest };
}

/** Treats an operation whose response was lost as completed if the elements show that it was. */
function withFoundDone(request: StepRequest, run: RunUnderLock, span: EditSpan): RunUnderLock {
  const found = run.isUnclear ? findCompletedOperation(request, run, span) : null;
  if (!found) return run;
  const ran = [...run.ran, found];
  return {
    ...run,
    ran,
    isUnclear: false,
    failure: ran.length < request.operations.length ? run.failure : null,
  };
}

/** Lists the elements of the failed operation and of all operations after it as refused. */
function notDone(operations: readonly ArchicadOp[], error: unknown): readonly RefusedElement[] {
  const { message } = archicadEditFailure(error);
  return operations.flatMap((op, index) => {
    const ids = archicadOpTouchedIds(op);
    return (ids.length > 0 ? ids : [`new:${index}`]).map((id) => ({ id, message }));
  });
}

/**
 * Returns the reason why a step can never succeed, or null if another attempt may succeed for one of the
 * refused elements.
 */
function lapseOf(results: readonly OpResult[]): string | null {
  const isFinal = results.every(({ failed, lapsed }) => failed.length === 0 || lapsed !== null);
  return isFinal ? (results.find(({ lapsed }) => lapsed !== null)?.lapsed ?? null) : null;
}

const createdBy = (ran: readonly RanOperation[]): readonly string[] =>
  uniqueIds(ran.flatMap(({ result }) => result.created));

function resultOf(
  ran: readonly RanOperation[],
  left: readonly RefusedElement[],
  revisionAfter: string,
): Omit<ArchicadOpsResult, 'undo'> {
  const results = ran.map(({ result }) => result);
  const warnings = results.flatMap((result) => result.warnings);
  const replaced = results.flatMap((result) => result.replaced);
  return {
    created: createdBy(ran),
    ids: uniqueIds(results.flatMap(({ ok }) => ok)),
    failed: [...results.flatMap(({ failed }) => failed), ...left],
    createdGroups: results.flatMap(({ createdGroups }) => createdGroups),
    createdNavigatorItems: results.flatMap(({ createdNavigatorItems }) => createdNavigatorItems),
    createdByOp: results.map((result) => createdIdsForUndo(result) ?? result.created),
    ...(warnings.length > 0 && { warnings }),
    ...(replaced.length > 0 && { replaced }),
    revisionAfter,
  };
}

function stepOf(
  { key, label, databaseId, operations }: StepRequest,
  ran: readonly RanOperation[],
  cleanup: readonly ArchicadOp[],
  counterAfter: number,
): UndoStep {
  const inverse = inverseOf(ran);
  const created = ran.map(({ result }) => createdIdsForUndo(result));
  return {
    key,
    label,
    databaseId,
    // Without the operations that were skipped after one was refused.
    forward: operations.slice(0, ran.length),
    inverse,
    cleanup: inverse ? cleanup : [],
    ids: uniqueIds([...ran.flatMap(({ op }) => archicadOpTouchedIds(op)), ...createdBy(ran)]),
    created,
    unmatched: ran.flatMap(({ result }, index) => (created[index] ? [] : result.created)),
    counterAfter,
  };
}

function tookEffect({ op, result }: RanOperation): boolean {
  const { failed, lapsed } = result;
  // An operation on the whole project lists no elements, so it was successful if nothing failed.
  const isOfProject = failed.length === 0 && lapsed === null && archicadOpTouchedIds(op).length === 0;
  return isOfProject || hasEffect(result);
}

function inverseOf(ran: readonly RanOperation[]): readonly ArchicadOp[] | null {
  const inverse: ArchicadOp[] = [];
  for (const { undoing, result } of ran.toReversed()) {
    const operations = undoing?.undo(result);
    if (!operations) return null;
    inverse.push(...operations);
  }
  return inverse;
}

interface RunUnderLock extends SequenceResult {
  readonly hasWritten: boolean;
  /** Whether the failed operation may have been carried out, completely or in part. */
  readonly isUnclear: boolean;
}

async function runUnderLock(
  { file, port }: EditContext,
  { key, databaseId, operations }: StepRequest,
  mode: StepMode,
  history: UndoHistory,
  { instances }: Pick<ApplyParts, 'instances'>,
): Promise<RunUnderLock> {
  // The keys of all redos begin with the same characters, so a random one is used instead.
  const key8 = mode === 'undo' ? null : (mode === 'edit' ? key : randomUUID()).slice(0, 8);
  const isWorksheet = databaseId !== undefined;
  let hasWritten = false;
  let isRunning = false;
  let isUnclear = false;
  const archicad = editedArchicad(port, isWorksheet, () => {
    hasWritten = true;
    // Writes outside of an operation only prepare its undo and change no elements.
    isUnclear = isRunning;
  });
  const run = async () => {
    if (mode === 'edit') {
      const left = await cleanUp(editedArchicad(port, isWorksheet), history.takeCleanup());
      history.addCleanup(left);
    }
    const noteOperation = (isInOperation: boolean) => {
      isRunning = isInOperation;
      isUnclear = false;
    };
    const runOne = (of: EditedArchicad, op: ArchicadOp) =>
      mode === 'edit' ? runArchicadOp(of, op) : runStepOperation(of, op, () => isUnclear);
    return runArchicadOpSequence(archicad, operations, key8, noteOperation, runOne);
  };
  const task = async (holder: ArchicadHolder) => {
    // The project is now open in another Archicad, and its journal has to follow it there first.
    if (holder.port !== port) throw new ProjectNotOpen({ status: 'closed', isProgramRunning: true });
    return databaseId === undefined ? onFloorPlanWindow(port, run) : inWorksheetWindow(port, databaseId, run);
  };
  const result = await inOpenProject(instances.projects, file, task, 'high', 'changing the project').catch(
    (error: unknown) => ({
      ran: [],
      cleanup: [],
      failure: { error, undoing: null },
    }),
  );
  return { ...result, hasWritten, isUnclear };
}

/**
 * Deletes data that was stored for undoing. Returns the operations that are still to do because Archicad
 * could not be asked.
 */
async function cleanUp(
  archicad: EditedArchicad,
  operations: readonly ArchicadOp[],
): Promise<readonly ArchicadOp[]> {
  const left: ArchicadOp[] = [];
  for (const op of operations) {
    await archicad.run(op).catch((error: unknown) => {
      const isRefused = error instanceof ArchicadBridgeError && error.code === 'command_failed';
      if (!isRefused) left.push(op);
    });
  }
  return left;
}
