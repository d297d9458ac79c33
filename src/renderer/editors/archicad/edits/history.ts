import { toast } from 'sonner';
import type {
  ArchicadOpsOutcome,
  ArchicadStepOptions,
  ArchicadUndoState,
} from '../../../../shared/cad/archicad/operations';
import { becomes } from '../../kit/edits/becomes';
import { type EditOutcome, lostResponseMessage, refusedEdit, replyOf } from '../../kit/edits/outcome';
import { showWhileSlow } from '../../kit/edits/showWhileSlow';
import type { ArchicadEditorStore, ArchicadOutcome } from '../editorTypes';
import { activeView, showsOwnEdits, viewName } from '../store/readers';
import { noteGroupStep } from './createdGroups';
import { shortUndoLabel } from './labels';
import { archicadOutcome, editResultMessage, warnEditProblems } from './messages';
import { remapSelection } from './remapSelection';

/** Time in ms that the plan may take to show what Archicad has carried out. */
const MAX_PLAN_WAIT_MS = 10_000;

/** An edit without an outcome, which the editor already shows as done. */
export interface RunningEdit {
  /** Key of its request and of its undo step. */
  readonly key: string;
  readonly label: string;
  readonly outcome: Promise<ArchicadOutcome>;
}

/** Provides undo, redo and save. The core keeps the history, which all tabs and windows share. */
export function createHistory(store: ArchicadEditorStore) {
  const state = () => store.getState();
  const { src } = state();

  async function readUndo(): Promise<void> {
    try {
      state().setUndo(await dolva.archicad.undoState(src));
    } catch {
      // The last known state stays.
    }
  }

  /**
   * Key of the step that became the next one because the last undo was impossible. People then press the keys
   * again, although they don't want to undo an older step.
   */
  let unwantedKey: string | null = null;

  /** Edits that the next undos refer to, oldest first. */
  let running: readonly RunningEdit[] = [];

  function noteRunning(edit: RunningEdit): void {
    running = [...running, edit];
    const forget = () => {
      running = running.filter((other) => other !== edit);
    };
    edit.outcome.then(forget, forget);
  }

  /** Outcome of the latest undo or redo. */
  let lastStep: Promise<unknown> = Promise.resolve();

  function step(...args: Parameters<typeof runStep>): Promise<ArchicadOutcome> {
    const outcome = runStep(...args);
    lastStep = outcome;
    return outcome;
  }

  /** `edit` is the running edit that the user wants to undo, if it has no outcome yet. */
  async function runStep(
    direction: 'Undo' | 'Redo',
    options: ArchicadStepOptions = {},
    edit?: RunningEdit,
  ): Promise<ArchicadOutcome> {
    const { live, selected } = state();
    if (live?.agentBusy) {
      const block = 'Dolva is working in this project: undo once it finishes.';
      toast.message(block);
      return refusedEdit(block, true);
    }
    const isUndo = direction === 'Undo';
    const reply = dolva.archicad[isUndo ? 'undo' : 'redo'](src, options);
    // The plan doesn't change before Archicad has finished, and people would press the keys again.
    if (!edit) showWhileSlow(`${direction} is still running in Archicad.`, reply);
    const answer = await reply.catch((error: unknown): ArchicadOpsOutcome => {
      console.error(`${direction} got no answer`, error);
      return { status: 'unknown', message: '' };
    });
    // An edit that failed has already told the user why, and no older step may be undone instead.
    if (edit && !replyOf(await edit.outcome)) return refusedEdit(`${edit.label} was not done`);
    const outcome = archicadOutcome(answer, direction);
    switch (answer.status) {
      case 'ok': {
        const { result } = answer;
        state().noteDone(result);
        remapSelection(store, result.replaced, selected);
        state().staleDatabases();
        state().bumpNavRevision();
        warnEditProblems(direction, result.warnings);
        if (result.failed.length > 0) toast.warning(editResultMessage(answer, direction));
        else {
          // What was undone can now be redone, and the other way round.
          const label = isUndo ? result.undo.redoLabel : result.undo.undoLabel;
          noteStep(direction, label);
          if (label !== null) noteGroupStep(store, label, !isUndo);
        }
        return outcome;
      }
      case 'not_undoable':
        state().setUndo(answer.undo);
        unwantedKey = isUndo ? answer.undo.undoKey : null;
        toast.message(answer.message);
        return outcome;
      case 'changed':
        state().setUndo(answer.undo);
        state().ask({
          title: `${direction} anyway?`,
          description: answer.message,
          confirmLabel: `${direction} anyway`,
          onConfirm: () => void step(direction, { force: true, ...keyOf(direction, answer.undo) }),
        });
        return outcome;
      default:
        toast.error(editResultMessage(answer, direction));
        await readUndo();
        return outcome;
    }
  }

  /**
   * Undoes an edit that is still running. The core runs both in order, so that no later edit is undone instead.
   */
  function undoRunning(edit: RunningEdit): Promise<ArchicadOutcome> {
    running = running.filter((other) => other !== edit);
    showWhileSlow(`Undo waits until Archicad has finished “${edit.label}”.`, edit.outcome);
    return step('Undo', { key: edit.key }, edit);
  }

  /**
   * Undoes the last edit, or the next step if no edit is running. Asks first if the user may still mean the
   * step that could not be undone.
   */
  async function undo(): Promise<ArchicadOutcome> {
    const last = running.at(-1);
    if (last) return undoRunning(last);
    const { undo: next, ask } = state();
    if (unwantedKey === null || next.undoKey !== unwantedKey || next.undoLabel === null) return step('Undo');
    const label = `“${next.undoLabel}”`;
    ask({
      title: `Undo ${label} instead?`,
      description: 'The last step could not be undone. This is the one before it.',
      confirmLabel: 'Undo',
      onConfirm() {
        unwantedKey = null;
        void step('Undo', keyOf('Undo', next));
      },
    });
    return refusedEdit(`Undo: waits for an answer about ${label}`, true);
  }

  function noteStep(direction: 'Undo' | 'Redo', label: string | null): void {
    const view = activeView(state());
    const parts = [label && shortUndoLabel(label), view && viewName(view, state().plan)].filter(Boolean);
    const done = `${direction} has been Done`;
    state().setCanvasNotice(parts.length > 0 ? `${parts.join(' / ')} - ${done}` : done);
  }

  const whenIdle = () => Promise.allSettled([lastStep, ...running.map(({ outcome }) => outcome)]);

  async function finishBefore(action: string): Promise<void> {
    const idle = whenIdle();
    showWhileSlow(`${action} waits until Archicad has finished the last edits.`, idle);
    await idle;
  }

  return {
    noteRunning,
    async areShown(databaseId: string | null): Promise<boolean> {
      await whenIdle();
      return becomes(store, (now) => showsOwnEdits(now, databaseId), MAX_PLAN_WAIT_MS);
    },
    finishBefore,
    readUndo,
    undo,
    redo: () => step('Redo'),
    async save(): Promise<EditOutcome> {
      await finishBefore('Save');
      const answer = await dolva.archicad.save(src).catch((error: unknown) => {
        console.error('Saving got no answer', error);
        return null;
      });
      if (answer?.status === 'ok') {
        toast.success('Saved in Archicad');
        return { status: 'done', reply: undefined };
      }
      const message = answer?.message ?? lostResponseMessage('Archicad', 'Save');
      toast.error(message);
      return answer ? refusedEdit(message, answer.status !== 'failed') : { status: 'unknown', message };
    },
  };
}

/** Returns the key of the step that the user is asked about, so that no other step can take its place. */
function keyOf(
  direction: 'Undo' | 'Redo',
  { undoKey, redoKey }: ArchicadUndoState,
): Pick<ArchicadStepOptions, 'key'> {
  const key = direction === 'Undo' ? undoKey : redoKey;
  return key === null ? {} : { key };
}
