import { toast } from 'sonner';
import type { RevitEvent } from '../../../../shared/cad/revit/link';
import type { Stop } from '../../../../shared/lifecycle';
import { refusedEdit } from '../../kit/edits/outcome';
import type { RevitEditsController, RevitOutcome } from '../editorTypes';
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

const normalPath = (path: string) => path.replaceAll('\\', '/').toLowerCase();

type History = Pick<RevitEditsController, 'undo' | 'redo' | 'save' | 'workshared'>;

/** An undo or redo step requested from Revit. */
interface Step {
  readonly kind: 'undo' | 'redo';
  readonly resolve: (outcome: RevitOutcome) => void;
  stopWaiting: Stop;
}

/** Handles undo, redo and saving, and records the events that Revit reports. */
export function createRevitHistory(desk: EditDesk): History {
  const { store, src, owner } = desk;
  const state = () => store.getState();
  /** The step that Revit has been asked for but has not reported yet. */
  let openStep: Step | null = null;

  const settle = (outcome: RevitOutcome) => {
    openStep?.stopWaiting();
    openStep?.resolve(outcome);
    openStep = null;
  };

  const notNow = (message: string) => {
    toast.message(message);
    return refusedEdit(message, true);
  };

  async function step(kind: 'undo' | 'redo'): Promise<RevitOutcome> {
    const [name, doing] = kind === 'undo' ? ['Undo', 'Undoing'] : ['Redo', 'Redoing'];
    if (!desk.canEdit) return notNow(`${name} needs the desktop app with Revit open`);
    const { agentBusy, inflight, inflightCreates } = state();
    if (agentBusy) return notNow('Dolva is working in this model: undo waits for the run to finish');
    const message = 'Another edit is still on its way to Revit';
    // No message here: the toast of the previous step is still visible.
    if (openStep) return refusedEdit(message, true);
    if (inflight + inflightCreates > 0) return notNow(message);
    toast.loading(`${doing} in Revit…`, { id: UNDO });
    return new Promise((resolve) => {
      const request: Step = { kind, resolve, stopWaiting: () => {} };
      openStep = request;
      void post(request, name);
    });
  }

  async function post(request: Step, name: string): Promise<void> {
    const { kind } = request;
    state().beginOp();
    const result = await desk.ask(() => dolva.revit[kind](src, 1));
    state().endOp();
    // Revit may have reported the step before it responded.
    if (openStep !== request) return;
    if (result.status !== 'ok') {
      const message = revitStatusMessage(result, name);
      toast.error(message, { id: UNDO });
      settle(revitOutcome(result, message));
      return;
    }
    if (result.result.posted === false) {
      const message = `Nothing to ${kind}`;
      toast.message(message, { id: UNDO, duration: NOTHING_TOAST_MS });
      settle(refusedEdit(message));
      return;
    }
    request.stopWaiting = desk.later(CONFIRM_MS, () => {
      const message = `Revit has not ${kind === 'undo' ? 'undone' : 'redone'} anything yet`;
      toast.message(message, { id: UNDO, duration: LATE_MS });
      request.stopWaiting = desk.later(LATE_MS, () => settle({ status: 'unknown', message }));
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
    }
  }

  owner.own(() => settle({ status: 'unknown', message: 'The document was closed' }));
  owner.own(
    dolva.models.onRevitEvent((event) => {
      if (event.path === src) takeEvent(event);
    }),
  );

  const history: History = {
    undo: () => step('undo'),
    redo: () => step('redo'),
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
