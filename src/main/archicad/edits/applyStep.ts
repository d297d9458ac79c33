import { randomUUID } from 'node:crypto';
import { storiesIn } from '../../../shared/cad/archicad/answers/stories';
import { followStories } from '../../../shared/cad/archicad/followStories';
import type {
  ArchicadOp,
  ArchicadOpsOutcome,
  ArchicadOpsRequest,
  ArchicadOpsResult,
  RefusedElement,
} from '../../../shared/cad/archicad/operations';
import { ArchicadBridgeError } from '../bridge';
import { inOpenProject, ProjectNotOpen } from '../inOpenProject';
import type { ArchicadHolder, ArchicadInstances } from '../instances';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadLive } from '../live/live';
import type { ArchicadPlans } from '../plan/plans';
import { archicadEditFailure, type EditContext } from './editContext';
import { createdIdsForUndo, type EditedArchicad, hasEffect, NOTHING_DONE } from './kinds/operationKind';
import { readOpeningsByPosition, type WallOpenings } from './kinds/wallOpenings';
import { type EditSpan, failureBetween, findLostOutcome, type LostOutcome } from './lostAnswers';
import { uniqueIds } from './replies';
import {
  archicadOpTouchedIds,
  editedArchicad,
  leavesStep,
  makesUnknownIds,
  type RanOperation,
  repeatable,
  runArchicadOp,
  runArchicadOpSequence,
  runStepOperation,
  type SequenceResult,
} from './sequence';
import type { UndoHistory } from './undo/UndoHistory';
import type { UndoStep } from './undo/undoSteps';
import { inWorksheetWindow, onFloorPlanWindow } from './windows';

export interface ApplyParts {
  readonly instances: ArchicadInstances;
  readonly journals: ArchicadJournals;
  readonly plans: Pick<ArchicadPlans, 'noteCreatedElements'>;
  readonly live: Pick<
    ArchicadLive,
    | 'noteArchicadStoriesEdited'
    | 'noteArchicadAttributesEdited'
    | 'archicadViewerWatching'
    | 'onArchicadWatched'
  >;
}

type StepRequest = Omit<ArchicadOpsRequest, 'expected'>;
export type StepMode = 'edit' | 'undo' | 'redo';

export type AppliedOutcome =
  | Exclude<ArchicadOpsOutcome, { readonly status: 'ok' }>
  | { readonly status: 'ok'; readonly result: Omit<ArchicadOpsResult, 'undo'> };

type Refusal = LostOutcome | Extract<ArchicadOpsOutcome, { readonly status: 'rejected' }>;

export interface AppliedStep {
  readonly outcome: AppliedOutcome;
  /** The step for the undo history, or null if there is nothing to undo. */
  readonly step: UndoStep | null;
  readonly replaced: readonly (readonly [old: string, now: string])[];
  /** Remaining operations of an undo that was interrupted after some of them were done, otherwise null. */
  readonly rest: readonly ArchicadOp[] | null;
  /**
   * Doors and windows of the walls that an undo has deleted or a redo has recreated. Empty if no later step
   * can be redone, because only these need them.
   */
  readonly openings: WallOpenings;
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
  const { run, span } = await runAndRecord(ctx, request, mode, history, parts);
  const { ran, cleanup, openings, hasWritten } = run;
  const ending = endingOf(request, mode, run);
  const isInDoubt = ending.kind === 'unclear' || ending.kind === 'failed';
  if (hasWritten && isInDoubt) history.doubt(changesDuring(span));
  if (hasWritten) journal.assumeModified();
  const hasStories = ran.some(({ op, result }) => op.op === 'ac.stories' && result.failed.length === 0);
  if (hasStories) parts.live.noteArchicadStoriesEdited(file);
  const hasAttributes = ran.some(({ op }) => op.op === 'ac.attr.save' || op.op === 'ac.attr.delete');
  if (hasAttributes) parts.live.noteArchicadAttributesEdited(file);

  const replaced = ran.flatMap(({ result }) => result.replaced);
  if (ending.kind === 'done' || ending.kind === 'partly') {
    const { revision, counter } = journal.revision();
    const missing =
      ending.kind === 'partly' ? notDone(request.operations.slice(ran.length), ending.error) : [];
    const hasStep = mode !== 'undo' && request.operations.some(leavesStep);
    // A redo must not make the changes that the edit has held back. Redos keep all operations, so that their
    // new elements can be matched with those of the edit.
    const done = mode === 'edit' ? ran.filter(tookEffect).map(repeatable) : ran;
    const step = hasStep ? stepOf(request, run, done, counter ?? 0) : null;
    // The data stored for undoing isn't needed if the step can't be undone.
    if (!step?.inverse) history.addCleanup(cleanup);
    const outcome = { status: 'ok', result: resultOf(ran, missing, revision) } as const;
    return { outcome, step, replaced, rest: null, openings };
  }

