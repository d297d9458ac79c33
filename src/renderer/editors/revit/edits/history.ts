import { toast } from 'sonner';
import type { RevitEvent } from '../../../../shared/cad/revit/link';
import type { Stop } from '../../../../shared/lifecycle';
import { countLabel } from '../../../kit/text/text';
import { becomes } from '../../kit/edits/becomes';
import { refusedEdit } from '../../kit/edits/outcome';
import type { RevitDocState, RevitEditsController, RevitOutcome } from '../editorTypes';
import { placingCount, sendingIds } from '../store/readers';
import type { EditDesk } from './desk';
import { revitHistoryRows } from './historyRows';
import { revitOutcome, revitStatusMessage } from './messages';

const UNDO = 'revit-undo';
const SAVE = 'revit-save';
/** Time in ms after which the user is told that Revit has not reported an undo or redo step. */
const CONFIRM_MS = 8000;
/**
 * Time in ms for which no other step is requested after that. Revit may still undo the first one, for example
 * when a dialog closes, and a second request would then undo another step.
 */
const LATE_MS = 22_000;
const NOTHING_TOAST_MS = 3000;

/** Whether an undo must wait, because Revit would otherwise undo an older edit. */
const isBusy = (state: RevitDocState) => state.inflight + placingCount(state) > 0;

const normalPath = (path: string) => path.replaceAll('\\', '/').toLowerCase();

interface History extends Pick<RevitEditsController, 'undo' | 'redo' | 'save' | 'workshared'> {
  /**
   * Must be called when the user begins an edit. Cancels undo and redo steps that still wait, because they would
   * undo that edit.
   */
  noteNewEdit(): void;
}

const NAMES = { undo: 'Undo', redo: 'Redo' } as const;

/** An undo or redo step that the user has requested. */
interface Step {
  readonly kind: 'undo' | 'redo';
  readonly resolve: (outcome: RevitOutcome) => void;
  /** Time of the request in ISO format if it concerns an edit that was still on its way to Revit. */
  readonly undoesEditSince: string | null;
}

