import { toast } from 'sonner';
import type { RevitEvent } from '../../../../shared/cad/revit/link';
import type { Stop } from '../../../../shared/lifecycle';
import type { RevitEditsController } from '../editorTypes';
import type { EditDesk } from './desk';
import { revitStatusMessage, revitUndoMessage } from './messages';

const UNDO = 'revit-undo';
const SAVE = 'revit-save';
/** As long may Revit take to tell that it has undone something. */
const CONFIRM_MS = 8000;
const NOTHING_TOAST_MS = 3000;

const normalPath = (path: string) => path.replaceAll('\\', '/').toLowerCase();

type History = Pick<RevitEditsController, 'undo' | 'redo' | 'save' | 'workshared'>;

/** Steps back and forth, saving, and all that Revit reports of itself. */
export function createRevitHistory(desk: EditDesk): History {
  const { store, src, owner } = desk;
  const state = () => store.getState();
  /** The step that Revit was asked for and has not reported. */
  let asked: { readonly kind: 'undo' | 'redo'; stopWaiting: Stop } | null = null;

  const forget = () => {
    asked?.stopWaiting();
    asked = null;
  };

  async function step(kind: 'undo' | 'redo'): Promise<void> {
    const [name, doing] = kind === 'undo' ? ['Undo', 'Undoing'] : ['Redo', 'Redoing'];
    if (!desk.canEdit) {
      toast.message(`${name} needs the desktop app with Revit open`);
      return;
    }
    const { agentBusy, inflight, inflightCreates, beginOp, endOp } = state();
    if (agentBusy) {
      toast.message('Dolva is working in this model: undo waits for the run to finish');
      return;
    }
    if (asked || inflight + inflightCreates > 0) return;
    toast.loading(`${doing} in Revit…`, { id: UNDO });
    const mine = { kind, stopWaiting: () => {} };
    asked = mine;
    beginOp();
    const result = await desk.ask(() => dolva.revit[kind](src, 1));
    endOp();
    if (result.status !== 'ok') {
      if (asked === mine) forget();
      toast.error(revitStatusMessage(result, name), { id: UNDO });
      return;
    }
    if (asked !== mine) return;
    const giveUp = () => {
      forget();
      toast.message(`Nothing to ${kind}`, { id: UNDO, duration: NOTHING_TOAST_MS });
    };
    if (result.result.posted === false) giveUp();
    else mine.stopWaiting = desk.later(CONFIRM_MS, giveUp);
  }

  function takeEvent(event: RevitEvent): void {
    const { kind, ids, revision, transactions, truncated, t, source } = event;
    state().noteEvent(event);
    if (kind === 'change' || kind === 'undo' || kind === 'redo') {
      state().staleDetails(truncated ? null : ids.map(String), revision);
    }
    state().appendHistory({
      t,
      source,
      ids,
      result: 'observed',
      revision_after: revision,
      kind: kind === 'change' ? 'doc-changed' : kind,
      ...(transactions.length > 0 && { op: transactions.join('; '), transactions }),
    });
    if (kind === asked?.kind) {
      forget();
      toast.success(revitUndoMessage(kind, transactions), { id: UNDO });
    }
  }

  owner.own(forget);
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
      if (!desk.canEdit) {
        toast.message('Save needs the desktop app with Revit open');
        return;
      }
      if (state().agentBusy) {
        toast.message('Dolva is working in this model: save when the run has finished');
        return;
      }
      toast.loading(sync ? 'Synchronizing with central…' : 'Saving in Revit…', { id: SAVE });
      state().beginOp();
      const result = await desk.ask(() => dolva.revit.save(src, { sync, comment: 'Dolva desktop' }));
      state().endOp();
      const entry = { kind: 'save', ids: [], op: 'revit.save' } as const;
      if (result.status !== 'ok') {
        toast.error(revitStatusMessage(result, sync ? 'Synchronize' : 'Save'), { id: SAVE });
        const warnings = [result.status === 'failed' ? result.message : result.status];
        desk.note({ ...entry, result: 'failed', warnings });
        return;
      }
      const { saved, synced, revision = null } = result.result;
      if (saved === false) {
        toast.error('Revit did not save the document', { id: SAVE });
        return;
      }
      const kind = synced || sync ? 'synced' : 'saved';
      toast.success(kind === 'synced' ? 'Synchronized with central' : 'Saved', { id: SAVE });
      state().noteSaved(kind, Date.now());
      if (revision) state().setRevision(revision);
      desk.note({ ...entry, result: 'applied', revision_after: revision });
    },
  };
  return history;
}
