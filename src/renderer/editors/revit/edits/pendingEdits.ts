import { toast } from 'sonner';
import { countLabel } from '../../kit/countLabel';
import type { RevitCreateSpec, RevitEditSpec, RevitEditsController, RevitPendingOp } from '../editorTypes';
import { revitElementsById } from '../store/views';
import type { EditDesk } from './desk';
import type { Placements } from './placements';
import type { ElementReads } from './reads';
import type { SelectionEdits } from './selectionEdits';

const OFFER = 'revit-pending';

interface Others {
  readonly reads: Pick<ElementReads, 'refreshDetails'>;
  readonly selection: Pick<SelectionEdits, 'attempt'>;
  readonly placements: Pick<Placements, 'send'>;
}

/** What came of an edit that had waited: the next one can go, it waits again, or it stopped those behind it. */
type Step = 'next' | 'waits' | 'stopped';

/** Edits that wait while the agent works in the model, and what becomes of them then. */
export function createPendingEdits(
  desk: EditDesk,
  { reads, selection, placements }: Others,
): Pick<RevitEditsController, 'applyPending' | 'discardPending'> {
  const { store, owner } = desk;
  const state = () => store.getState();
  let isApplying = false;

  const pending: Pick<RevitEditsController, 'applyPending' | 'discardPending'> = {
    async applyPending(id) {
      toast.dismiss(OFFER);
      // Two at a time would send the same edit twice.
      if (isApplying) return;
      isApplying = true;
      try {
        await applyAll(state().pendingOps.filter((op) => id === undefined || op.id === id));
      } finally {
        isApplying = false;
      }
    },
    discardPending(id) {
      toast.dismiss(OFFER);
      for (const op of state().pendingOps) {
        if (id !== undefined && op.id !== id) continue;
        if (op.spec.type === 'create') state().dropGhost(op.spec.key);
        state().dropPending(op.id);
      }
    },
  };

  async function applyAll(ops: readonly RevitPendingOp[]): Promise<void> {
    for (const op of ops) {
      if (state().agentBusy) {
        tellAgain();
        return;
      }
      if (!state().pendingOps.includes(op)) continue;
      const step = await apply(op);
      if (step === 'next') continue;
      const left = state().pendingOps.length;
      if (step === 'stopped' && left > 0)
        toast.message(`${countLabel(left, 'queued edit')} left in the queue`);
      return;
    }
  }

  const tellAgain = () => toast.message('Dolva is working in this model again: the queued edits wait');

  const apply = (op: RevitPendingOp): Promise<Step> =>
    op.spec.type === 'create' ? place(op, op.spec) : edit(op, op.spec);

  async function place(op: RevitPendingOp, spec: RevitCreateSpec): Promise<Step> {
    const elements = revitElementsById(state().plan);
    const gone = spec.dependsOn.filter((id) => !elements.has(id));
    if (gone.length > 0) {
      state().dropPending(op.id);
      state().dropGhost(spec.key);
      const whereto = `element ${gone.join(', ')} it was placed on`;
      toast.error(`${op.label} dropped: ${whereto} is no longer in the model`);
      return 'next';
    }
    state().dropPending(op.id);
    state().setGhostQueued(spec.key, false);
    const result = await placements.send(spec, spec.key, again);
    if (result.status === 'queued') return 'waits';
    const { outcome } = result;
    if (outcome.became !== 'refused' || !outcome.isUnseen) return 'next';
    const { key, story, ghost: shapes } = spec;
    state().addGhost({ key, story, shapes, created: null, until: null, queued: true, at: Date.now() });
    putBack(op);
    return 'stopped';
  }

  async function edit(op: RevitPendingOp, spec: RevitEditSpec): Promise<Step> {
    const elements = revitElementsById(state().plan);
    const ids = op.ids.filter((id) => elements.has(id));
    if (ids.length > 0) {
      // It is meant for the elements as the agent has left them.
      await reads.refreshDetails(ids);
      const outcome = await selection.attempt(spec, ids, op.id, again);
      if (outcome.became === 'waiting') {
        tellAgain();
        return 'waits';
      }
      // What Revit has not looked at is still the user's work.
      if (outcome.became !== 'refused' || !outcome.isUnseen) state().dropPending(op.id);
      if (outcome.became !== 'done') return 'stopped';
    }
    state().dropPending(op.id);
    return 'next';
  }

  /** It stays the first of them. */
  const putBack = (op: RevitPendingOp) =>
    store.setState(({ pendingOps }) => ({ pendingOps: [op, ...pendingOps] }));

  const again = () => void pending.applyPending();

  owner.own(
    store.subscribe(({ agentBusy, pendingOps }, before) => {
      if (pendingOps.length === 0 || agentBusy || !before.agentBusy) return;
      toast(`Dolva has finished. Apply ${countLabel(pendingOps.length, 'queued edit')}?`, {
        id: OFFER,
        duration: Number.POSITIVE_INFINITY,
        action: { label: `Apply ${countLabel(pendingOps.length, 'edit')}`, onClick: again },
        cancel: { label: 'Discard', onClick: () => pending.discardPending() },
      });
    }),
  );
  return pending;
}