  history.addCleanup(cleanup);
  const outcome = await refusalOf(ending, request, run, span);
  await noteRefusal(file, request, mode, outcome, parts);
  return {
    outcome,
    step: null,
    replaced,
    rest: ending.kind === 'halfUndone' ? ending.rest : null,
    openings,
  };
}

/** Runs the operations, and waits until the journal has recorded what they changed. */
async function runAndRecord(
  ctx: EditContext,
  request: StepRequest,
  mode: StepMode,
  history: UndoHistory,
  parts: ApplyParts,
): Promise<{ readonly run: RunUnderLock; readonly span: EditSpan }> {
  const { file, journal } = ctx;
  const { operations, label, databaseId } = request;
  const ids = operations.some(makesUnknownIds) ? [] : touchedBy(request);
  // Called before the edit is noted, so that changes by others aren't attributed to it.
  await journal.recordReported();
  const note = journal.noteEditorOp(ids, journalOpOf(request), label);
  const before = journal.revision();
  const run = await runUnderLock(ctx, request, mode, history, parts);
  const hasChanges = run.isUnclear || run.ran.some(tookEffect);
  const created = createdBy(run.ran);
  // The check below must not attribute changes by others to the edit.
  if (hasChanges) note.settle(created, refusedBy(run.ran));
  else note.drop();
  if (!databaseId) parts.plans.noteCreatedElements(file, created);
  const span = { journal, before, endedAt: Date.now() };
  history.settle();
  // Checked after a failure as well, so that the changes made before it become visible.
  await journal.check(hasChanges ? 'write' : 'read');
  note.end(created, journal.hasCheckedSince(span.endedAt));
  return { run, span };
}

const touchedBy = ({ operations }: StepRequest): readonly string[] =>
  uniqueIds(operations.flatMap(archicadOpTouchedIds));

/** Returns the name under which the journal lists the operations. */
const journalOpOf = ({ operations }: StepRequest): string | null =>
  operations.length > 1 ? 'ac.batch' : (operations[0]?.op ?? null);

const changesDuring = ({ journal, before }: EditSpan) =>
  journal.changesSince(before.counter ?? 0, before.session).sets;

/** How an edit, undo or redo has ended. */
type Ending =
  /** All operations ran. Some elements may have been refused. */
  | { readonly kind: 'done' }
  /**
   * An operation failed before it changed anything. The operations before it remain valid and form a step of
   * their own.
   */
  | { readonly kind: 'partly'; readonly error: unknown }
  /**
   * An undo failed between two operations. The next undo continues with the rest. If it started from the
   * beginning, it would move elements twice.
   */
  | { readonly kind: 'halfUndone'; readonly error: unknown; readonly rest: readonly ArchicadOp[] }
  /** The first operation failed before it changed anything. */
  | { readonly kind: 'failed'; readonly error: unknown }
  /** The failed operation may have been carried out, completely or in part. */
  | { readonly kind: 'unclear' }
  /** All operations ran without an effect. */
  | { readonly kind: 'refused'; readonly failed: readonly RefusedElement[] };

function endingOf(
  { operations }: StepRequest,
  mode: StepMode,
  { ran, failure, isUnclear }: RunUnderLock,
): Ending {
  const hasChanges = ran.some(tookEffect);
  if (failure) {
    const { error } = failure;
    if (isUnclear) return { kind: 'unclear' };
    if (!hasChanges) return { kind: 'failed', error };
    return mode === 'undo'
      ? { kind: 'halfUndone', error, rest: operations.slice(ran.length) }
      : { kind: 'partly', error };
  }
  if (hasChanges) return { kind: 'done' };
  const failed = ran.flatMap(({ result }) => result.failed);
  return failed.length > 0 ? { kind: 'refused', failed } : { kind: 'done' };
}

async function refusalOf(
  ending: Exclude<Ending, { readonly kind: 'done' | 'partly' }>,
  request: StepRequest,
  run: RunUnderLock,
  span: EditSpan,
): Promise<Refusal> {
  switch (ending.kind) {
    case 'unclear':
      return findLostOutcome(request, run, span);
    case 'failed':
    case 'halfUndone':
      return failureBetween(ending.error, ending.kind === 'halfUndone');
    case 'refused': {
      const { failed } = ending;
      return { status: 'rejected', failed, message: failed[0]?.message || 'Archicad refused the edit.' };
    }
  }
}

async function noteRefusal(
  file: string,
  request: StepRequest,
  mode: StepMode,
  { status }: Refusal,
  { journals }: Pick<ApplyParts, 'journals'>,
): Promise<void> {
  await journals
    .appendJournalLine(file, {
      source: 'editor',
      kind: mode === 'edit' ? 'ops' : mode,
      ids: touchedBy(request),
      op: journalOpOf(request),
      key: request.key,
      label: request.label,
      result: status === 'unknown' ? 'unknown' : 'failed',
    })
    .catch((error: unknown) => console.warn('[archicad] journal line not written', error));
}

