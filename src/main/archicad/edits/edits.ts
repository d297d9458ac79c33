import {
  type ArchicadOp,
  type ArchicadOpsOutcome,
  type ArchicadOpsRequest,
  type ArchicadStepOptions,
  type ArchicadUndoState,
  NO_UNDO,
} from '../../../shared/cad/archicad/operations';
import { isRecord } from '../../../shared/isRecord';
import { DocumentMap } from '../../cad/DocumentMap';
import { createTaskQueue, type TaskQueue } from '../../taskQueue';
import type { ArchicadFacts } from '../facts';
import { inOpenProject } from '../inOpenProject';
import type { ArchicadHolder } from '../instances';
import { type AppliedOutcome, type ApplyParts, applyOpsStep } from './applyStep';
import { archicadEditContext, archicadEditFailure, checkOpsFresh, type EditContext } from './editContext';
import { createProjectFileActions, type ProjectFileActions } from './projectFile';
import { archicadOpTouchedIds, editedArchicad } from './sequence';
import { UndoHistory } from './undo/UndoHistory';
import { deleteUndoFavorites } from './undo/undoFavorites';
import { readUndoLosses } from './undo/undoLosses';
import type { UndoStep } from './undo/undoSteps';

const LEFT_MS = 5000;

interface EditedProject {
  readonly history: UndoHistory;
  /**
   * Runs edits, undos and redos one after the other, because each depends on the result of the previous one.
   */
  readonly queue: TaskQueue;
}

/** Runs the editor's changes of projects, and undoes them. */
export interface ArchicadEditing extends ProjectFileActions {
  runArchicadOps(path: string, request: ArchicadOpsRequest): Promise<ArchicadOpsOutcome>;
  undoArchicadStep(path: string, options?: ArchicadStepOptions): Promise<ArchicadOpsOutcome>;
  redoArchicadStep(path: string, options?: ArchicadStepOptions): Promise<ArchicadOpsOutcome>;
  archicadUndoStateOf(path: string): ArchicadUndoState;
}

