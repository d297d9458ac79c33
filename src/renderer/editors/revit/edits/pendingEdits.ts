import { toast } from 'sonner';
import { EditQueue } from '../../kit/edits/EditQueue';
import type { RevitCreateSpec, RevitEditSpec, RevitOutcome, RevitPendingOp } from '../editorTypes';
import { revitElementsById } from '../store/readers';
import type { EditDesk } from './desk';
import type { Placements } from './placements';
import type { ElementReads } from './reads';
import type { SelectionEdits } from './selectionEdits';

interface Others {
  readonly reads: Pick<ElementReads, 'refreshDetails'>;
  readonly selection: Pick<SelectionEdits, 'attempt'>;
  readonly placements: Pick<Placements, 'send'>;
}

/**
 * Holds edits while the agent works in the model. They are checked against the model as the agent leaves it.
 */
export function createPendingEdits(desk: EditDesk, others: () => Others): EditQueue<RevitPendingOp> {
  const { store, src, owner } = desk;
  const state = () => store.getState();

  /** Returns the elements that still exist. An element missing from the plans may still be in the model. */
  async function existingElements(ids: readonly string[]): Promise<readonly string[]> {
    if (!(await others().reads.refreshDetails(ids))) return ids;
    const { plan, details } = state();
    const drawn = revitElementsById(plan);
    return ids.filter((id) => drawn.has(id) || details.get(id)?.record !== null);
  }

  function dropEdit(label: string, what: string, ids: readonly string[]): RevitOutcome {
    toast.error(`${label} dropped: ${what} no longer in the model`);
    return { status: 'partly', reply: {}, refused: ids };
  }

  async function place(spec: RevitCreateSpec, again: () => void): Promise<RevitOutcome> {
    const existing = await existingElements(spec.dependsOn);
    const lost = spec.dependsOn.filter((id) => !existing.includes(id));
    if (lost.length > 0) return dropEdit(spec.label, `element ${lost.join(', ')} it was placed on is`, lost);
    return (await others().placements.send(spec, spec.key, again)).outcome;
  }

  async function edit(
    { id, label, ids }: RevitPendingOp,
    spec: RevitEditSpec,
    again: () => void,
  ): Promise<RevitOutcome> {
    const existing = await existingElements(ids);
    if (existing.length === 0) return dropEdit(label, 'its target is', ids);
    return others().selection.attempt(spec, existing, id, again);
  }

  const queue = new EditQueue<RevitPendingOp>({
    src,
    hasKeys: true,
    show: store.getState().setPendingOps,
    subjectsOf: ({ ids }) => ids,
    canSend: () => state().live?.state === 'live' && !state().agentBusy,
    send: (op, again) => (op.spec.type === 'create' ? place(op.spec, again) : edit(op, op.spec, again)),
  });
  owner.own(queue.end);
  owner.own(store.subscribe(() => queue.offer()));
  return queue;
}
