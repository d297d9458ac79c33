import { toast } from 'sonner';
import type { PlanElement } from '../../../../shared/cad/plan';
import type { RevitOpsReply, RevitOpsResult } from '../../../../shared/cad/revit/operations';
import type { EditQueue } from '../../kit/edits/EditQueue';
import { noteSlowEdit } from '../../kit/edits/noteSlowEdit';
import { isAccepted, refusedEdit } from '../../kit/edits/outcome';
import type { FailureOptions } from '../../kit/edits/showFailure';
import { union, without } from '../../kit/ids';
import type { RevitEditSpec, RevitEditsController, RevitOutcome, RevitPendingOp } from '../editorTypes';
import { readRevitDetails } from '../revitReads';
import { lacksDetails, lacksOthersChange, revitElementsById, sendingIds } from '../store/readers';
import { buildRevitEditBatch } from './batches';
import { centreOf } from './centreOf';
import { type EditDesk, elementCount, LONG_TOAST_MS, OPTIMISTIC_MS } from './desk';
import { revitEditLabel } from './labels';
import {
  isLostAnswer,
  isUnseen,
  revitCascadeIds,
  revitFailedResult,
  revitOutcome,
  revitStatusMessage,
  revitWarnings,
  showOtherWarnings,
  showRevitWarnings,
} from './messages';
import type { ElementReads } from './reads';

type Ids = readonly string[];

const isMove = ({ type }: RevitEditSpec) => type === 'move' || type === 'rotate';

const ASK_ABOVE = 20;

export interface SelectionEdits
  extends Pick<RevitEditsController, 'runEdit' | 'deleteSelection' | 'rotateSelection'> {
  /**
   * Draws the edit, sends it, and reports the result, except while the agent is busy. Offers `again` if Revit
   * has not processed the edit or its response got lost. The key prevents the edit from being applied twice.
   */
  attempt(edit: RevitEditSpec, ids: Ids, key: string, again: () => void): Promise<RevitOutcome>;
}