export function createArchicadEditing(
  facts: Pick<ArchicadFacts, 'agentWork' | 'dialogs'>,
  parts: ApplyParts,
): ArchicadEditing {
  const projects = new DocumentMap<EditedProject>();
  /** Undos and redos that Archicad has refused once. */
  const refusedSteps = new WeakSet<UndoStep>();

  const projectOf = (file: string): EditedProject => {
    const known = projects.get(file);
    if (known) return known;
    const project = { history: new UndoHistory(), queue: createTaskQueue() };
    projects.set(file, project);
    return project;
  };

  /** Runs the task once all earlier tasks for the same project have ended. */
  const inProject = (
    file: string,
    task: (ctx: EditContext, history: UndoHistory) => Promise<ArchicadOpsOutcome>,
  ): Promise<ArchicadOpsOutcome> => {
    const { history, queue } = projectOf(file);
    return queue(async () => {
      try {
        const context = await archicadEditContext(file, facts, parts);
        if (!context.ok) return context.outcome;
        history.follow(context.ctx.journal);
        return await task(context.ctx, history);
      } catch (error) {
        return archicadEditFailure(error);
      }
    });
  };

  /** Returns what others would lose if the operations ran now. */
  const readLosses = (
    { file }: EditContext,
    databaseId: string | undefined,
    operations: readonly ArchicadOp[],
    purpose: string,
  ) => {
    const task = ({ port }: ArchicadHolder) =>
      readUndoLosses(editedArchicad(port, databaseId !== undefined), operations);
    return inOpenProject(parts.instances.projects, file, task, 'high', purpose);
  };

  /**
   * Returns the doors, windows and skylights that Archicad deletes together with the elements of an edit. Reads
   * nothing if the project hasn't changed since the user saw it.
   */
  const hostedInDeleted = async (
    ctx: EditContext,
    { databaseId, expected, operations }: ArchicadOpsRequest,
  ): Promise<readonly string[]> => {
    const deletions = operations.filter(({ op }) => op === 'ac.delete');
    const isCurrent = expected.revision === null || expected.revision === ctx.journal.revision().revision;
    if (deletions.length === 0 || isCurrent) return [];
    return (await readLosses(ctx, databaseId, deletions, 'changing the project')).hosted;
  };

  /**
   * Returns the reason why a step must leave the history without being done, or null. A step that Archicad
   * refuses every time would block those before it.
   */
  const reasonToDrop = (step: UndoStep, outcome: AppliedOutcome): string | null => {
    if (outcome.status !== 'rejected') return null;
    // Another attempt can't succeed either.
    if (outcome.failed.every(({ isHeldBack }) => isHeldBack)) return outcome.message;
    if (refusedSteps.has(step)) return 'Archicad has refused it twice';
    refusedSteps.add(step);
    return null;
  };

  /**
   * Deletes the data that undo has stored in the project. This happens after the last tab was closed, or at
   * the next start if that was missed.
   */
  const tidy = (file: string): Promise<void> => {
    const { history, queue } = projectOf(file);
    return queue(async () => {
      const journal = parts.journals.runningJournal(file);
      if (journal) history.follow(journal);
      const isLeft = !parts.live.archicadViewerWatching(file);
      if (!isLeft && !history.isEmpty) return;
      const clean = ({ port }: ArchicadHolder) => deleteUndoFavorites(editedArchicad(port, false));
      const held = await parts.instances.projects.whileOpen(file, clean);
      if (held.status !== 'open') return;
      history.clear();
      if (held.result) journal?.assumeModified();
    }).catch((error: unknown) => console.warn('[archicad] favorites of undo not deleted', error));
  };
  parts.live.onArchicadWatched((file, isWatched) => {
    // Waits after the last page has left, because a page that is being reloaded returns at once and needs its
    // undo history.
    if (isWatched) void tidy(file);
    else setTimeout(() => parts.live.archicadViewerWatching(file) || void tidy(file), LEFT_MS).unref();
  });

  return {
    ...createProjectFileActions(facts, parts),

    async runArchicadOps(path, request) {
      if (!isRequest(request)) return { status: 'failed', code: 'bad_request', message: 'Unknown edit.' };
      return inProject(path, async (ctx, history) => {
        const { revision } = request.expected;
        const touched = request.operations.flatMap(archicadOpTouchedIds);
        await ctx.journal.recordReported();
        const stale =
          checkOpsFresh(ctx.journal, revision, touched) ??
          checkOpsFresh(ctx.journal, revision, await hostedInDeleted(ctx, request));
        if (stale) return stale;
        const { outcome, step, replaced } = await applyOpsStep(ctx, request, 'edit', history, parts);
        if (step) history.push(step);
        history.rename(replaced);
        return withUndoState(outcome, history);
      });
    },

    undoArchicadStep: (path, options = {}) =>
      inProject(path, async (ctx, history) => {
        const step = history.nextUndo;
        if (!step) return unable('not_undoable', 'Nothing to undo.', history);
        if (isOther(step, options)) return unable('changed', otherText(step.label, 'undo'), history);
        if (!step.inverse) {
          history.drop(step);
          const keys = process.platform === 'darwin' ? '⌘Z' : 'Ctrl+Z';
          const message = `Dolva cannot undo “${step.label}”. Archicad's own Undo (${keys} in Archicad) can.`;
          return unable('not_undoable', message, history);
        }
        await ctx.journal.recordReported();
        const { label, databaseId, stories, inverse: operations } = step;
        const losses = await readLosses(ctx, databaseId, operations, 'undoing a step');
        // The history only knows who has added these elements once the journal has recorded them.
        if (losses.hosted.length > 0) await ctx.journal.check('read');
        if (losses.filled !== null) return dropped(step, 'undo', losses.filled, history);
        const questions = [
          ...(history.state.undoChanged ? [changedText(label, 'Undoing')] : []),
          ...hostedText(label, history.changedSince(step, losses.hosted).length),
          ...(losses.unknown === null ? [] : [`Undoing “${label}” ${losses.unknown}.`]),
        ];
        if (questions.length > 0 && options.force !== true) {
          return unable('changed', questions.join(' '), history);
        }
        const request = { key: `undo-${step.key}`, label: `Undo: ${label}`, databaseId, stories, operations };
        const applied = await applyOpsStep(ctx, request, 'undo', history, parts);
        const { outcome, replaced, rest, openings } = applied;
        const reason = reasonToDrop(step, outcome);
        if (reason !== null) return dropped(step, 'undo', reason, history);
        if (outcome.status === 'ok') history.undone(step, openings);
        if (rest) history.leaveToUndo(step, rest);
        history.rename(replaced);
        return withUndoState(outcome, history);
      }),

    redoArchicadStep: (path, options = {}) =>
      inProject(path, async (ctx, history) => {
        const step = history.nextRedo;
        if (!step) return unable('not_undoable', 'Nothing to redo.', history);
        if (isOther(step, options)) return unable('changed', otherText(step.label, 'redo'), history);
        const { label, databaseId, stories, forward: operations, broken } = step;
        if (broken !== undefined) return dropped(step, 'redo', broken, history);
        await ctx.journal.recordReported();
        if (history.hasRedoChanged && options.force !== true) {
          return unable('changed', changedText(label, 'Redoing'), history);
        }
        const request = { key: `redo-${step.key}`, label, databaseId, stories, operations };
        const applied = await applyOpsStep(ctx, request, 'redo', history, parts);
        const { outcome, replaced, openings } = applied;
        const reason = reasonToDrop(step, outcome);
        if (reason !== null) return dropped(step, 'redo', reason, history);
        if (outcome.status === 'ok') history.redone(step, applied.step, openings);
        history.rename(replaced);
        return withUndoState(outcome, history);
      }),

    archicadUndoStateOf(file): ArchicadUndoState {
      const journal = parts.journals.runningJournal(file);
      if (!journal) return projects.get(file)?.history.state ?? NO_UNDO;
      const { history } = projectOf(file);
      history.follow(journal);
      return history.state;
    },
  };
}

