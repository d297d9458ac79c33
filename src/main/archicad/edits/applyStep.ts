import { randomUUID } from 'node:crypto';
import type {
  ArchicadOp,
  ArchicadOpsOutcome,
  ArchicadOpsRequest,
  ArchicadOpsResult,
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
import type { EditedArchicad } from './kinds';
import { archicadOpLabel, archicadOpTouchedIds, createdIdsForUndo } from './opIds';
import { uniqueIds } from './replies';
import { editedArchicad, type RanOperation, runArchicadOpSequence, type SequenceResult } from './sequence';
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
  /** For the history; null when there is nothing to take back. */
  readonly step: UndoStep | null;
  readonly replaced: readonly (readonly [old: string, now: string])[];
}

/** Runs one edit, undo or redo, and has the journal see what it changed. */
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
  const op = archicadOpLabel(operations);
  const endNote = journal.noteEditorOp(operations.some(makesUnknownIds) ? [] : touched, op, label);

  const { ran, cleanup, failure, hasWritten } = await runUnderLock(ctx, request, mode, history, parts);
  const results = ran.map(({ result }) => result);
  const replaced = results.flatMap((result) => result.replaced);
  const failed = results.flatMap((result) => result.failed);
  const created = createdBy(ran);
  if (!request.databaseId) parts.plans.noteCreatedElements(file, created);
  history.setSettled(!failure || !hasWritten);
  // After a failure, too: what was done before it, or without an answer, has to show.
  await journal.check('write');
  endNote(created);
  if (hasWritten) journal.assumeModified();
  const hasStories = ran.some((each) => each.op.op === 'ac.stories' && each.result.failed.length === 0);
  if (hasStories) parts.watches.noteArchicadStoriesEdited(file);

  const refusal = failure
    ? archicadEditFailure(failure.error)
    : failed.length > 0 && !ran.some(tookEffect)
      ? { status: 'rejected' as const, failed, message: failed[0]?.message || 'Archicad refused the edit.' }
      : null;
  if (refusal) {
    history.addCleanup(cleanup);
    const line = { source: 'editor', kind: mode === 'edit' ? 'ops' : mode, ids: touched, op };
    await parts.journals
      .appendJournalLine(file, { ...line, key: request.key, label, result: 'failed' })
      .catch((error: unknown) => console.warn('[archicad] journal line not written', error));
    return { outcome: refusal, step: null, replaced };
  }
  const { revision, counter } = journal.revision();
  const leavesStep = mode !== 'undo' && !operations.every(({ op: kind }) => WITHOUT_STEP.includes(kind));
  const step = leavesStep ? stepOf(request, ran, cleanup, counter ?? 0) : null;
  // What can't be taken back needs nothing for the way back.
  if (!step?.inverse) history.addCleanup(cleanup);
  return { outcome: { status: 'ok', result: resultOf(ran, revision) }, step, replaced };
}

const createdBy = (ran: readonly RanOperation[]): readonly string[] =>
  uniqueIds(ran.flatMap(({ result }) => result.created));

function resultOf(ran: readonly RanOperation[], revisionAfter: string): Omit<ArchicadOpsResult, 'undo'> {
  const results = ran.map(({ result }) => result);
  const warnings = results.flatMap((result) => result.warnings);
  const replaced = results.flatMap((result) => result.replaced);
  return {
    created: createdBy(ran),
    ids: uniqueIds(results.flatMap(({ ok }) => ok)),
    failed: results.flatMap(({ failed }) => failed),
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
    forward: operations,
    inverse,
    cleanup: inverse ? cleanup : [],
    ids: uniqueIds([...operations.flatMap(archicadOpTouchedIds), ...createdBy(ran)]),
    created,
    unmatched: ran.flatMap(({ result }, place) => (created[place] ? [] : result.created)),
    counterAfter,
  };
}

const WITHOUT_STEP: readonly string[] = ['ac.reserve', 'ac.release'];

/** The journal then takes every change meanwhile for the editor's. */
const makesUnknownIds = ({ op }: ArchicadOp): boolean => op === 'ac.create' || op === 'ac.dimension.replace';

function tookEffect({ op, result }: RanOperation): boolean {
  const { ok, failed, created, createdGroups, createdNavigatorItems, createdAttributes } = result;
  const made = [ok, created, createdGroups, createdNavigatorItems, createdAttributes];
  // Of the project as a whole there is nothing to list.
  const isOfProject = failed.length === 0 && archicadOpTouchedIds(op).length === 0;
  return isOfProject || made.some((list) => list.length > 0);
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

async function runUnderLock(
  { file, port }: EditContext,
  { key, databaseId, operations }: StepRequest,
  mode: StepMode,
  history: UndoHistory,
  { instances }: Pick<ApplyParts, 'instances'>,
): Promise<SequenceResult & { readonly hasWritten: boolean }> {
  // The keys of all redos begin alike.
  const key8 = mode === 'undo' ? null : (mode === 'edit' ? key : randomUUID()).slice(0, 8);
  const isWorksheet = databaseId !== undefined;
  let hasWritten = false;
  const archicad = editedArchicad(port, isWorksheet, () => {
    hasWritten = true;
  });
  const run = async () => {
    if (mode === 'edit') {
      const left = await cleanUp(editedArchicad(port, isWorksheet), history.takeCleanup());
      history.addCleanup(left);
    }
    return runArchicadOpSequence(archicad, operations, key8);
  };
  const task = async (holder: ArchicadHolder) => {
    // Its journal has to follow it there first.
    if (holder.port !== port) throw new ProjectNotOpen({ is: 'closed', isProgramRunning: true });
    return databaseId === undefined ? onFloorPlanWindow(port, run) : inWorksheetWindow(port, databaseId, run);
  };
  const result = await inOpenProject(instances.projects, file, task, 'high').catch((error: unknown) => ({
    ran: [],
    cleanup: [],
    failure: { error },
  }));
  return { ...result, hasWritten };
}

/** Answers what is still to be done, because Archicad could not be asked. */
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