/** Handles undo, redo and saving, and records the events that Revit reports. */
export function createRevitHistory(desk: EditDesk): History {
  const { store, src, owner } = desk;
  const state = () => store.getState();
  /** The step that Revit has been asked for but has not reported yet. */
  let openStep: Step | null = null;
  let stopWaiting: Stop = () => {};
  let isOverdue = false;
  /** Steps that wait for the open one, or for an edit. They run one after the other. */
  let nextSteps: readonly Step[] = [];

  const settle = (outcome: RevitOutcome) => {
    stopWaiting();
    openStep?.resolve(outcome);
    openStep = null;
    isOverdue = false;
  };

  /** Cancels the steps that still wait. Returns their number. */
  function cancelNextSteps(reason: string): number {
    const cancelled = nextSteps;
    nextSteps = [];
    for (const { resolve } of cancelled) resolve(refusedEdit(reason, true));
    return cancelled.length;
  }

  const notNow = (message: string) => {
    toast.message(message);
    return refusedEdit(message, true);
  };

  async function step(kind: Step['kind']): Promise<RevitOutcome> {
    if (!desk.canEdit) return notNow(`${NAMES[kind]} needs the desktop app with Revit open`);
    if (state().agentBusy) return notNow('Dolva is working in this model: undo waits for the run to finish');
    // No message here: the toast of the overdue step is still visible.
    if (isOverdue) return refusedEdit('Revit has not reported the step before', true);
    const isEditing = sendingIds(state()).length + placingCount(state()) > 0;
    if (isEditing) toast.loading(`${NAMES[kind]} waits until Revit has applied the last edit…`, { id: UNDO });
    return new Promise((resolve) => {
      const undoesEditSince = isEditing ? new Date().toISOString() : null;
      nextSteps = [...nextSteps, { kind, resolve, undoesEditSince }];
      beginNextStep();
    });
  }

  function beginNextStep(): void {
    const [next, ...others] = nextSteps;
    const { history: entries } = state();
    if (!next || openStep || isBusy(state())) return;
    const { kind, undoesEditSince } = next;
    const lastEdit = entries.findLast((entry) => entry.source === 'editor' && entry.kind === 'ops');
    const isApplied = lastEdit?.result === 'applied' || lastEdit?.result === 'replayed';
    // Otherwise Revit would undo the edit before it.
    if (undoesEditSince !== null && !(isApplied && lastEdit.t >= undoesEditSince)) {
      const message = `${NAMES[kind]} cancelled, because Revit did not confirm the last edit`;
      toast.message(message, { id: UNDO });
      cancelNextSteps(message);
      return;
    }
    openStep = next;
    nextSteps = others;
    toast.loading(`${kind === 'undo' ? 'Undoing' : 'Redoing'} in Revit…`, { id: UNDO });
    void post(next);
  }

  async function post(request: Step): Promise<void> {
    const { kind } = request;
    state().beginOp();
    const result = await desk.ask(() => dolva.revit[kind](src, 1));
    state().endOp();
    // Revit may have reported the step before it responded.
    if (openStep !== request) return;
    if (result.status !== 'ok') {
      const message = revitStatusMessage(result, NAMES[kind]);
      toast.error(message, { id: UNDO });
      cancelNextSteps(message);
      settle(revitOutcome(result, message));
      return;
    }
    if (result.result.posted === false) {
      const message = `Nothing to ${kind}`;
      toast.message(message, { id: UNDO, duration: NOTHING_TOAST_MS });
      cancelNextSteps(message);
      settle(refusedEdit(message));
      return;
    }
    stopWaiting = desk.later(CONFIRM_MS, () => {
      isOverdue = true;
      const message = `Revit has not ${kind === 'undo' ? 'undone' : 'redone'} anything yet`;
      const cancelled = cancelNextSteps(message);
      const others = cancelled > 0 ? `. ${countLabel(cancelled, 'more step')} cancelled` : '';
      toast.message(message + others, { id: UNDO, duration: LATE_MS });
      stopWaiting = desk.later(LATE_MS, () => settle({ status: 'unknown', message }));
    });
  }

  function takeEvent(event: RevitEvent): void {
    const { kind, ids, revision, transactions, t, source } = event;
    state().noteEvent(event);
    state().appendHistory({
      t,
      source,
      ids,
      result: 'observed',
      revision_after: revision,
      kind: kind === 'change' ? 'doc-changed' : kind,
      ...(transactions.length > 0 && { op: transactions.join('; '), transactions }),
    });
    if (kind === openStep?.kind) {
      settle({ status: 'done', reply: { posted: true, revision_after: revision } });
      const [{ step = 'the last change' } = {}] = revitHistoryRows(state().history);
      toast.success(`${kind === 'undo' ? 'Undid' : 'Redid'}: ${step}`, { id: UNDO });
      beginNextStep();
    }
  }

  owner.own(
    store.subscribe((now) => {
      // The result of an edit is recorded right after the edit has ended.
      if (nextSteps.length > 0 && !isBusy(now)) queueMicrotask(beginNextStep);
    }),
  );
  owner.own(() => {
    const message = 'The document was closed';
    if (openStep || nextSteps.length > 0) toast.dismiss(UNDO);
    cancelNextSteps(message);
    settle({ status: 'unknown', message });
  });
  owner.own(
    dolva.models.onRevitEvent((event) => {
      if (event.path === src) takeEvent(event);
    }),
  );

  const history: History = {
    undo: () => step('undo'),
    redo: () => step('redo'),
    noteNewEdit() {
      const [next] = nextSteps;
      if (!next) return;
      const message = `${NAMES[next.kind]} cancelled, because you went on editing`;
      toast.message(message, { id: UNDO });
      cancelNextSteps(message);
    },
    workshared() {
      const { live, status } = state();
      const document = status?.documents?.find(({ path }) => normalPath(path) === normalPath(src));
      return live?.workshared ?? document?.is_workshared === true;
    },
    async save(sync = history.workshared()) {
      if (!desk.canEdit) return notNow('Save needs the desktop app with Revit open');
      if (state().agentBusy) {
        return notNow('Dolva is working in this model: save when the run has finished');
      }
      toast.loading(sync ? 'Synchronizing with central…' : 'Saving in Revit…', { id: SAVE });
      // The view already shows edits that Revit has yet to apply, so users expect them in the file.
      await becomes(store, ({ inflight }) => inflight === 0);
      state().beginOp();
      const result = await desk.ask(() => dolva.revit.save(src, { sync, comment: 'Dolva desktop' }));
      state().endOp();
      const fail = (message: string) => {
        toast.error(message, { id: SAVE });
        desk.note({ kind: 'save', ids: [], op: 'revit.save', result: 'failed', warnings: [message] });
        return message;
      };
      if (result.status !== 'ok') {
        return revitOutcome(result, fail(revitStatusMessage(result, sync ? 'Synchronize' : 'Save')));
      }
      const { saved, synced, revision = null } = result.result;
      if (saved === false) return refusedEdit(fail('Revit did not save the document'));
      const isSynced = synced ?? sync;
      state().noteSaved(isSynced ? 'synced' : 'saved', Date.now());
      if (revision) state().setRevision(revision);
      if (sync && !isSynced) {
        return refusedEdit(fail('Revit saved the model, but did not synchronize it with central'));
      }
      toast.success(isSynced ? 'Synchronized with central' : 'Saved', { id: SAVE });
      desk.note({ kind: 'save', ids: [], op: 'revit.save', result: 'applied', revision_after: revision });
      return { status: 'done', reply: result.result };
    },
  };
  return history;
}