/** Operations aren't checked here, because an invalid one fails when it runs. */
function isRequest(request: unknown): request is ArchicadOpsRequest {
  if (!isRecord(request) || !isRecord(request.expected)) return false;
  const { key, label, operations } = request;
  const isNamed = typeof key === 'string' && typeof label === 'string';
  return isNamed && Array.isArray(operations) && operations.every(isRecord);
}

/** Whether the user has agreed to another step, because the history has changed since the question. */
const isOther = (step: UndoStep, { key }: ArchicadStepOptions): boolean =>
  key !== undefined && key !== step.key;

const otherText = (label: string, verb: 'undo' | 'redo'): string =>
  `The history has changed in the meantime. The next step to ${verb} is “${label}”.`;

const changedText = (label: string, doing: 'Undoing' | 'Redoing'): string =>
  `The elements of “${label}” changed in Archicad since. ${doing} it now overwrites that change.`;

function hostedText(label: string, count: number): readonly string[] {
  if (count === 0) return [];
  const added = count === 1 ? 'a door, window or skylight' : `${count} doors, windows or skylights`;
  return [`Undoing “${label}” also deletes ${added} added or changed since.`];
}

function unable(
  status: 'not_undoable' | 'changed',
  message: string,
  { state }: UndoHistory,
): ArchicadOpsOutcome {
  return { status, message, undo: state };
}

/** Discards a step that can never run, so that the next one can. */
function dropped(
  step: UndoStep,
  verb: 'undo' | 'redo',
  reason: string,
  history: UndoHistory,
): ArchicadOpsOutcome {
  history.drop(step);
  return unable('not_undoable', `Dolva cannot ${verb} “${step.label}”: ${reason}.`, history);
}

const withUndoState = (outcome: AppliedOutcome, { state }: UndoHistory): ArchicadOpsOutcome =>
  outcome.status === 'ok' ? { ...outcome, result: { ...outcome.result, undo: state } } : outcome;