/** Edits existing elements. */
export function createSelectionEdits(
  desk: EditDesk,
  { refreshDetails }: Pick<ElementReads, 'refreshDetails'>,
  queue: Pick<EditQueue<RevitPendingOp>, 'hold' | 'olderThan'>,
): SelectionEdits {
  const { store } = desk;
  const state = () => store.getState();
  /**
   * Resolves when the latest edit has ended, to the elements of all edits of this series that Revit has not
   * applied. A series ends when no edit is under way.
   */
  let unappliedIds: Promise<Ids> = Promise.resolve([]);

  async function run(edit: RevitEditSpec, ids: Ids, key: string): Promise<RevitOutcome> {
    const notNow = (message: string) => {
      toast.message(message);
      return refusedEdit(message, true);
    };
    if (ids.length === 0) return notNow('Select elements first');
    if (!desk.canEdit) {
      return notNow(`${revitEditLabel(edit, ids)}: edits need the desktop app with Revit open`);
    }
    const again = () => void run(edit, ids, key);
    const op = { id: key, label: revitEditLabel(edit, ids), spec: edit, ids, createdAt: Date.now() };
    const outcome: RevitOutcome =
      state().agentBusy || queue.olderThan(op)
        ? { status: 'waiting' }
        : await edits.attempt(edit, ids, key, again);
    if (outcome.status === 'waiting') {
      queue.hold(op);
      if (edit.type === 'delete') state().setSelected(without(state().selected, ids));
    }
    return outcome;
  }

  /**
   * Asks for confirmation if there are many elements. A few are deleted immediately, because Undo restores
   * them quickly.
   */
  function askToDelete(ids: Ids, onClick: () => void): void {
    if (ids.length <= ASK_ABOVE) {
      onClick();
      return;
    }
    const action = { label: 'Delete', onClick };
    const question = toast.message(`Delete ${elementCount(ids)}?`, { duration: OPTIMISTIC_MS, action });
    // The question ends when one of the elements is deselected.
    const stop = store.subscribe(({ selected }, before) => {
      if (selected === before.selected || without(ids, selected).length === 0) return;
      stop();
      toast.dismiss(question);
    });
    desk.owner.own(stop);
  }

  const edits: SelectionEdits = {
    runEdit: (edit, ids = state().selected) => run(edit, ids, crypto.randomUUID()),
    deleteSelection(ids = state().selected) {
      askToDelete(ids, () => void edits.runEdit({ type: 'delete', cascade: 'refuse' }, ids));
    },
    async rotateSelection(angleDeg, ids = state().selected) {
      if (ids.length === 0 || !Number.isFinite(angleDeg) || angleDeg === 0) return;
      const origin = centreOf(state(), ids);
      if (origin) await edits.runEdit({ type: 'rotate', angleDeg, origin }, ids);
      else toast.message('The selection has no extents to rotate about yet');
    },
    attempt(edit, ids, key, again) {
      const earlier = sendingIds(state()).length > 0 ? unappliedIds : null;
      draw(edit, ids, key);
      state().beginOp();
      const sending = earlier ? sendAfter(earlier, edit, ids, key, again) : send(edit, ids, key, again);
      unappliedIds = sending.then(async (outcome) => {
        const unapplied = (await earlier) ?? [];
        return isAccepted(outcome) ? unapplied : union(unapplied, ids);
      });
      return sending;
    },
  };

  /**
   * Sends an edit after the earlier ones have ended. It is dropped if Revit has not applied an earlier edit of the
   * same elements, because the user made it for the result of that edit.
   */
  async function sendAfter(
    earlier: Promise<Ids>,
    edit: RevitEditSpec,
    ids: Ids,
    key: string,
    again: () => void,
  ): Promise<RevitOutcome> {
    const label = revitEditLabel(edit, ids);
    const unapplied = await noteSlowEdit({ src: desk.src, id: key, label, program: 'Revit' }, earlier);
    // A deletion has the same result with and without the earlier edit.
    return edit.type === 'delete' || !ids.some((id) => unapplied.includes(id))
      ? send(edit, ids, key, again)
      : drop(edit, ids, key, 'not done, because Revit did not confirm the edit before', again);
  }

  /** Takes back an edit that has not been sent, and offers `again`. */
  function drop(edit: RevitEditSpec, ids: Ids, key: string, reason: string, again: () => void): RevitOutcome {
    const label = revitEditLabel(edit, ids);
    state().endOp();
    revert(edit, ids, key);
    noteFailure(edit, ids, 'refused', reason);
    desk.showFailure(label, reason, offer(edit, retryAction(edit, ids, again)));
    return refusedEdit(`${label}: ${reason}`, true);
  }

  async function send(
    edit: RevitEditSpec,
    chosen: Ids,
    key: string,
    again: () => void,
  ): Promise<RevitOutcome> {
    if (isMove(edit) && chosen.some((id) => lacksOthersChange(state(), id))) {
      const reason =
        'others changed this in Revit, and the plan does not show it yet. Try again in a moment.';
      return drop(edit, chosen, key, reason, again);
    }
    const pinned = edit.type === 'delete' ? await pinnedElements(chosen) : [];
    const ids = without(chosen, pinned);
    const result = ids.length > 0 && (await desk.change(buildRevitEditBatch(edit, ids, state(), key)));
    state().endOp();
    if (pinned.length > 0) keepPinned(edit, pinned, key);
    if (!result) return { status: 'partly', reply: {}, refused: pinned };
    const label = revitEditLabel(edit, ids);
    if (result.status === 'ok') settle(edit, ids, key, label, result.result);
    else revert(edit, ids, key);
    if (result.status !== 'ok' && result.status !== 'busy') refuse(edit, ids, label, result, again);
    const outcome = revitOutcome(result, revitStatusMessage(result, label));
    return outcome.status === 'done' && pinned.length > 0
      ? { ...outcome, status: 'partly', refused: pinned }
      : outcome;
  }

  /** Returns the elements that are pinned. Programs can delete them, although users of Revit can't. */
  async function pinnedElements(ids: Ids): Promise<Ids> {
    const unread = ids.filter((id) => lacksDetails(state(), id));
    const read = unread.length > 0 ? await readRevitDetails(desk.src, unread, []).catch(() => null) : null;
    return ids.filter((id) => (read?.elements.get(id) ?? state().details.get(id)?.record)?.pinned);
  }

  function keepPinned(edit: RevitEditSpec, pinned: Ids, key: string): void {
    revert(edit, pinned, key);
    const [are, were] = pinned.length === 1 ? ['is', 'was'] : ['are', 'were'];
    const message = `${elementCount(pinned)} ${are} pinned and ${were} not deleted. Unpin first (UP).`;
    noteFailure(edit, pinned, 'refused', message);
    toast.message(message, { duration: LONG_TOAST_MS });
  }

  function draw(edit: RevitEditSpec, ids: Ids, key: string): void {
    const { selected, drawSentEdit, setSelected } = state();
    drawSentEdit(key, { spec: edit, ids, viewIds: ids });
    if (edit.type === 'delete') setSelected(without(selected, ids));
  }

  function revert(edit: RevitEditSpec, ids: Ids, key: string): void {
    state().dropSentEdit(key);
    if (edit.type !== 'delete' || state().selected.length > 0) return;
    const elements = revitElementsById(state().plan);
    state().setSelected(ids.filter((id) => elements.has(id)));
  }

  /** Draws an edit that Revit has applied until the plan and the 3D model are patched, but not much longer. */
  function drawUntilShown(edit: RevitEditSpec, ids: Ids, key: string, until: string | null): void {
    state().drawSentEdit(key, { spec: edit, ids, viewIds: ids, until });
    desk.later(OPTIMISTIC_MS, () => state().dropSentEdit(key));
  }

  function settle(edit: RevitEditSpec, ids: Ids, key: string, label: string, reply: RevitOpsReply): void {
    const { results = [], revision_before, revision_after = null, replayed } = reply;
    // Doors and windows that move with their wall are not part of the response.
    const touched = union(
      results.flatMap(({ element_ids = [] }) => element_ids.map(String)),
      ids,
    );
    const located = results.flatMap(({ readback = [] }) =>
      readback.flatMap(({ id, location }) => (location ? String(id) : [])),
    );
    desk.takeReply(reply);
    if (edit.type === 'delete') {
      const [first] = results;
      const deleted = (first?.result?.deleted ?? first?.element_ids ?? []).map(String);
      const removed = union(deleted, ids);
      const patch = { path: desk.src, elements: [], removed, revision: revision_after, pending3d: true };
      state().applyPatch(patch);
      drawUntilShown(edit, removed, key, revision_after);
    } else if (isMove(edit)) {
      state().staleDetails(without(touched, located), null);
      drawUntilShown(edit, ids, key, revision_after);
    } else state().dropSentEdit(key);
    const warnings = revitWarnings(reply);
    desk.note({
      kind: 'ops',
      ids: ids.map(Number),
      op: opOf(edit),
      label,
      result: replayed ? 'replayed' : 'applied',
      revision_before,
      revision_after,
      warnings,
    });
    showRevitWarnings(`Revit warned while applying ${label}`, warnings);
  }

  function noteFailure(edit: RevitEditSpec, ids: Ids, result: 'refused' | 'failed', reason: string): void {
    desk.note({
      kind: 'ops',
      ids: ids.map(Number),
      op: opOf(edit),
      label: revitEditLabel(edit, ids),
      result,
      warnings: [reason],
      revision_before: state().revision,
    });
  }

  function refuse(
    edit: RevitEditSpec,
    ids: Ids,
    label: string,
    result: Exclude<RevitOpsResult, { readonly status: 'ok' | 'busy' }>,
    again: () => void,
  ): void {
    const cascade = result.status === 'rejected' && edit.type === 'delete' ? cascadeOf(result) : [];
    const deleteAll = () => void edits.runEdit({ type: 'delete', cascade: 'allow' }, ids);
    const isFirstTry = edit.type === 'delete' && edit.cascade === 'refuse';
    if (isFirstTry && cascade.length > 0 && areTheirTags(cascade, ids)) {
      deleteAll();
      return;
    }
    const message = revitStatusMessage(result, label);
    noteFailure(edit, ids, result.status === 'stale' ? 'refused' : 'failed', message);
    switch (result.status) {
      case 'stale': {
        if (result.current) state().setRevision(result.current);
        state().staleDetails(ids, null);
        if (edit.type === 'set' && edit.seen !== undefined) {
          void sendAgainIfUnchanged(edit, ids, label);
          return;
        }
        const retry = () => void refreshDetails(ids).then(() => edits.runEdit(edit, ids));
        desk.showFailure(label, message, offer(edit, retryAction(edit, ids, retry)));
        return;
      }
      case 'rejected':
        if (cascade.length > 0) {
          const hosted = elementCount(cascade).replace('element', 'hosted element');
          desk.showFailure('', `Deleting ${elementCount(ids)} also deletes ${hosted}`, {
            duration: LONG_TOAST_MS,
            action: { label: 'Delete them too', onClick: deleteAll },
          });
        } else if (edit.type === 'set' && typeof edit.value === 'string' && edit.value !== '') {
          // The typed text exists nowhere else.
          desk.showFailure(`${label} to “${edit.value}”`, message, { duration: Number.POSITIVE_INFINITY });
        } else desk.showFailure(label, message);
        showOtherWarnings(result.result, message);
        return;
      default:
        if (isUnseen(result) || isLostAnswer(result)) {
          const action = retryAction(edit, ids, again);
          desk.showFailure(label, message, offer(edit, action, isLostAnswer(result)));
        } else desk.showFailure(label, message);
    }
  }

  /**
   * Sends a typed value again if only other properties have changed in Revit. If someone else has set the same
   * parameter while the user was typing, that value is kept, and the user can overwrite it.
   */
  async function sendAgainIfUnchanged(
    { seen, ...edit }: Extract<RevitEditSpec, { readonly type: 'set' }>,
    ids: Ids,
    label: string,
  ): Promise<void> {
    await refreshDetails(ids);
    const overwrite = () => void edits.runEdit(edit, ids);
    const now = ids
      .flatMap((id) => state().details.get(id)?.record?.parameters[edit.key] ?? [])
      .find(({ value }) => value !== seen);
    if (!now) return overwrite();
    const text = now.display || String(now.value ?? '');
    const reason = `this was changed to “${text}” in Revit while you were typing, and was not overwritten`;
    desk.showFailure(label, reason, offer(edit, { label: 'Overwrite', onClick: overwrite }));
  }

  const retryAction = ({ type }: RevitEditSpec, ids: Ids, again: () => void) => ({
    label: 'Retry',
    onClick: () => (type === 'delete' ? askToDelete(ids, again) : again()),
  });

  /** Whether all elements that would also be deleted are tags of these elements only. */
  function areTheirTags(cascade: readonly number[], ids: Ids): boolean {
    const { plan, viewPlans } = state();
    const shown = [plan?.elements ?? [], ...[...viewPlans.values()].map(({ elements }) => elements)].flat();
    const tagged = new Map(shown.map((element) => [element.guid, taggedBy(element)]));
    return cascade.every((id) => {
      const taggedElements = tagged.get(String(id)) ?? [];
      return taggedElements.length > 0 && taggedElements.every((element) => ids.includes(element));
    });
  }

  return edits;
}

/**
 * Returns the options of a message that offers to repeat an edit. The message of a typed value stays until the user
 * responds, because the value exists nowhere else.
 */
const offer = (
  { type }: RevitEditSpec,
  action: NonNullable<FailureOptions['action']>,
  isLost = false,
): FailureOptions => ({
  action,
  duration: isLost || type === 'set' ? Number.POSITIVE_INFINITY : LONG_TOAST_MS,
});

const opOf = (edit: RevitEditSpec) => (edit.type === 'delete' ? 'revit.delete' : 'revit.update');

function cascadeOf(result: Extract<RevitOpsResult, { readonly status: 'rejected' }>): readonly number[] {
  const failed = revitFailedResult(result.result);
  return (failed && revitCascadeIds(failed)) ?? [];
}

const taggedBy = ({ annotation }: PlanElement): Ids =>
  annotation?.kind === 'tag' ? (annotation.tagged ?? []) : [];