/** Lists the elements of the failed operation and of all operations after it as refused. */
function notDone(operations: readonly ArchicadOp[], error: unknown): readonly RefusedElement[] {
  const { message } = archicadEditFailure(error);
  return operations.flatMap((op, index) => {
    const ids = archicadOpTouchedIds(op);
    return (ids.length > 0 ? ids : [`new:${index}`]).map((id) => ({ id, message }));
  });
}

/** Returns the elements of which no operation has changed anything. */
function refusedBy(ran: readonly RanOperation[]): readonly string[] {
  const changed = new Set(ran.flatMap(({ result }) => result.ok));
  const refused = ran.flatMap(({ result }) => result.failed.map(({ id }) => id));
  return refused.filter((id) => !changed.has(id));
}

const createdBy = (ran: readonly RanOperation[]): readonly string[] =>
  uniqueIds(ran.flatMap(({ result }) => result.created));

function resultOf(
  ran: readonly RanOperation[],
  missing: readonly RefusedElement[],
  revisionAfter: string,
): Omit<ArchicadOpsResult, 'undo'> {
  const results = ran.map(({ result }) => result);
  const warnings = results.flatMap((result) => result.warnings);
  const replaced = results.flatMap((result) => result.replaced);
  return {
    created: createdBy(ran),
    ids: uniqueIds(results.flatMap(({ ok }) => ok)),
    failed: [...results.flatMap(({ failed }) => failed), ...missing],
    createdGroups: results.flatMap(({ createdGroups }) => createdGroups),
    createdNavigatorItems: results.flatMap(({ createdNavigatorItems }) => createdNavigatorItems),
    createdByOp: results.map((result) => createdIdsForUndo(result) ?? result.created),
    ...(warnings.length > 0 && { warnings }),
    ...(replaced.length > 0 && { replaced }),
    revisionAfter,
  };
}

function stepOf(
  { key, label, databaseId }: StepRequest,
  { cleanup, stories }: RunUnderLock,
  ran: readonly RanOperation[],
  counterAfter: number,
): UndoStep {
  const inverse = inverseOf(ran);
  const created = ran.map(({ result }) => createdIdsForUndo(result));
  return {
    key,
    label,
    databaseId,
    stories,
    forward: ran.map(({ op }) => op),
    inverse,
    cleanup: inverse ? cleanup : [],
    ids: uniqueIds([...ran.flatMap(({ op }) => archicadOpTouchedIds(op)), ...createdBy(ran)]),
    created,
    unmatched: ran.flatMap(({ result }, index) => (created[index] ? [] : result.created)),
    counterAfter,
  };
}

function tookEffect({ op, result }: RanOperation): boolean {
  // An operation on the whole project lists no elements, so it was successful if nothing failed.
  const isOfProject = result.failed.length === 0 && archicadOpTouchedIds(op).length === 0;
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
  readonly stories: UndoStep['stories'];
  readonly openings: WallOpenings;
  readonly hasWritten: boolean;
  /** Whether the failed operation may have been carried out, completely or in part. */
  readonly isUnclear: boolean;
}

async function runUnderLock(
  { file, port }: EditContext,
  { key, databaseId, stories: storiesBefore = [], operations: requested }: StepRequest,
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
      history.addCleanup(await cleanUp(editedArchicad(port, isWorksheet), history.takeCleanup()));
    }
    const noteOperation = (isInOperation: boolean) => {
      isRunning = isInOperation;
      isUnclear = false;
    };
    const runOne = (of: EditedArchicad, op: ArchicadOp) =>
      mode === 'edit' ? runArchicadOp(of, op) : runStepOperation(of, op, () => isUnclear);
    const stories = isWorksheet ? [] : storiesIn(await archicad.tapir('GetStories'));
    const operations = followStories(requested, storiesBefore, stories);
    if (!operations) {
      const message = 'its story is no longer in the project';
      const result = { ...NOTHING_DONE, failed: [{ id: 'project', message, isHeldBack: true }] };
      const ran = requested.map((op) => ({ op, result, undoing: null }));
      return { ran, cleanup: [], failure: null, stories, openings: new Map() };
    }
    const isFollowed = mode === 'undo' && history.nextRedo !== null;
    const deleted = isFollowed ? operations.flatMap((op) => (op.op === 'ac.delete' ? op.ids : [])) : [];
    const before = await readOpeningsByPosition(archicad, deleted);
    const sequence = await runArchicadOpSequence(archicad, operations, key8, noteOperation, runOne);
    const isNeeded = mode === 'redo' && history.nextRedo?.openings?.size;
    const openings = isNeeded ? await readOpeningsByPosition(archicad, createdBy(sequence.ran)) : before;
    return { ...sequence, stories, openings };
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
      failure: { error },
      stories: [],
      openings: new Map(),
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
  const remaining: ArchicadOp[] = [];
  for (const op of operations) {
    await archicad.run(op).catch((error: unknown) => {
      const isRefused = error instanceof ArchicadBridgeError && error.code === 'command_failed';
      if (!isRefused) remaining.push(op);
    });
  }
  return remaining;
}
