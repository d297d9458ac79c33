import { toast } from 'sonner';
import type { ArchicadOpsOutcome } from '../../../../shared/cad/archicad/operations';
import { sessionOf } from '../../../../shared/cad/revision';
import { isRecord } from '../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { EditQueue } from '../../kit/edits/EditQueue';
import { noteSlowEdit } from '../../kit/edits/noteSlowEdit';
import { placementStatus, refusedEdit, replyOf } from '../../kit/edits/outcome';
import type {
  ArchicadEditorStore,
  ArchicadEdits,
  ArchicadOutcome,
  EditSpec,
  PendingEdit,
} from '../editorTypes';
import { activeDatabaseId, databaseOfElement, liveWriteBlock, unsentReason } from '../store/readers';
import { createHistory } from './history';
import { editLabel } from './labels';
import { archicadOutcome, askToDelete, isShownByCaller, reportEditProblems } from './messages';
import { forLaterRun, isOfProject } from './operations';
import { type PreparedEdit, prepareEdit } from './prepareEdit';
import { showEdit } from './showEdit';

const MAX_PENDING_CREATES = 8;
const PROGRAM = 'Archicad';

/** Sends the edits of one tab and shows their effect before Archicad has responded. */
export function createArchicadEdits(store: ArchicadEditorStore): ArchicadEdits & { readonly end: Stop } {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`edits of ${src}`);

  /** `isQueued`: whether the queue keeps the edit if Archicad has not received it. */
  async function attempt(edit: PendingEdit, isQueued = false): Promise<ArchicadOutcome> {
    const mustWait = !isQueued && queue.olderThan(edit) !== undefined;
    const prepared = prepareEdit(state(), edit, mustWait);
    if ('status' in prepared) {
      if (prepared.status === 'refused' && !isShownByCaller(edit.spec)) toast.message(prepared.message);
      return prepared;
    }
    const { label } = prepared;
    const showAnswer = showEdit(store, owner, edit, prepared.types);
    const sent = { src, id: edit.id, label, program: PROGRAM };
    const answer = await noteSlowEdit(sent, send(edit, prepared));
    showAnswer(answer);
    reportEditProblems({ store, owner, edits }, edit, label, answer, isQueued);
    return archicadOutcome(answer, label);
  }

  async function send(edit: PendingEdit, { label, operations }: PreparedEdit): Promise<ArchicadOpsOutcome> {
    const { revision, databaseId, stories } = edit;
    try {
      return await dolva.archicad.ops(src, {
        key: edit.id,
        label,
        expected: { revision },
        operations,
        ...(stories && { stories }),
        ...(databaseId !== null && { databaseId }),
      });
    } catch (error) {
      console.error('An edit got no answer', error);
      return { status: 'unknown', message: '' };
    }
  }

  const queue = new EditQueue<PendingEdit>({
    src,
    hasKeys: false,
    show: state().setPending,
    isReadable: ({ spec }) => isRecord(spec) && 'op' in spec,
    subjectsOf: ({ spec, ids }) => (isOfProject(spec) ? ['project'] : ids),
    canSend: () => !liveWriteBlock(state().live) && !state().live?.agentBusy,
    send: (edit) => {
      const { revision } = edit;
      // After a restart, nothing is known about the changes since an older revision.
      const isKnown = sessionOf(revision) === sessionOf(state().live?.revision);
      return attempt({ ...edit, revision: isKnown ? revision : null }, true);
    },
  });
  owner.own(queue.end);

  const { noteRunning, ...history } = createHistory(store);
  const storiesOf = (databaseId: string | null) => (databaseId === null ? state().plan?.stories : undefined);

  const edits: ArchicadEdits & { readonly end: Stop } = {
    ...history,
    async runEdit(
      spec,
      ids = ownIds(spec) ?? state().selected,
      databaseId = isOfProject(spec) ? null : databaseOfElement(state(), ids[0]),
      revision = state().live?.revision ?? null,
      stories = storiesOf(databaseId),
    ) {
      const edit: PendingEdit = {
        id: spec.op === 'create' ? spec.key : crypto.randomUUID(),
        label: editLabel(spec, ids),
        createdAt: Date.now(),
        spec,
        ids,
        databaseId,
        revision,
        ...(stories && { stories }),
      };
      const attempted = attempt(edit);
      // Reservations can't be undone.
      if (spec.op !== 'ac.reserve' && spec.op !== 'ac.release') {
        noteRunning({ key: edit.id, label: edit.label, outcome: attempted });
      }
      const outcome = await attempted;
      if (outcome.status === 'waiting') queue.hold({ ...edit, spec: forLaterRun(spec) });
      return outcome;
    },
    async runCreate(spec, databaseId = activeDatabaseId(state()), stories = storiesOf(databaseId)) {
      const label = editLabel(spec, []);
      /** Offers to retry, because the user would have to draw the element again. */
      const refuse = (reason: string): ArchicadOutcome => {
        const message = `${label}: ${reason}`;
        const answer = { status: 'offline', message } as const;
        const edit = { spec, ids: [], databaseId, stories };
        reportEditProblems({ store, owner, edits }, edit, label, answer, false);
        return refusedEdit(message, true);
      };
      const creating = state().sent.filter((edit) => edit.spec.op === 'create' && edit.until === undefined);
      const isFull = creating.length >= MAX_PENDING_CREATES;
      const refusal =
        unsentReason(state().live) ??
        (isFull ? 'Archicad is still placing what you drew: wait a moment.' : null);
      if (refusal !== null) return { status: 'failed', created: [], outcome: refuse(refusal) };
      const outcome = await edits.runEdit(spec, spec.hostIds ?? [], databaseId, undefined, stories);
      const reply = replyOf(outcome);
      const created = reply?.createdByOp[0] ?? reply?.created ?? [];
      return { status: placementStatus(outcome), created, outcome };
    },
    deleteSelection() {
      const { selected } = state();
      if (selected.length === 0) return;
      askToDelete(store, selected, (revision) => {
        void edits.runEdit({ op: 'ac.delete' }, selected, undefined, revision);
      });
    },
    applyPending: () => queue.apply(),
    end: owner.end,
  };

  owner.own(
    store.subscribe((now, before) => {
      // After a restart of Archicad, nothing can be undone, and no event says so.
      const isReopened = sessionOf(now.live?.revision) !== sessionOf(before.live?.revision);
      if (isReopened || now.lastEvent !== before.lastEvent) void history.readUndo();
      queue.offer();
    }),
  );
  void history.readUndo();
  return edits;
}

const ownIds = (spec: EditSpec): readonly string[] | undefined => ('ids' in spec ? spec.ids : undefined);
