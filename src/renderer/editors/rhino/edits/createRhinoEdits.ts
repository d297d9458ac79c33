import { toast } from 'sonner';
import { parseRevision, sessionOf } from '../../../../shared/cad/revision';
import type {
  RhinoExpectation,
  RhinoOp,
  RhinoOpsReply,
  RhinoOpsResult,
} from '../../../../shared/cad/rhino/operations';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { EditQueue } from '../../kit/edits/EditQueue';
import { noteSlowEdit } from '../../kit/edits/noteSlowEdit';
import { type EditOutcome, lostResponseMessage, refusedEdit, replyOf } from '../../kit/edits/outcome';
import { showFailure } from '../../kit/edits/showFailure';
import { showWhileSlow } from '../../kit/edits/showWhileSlow';
import type { RhinoDocState, RhinoDocStore, RhinoEdits, RhinoOutcome, RhinoQueuedEdit } from '../editorTypes';
import { isSameUnit } from '../scene/frame';

const NOT_OPEN = 'Open this model in Rhino to edit it here.';
/** Time in ms for which deleted objects stay hidden if no patch removes them. */
const HIDDEN_MS = 2000;

/**
 * Whether the document is open in Rhino. Edits are possible even while the page is still reading the model.
 */
const isOpenInRhino = ({ tier, live }: RhinoDocState): boolean => tier === 'live' || live?.state === 'live';

type Refused = Exclude<RhinoOpsResult, { readonly status: 'ok' }>;

const isLost = ({ status }: RhinoOpsResult) => status === 'unknown';
/** Whether Rhino never received the edit. */
const isUnseen = ({ status }: RhinoOpsResult) => status === 'offline' || status === 'dialog';

const isNew = ({ op }: RhinoOp) => op === 'rh.create';
/** Whether an operation sets values that the user may have typed. They can also replace newer values. */
const setsValues = ({ op }: RhinoOp) => op === 'rh.attributes' || op === 'rh.usertext';
/** Returns the changed objects, or the part of the document that an operation changes. */
const subjectsOf = (operation: RhinoOp): readonly string[] => {
  if ('ids' in operation) return operation.ids;
  return isNew(operation) ? [] : [operation.op];
};
const hasLengths = (operation: RhinoOp) => isNew(operation) || operation.op === 'rh.transform';

const canTakeEdits = ({ tier, live, command }: RhinoDocState) =>
  tier === 'live' && live?.agentBusy !== true && command?.active !== true;

/** Returns the deleted objects. They are hidden before Rhino responds and must reappear if the edit fails. */
const deletedBy = (operations: readonly RhinoOp[]) =>
  operations.flatMap((operation) => (operation.op === 'rh.delete' ? operation.ids : []));

/** Sends all changes of a tab to Rhino. The results come back as patches. */
export function createRhinoEdits(store: RhinoDocStore): RhinoEdits & { readonly end: Stop } {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`edits of ${src}`);

  /** Edits without an outcome, oldest first. The next undo refers to the last of them. */
  let running: readonly Promise<RhinoOutcome>[] = [];
  /**
   * Resolves after the last undo, redo or save. Later edits are sent after that, because Rhino would undo them
   * instead.
   */
  let lastStep: Promise<unknown> = Promise.resolve();
  /** Data that is still being read for edits that can't be sent without it. */
  const preparing = new Set<Promise<unknown>>();

  async function ask<Result>(request: Promise<RhinoOpsResult<Result>>): Promise<RhinoOpsResult<Result>> {
    return request.catch((error: unknown) => ({ status: 'unknown', message: coreErrorMessage(error) }));
  }

  function now(): RhinoExpectation | null {
    const { live, revision } = state();
    if (!live) return null;
    const shown = parseRevision(revision);
    // Rhino may already have reported a change that the tab doesn't show yet.
    const isOfSession = shown !== null && shown.session === sessionOf(live.patchedTo);
    return { session: live.session, counter: isOfSession ? shown.counter : live.counter };
  }

  function send(
    { id, label, operations }: RhinoQueuedEdit,
    expected: RhinoExpectation | null,
  ): Promise<RhinoOpsResult<RhinoOpsReply>> {
    const batch = { key: id, label, operations, ...(expected && { expected }) };
    const response = lastStep.then(() => ask(dolva.rhino.ops(src, batch)));
    return noteSlowEdit({ src, id, label, program: 'Rhino' }, response);
  }

  /**
   * Offers to retry, so that the user doesn't have to repeat the work. The edit keeps its key, so Rhino never
   * applies it twice.
   */
  const offerRetry = (message: string, again: () => void, label?: string): void => {
    showFailure({ document: owner, src, label }, message, {
      action: { label: 'Retry', onClick: again },
      duration: Number.POSITIVE_INFINITY,
    });
  };

  function report(
    { label, operations = [] }: Pick<RhinoQueuedEdit, 'label'> & Partial<RhinoQueuedEdit>,
    result: Refused,
    again?: () => void,
  ): EditOutcome<never> {
    const message = messageOf(label, result);
    const isOverwriting = result.status === 'stale' && operations.every(setsValues);
    if (again && (isLost(result) || isUnseen(result) || isOverwriting)) {
      offerRetry(message, again, label);
    } else showFailure({ document: owner, src, label }, message);
    state().log(message, 'error');
    if (isLost(result)) return { status: 'unknown', message };
    return refusedEdit(message, isUnseen(result));
  }

  /** Sends an edit, and hides the objects that it deletes before Rhino responds. */
  async function apply(
    edit: RhinoQueuedEdit,
    since: RhinoExpectation | null = now(),
  ): Promise<RhinoOpsResult<RhinoOpsReply>> {
    const unit = state().catalog?.unit_scale_m;
    if (edit.unit && unit && !isSameUnit(edit.unit, unit) && edit.operations.some(hasLengths)) {
      const message = 'the unit of the model has changed since. Do it again in the new one.';
      return { status: 'rejected', code: 'unit_changed', message };
    }
    const deleted = deletedBy(edit.operations);
    const selected = deleted.filter((id) => state().selected.has(id));
    state().hideOptimistically(deleted);
    const answer = await send(edit, since);
    if (answer.status !== 'ok') {
      state().clearOptimistic(deleted);
      // They are still selected in Rhino, unless the user has selected others meanwhile.
      if (selected.length > 0 && state().selected.size === 0) state().setSelected(selected);
    } else if (deleted.length > 0) {
      // Rhino may have kept some of them, which no patch reports.
      setTimeout(() => state().clearOptimistic(deleted), HIDDEN_MS);
    }
    return answer;
  }

  function outcomeOf(
    edit: RhinoQueuedEdit,
    answer: RhinoOpsResult<RhinoOpsReply>,
    again: () => void,
  ): RhinoOutcome {
    if (answer.status === 'ok') {
      // The history already contains a running command under the name with which it was started.
      if (state().runner.name === null) state().log(edit.label);
      return { status: 'done', reply: answer.result };
    }
    if (answer.status === 'busy' || answer.status === 'command_running') return { status: 'waiting' };
    return report(edit, answer, again);
  }

  const queue = new EditQueue<RhinoQueuedEdit>({
    src,
    hasKeys: true,
    show: state().setPending,
    subjectsOf: ({ operations }) => operations.flatMap(subjectsOf),
    canSend: () => canTakeEdits(state()),
    // A command in Rhino ends soon and rarely changes anything that affects the waiting edit. Only edits that
    // waited for the agent need a confirmation, and those of an earlier session: if Rhino has crashed, the
    // document lacks its unsaved changes.
    asks: (edits) =>
      edits.some(({ waitsFor, session }) => waitsFor === 'agent' || session !== state().live?.session),
    send: async (edit, again) => outcomeOf(edit, await apply(edit), again),
  });
  owner.own(queue.end);
  owner.own(store.subscribe(() => queue.offer()));

  function hold(edit: RhinoQueuedEdit, waitsFor: RhinoQueuedEdit['waitsFor']): void {
    queue.hold({ ...edit, waitsFor }, waitsFor === 'command' ? 'the command in Rhino ends' : undefined);
  }

  function run(...args: Parameters<typeof runNow>): Promise<RhinoOutcome> {
    const outcome = runNow(...args);
    running = [...running, outcome];
    const forget = () => {
      running = running.filter((other) => other !== outcome);
    };
    outcome.then(forget, forget);
    return outcome;
  }

  async function runNow(edit: RhinoQueuedEdit, since = now()): Promise<RhinoOutcome> {
    if (!isOpenInRhino(state())) {
      // Only drawn objects are worth a retry. Everything else is quickly repeated by hand.
      const { label, operations } = edit;
      if (operations.some(isNew)) offerRetry(NOT_OPEN, () => void run(edit), label);
      else showFailure({ document: owner, src, label }, NOT_OPEN);
      return refusedEdit(NOT_OPEN, true);
    }
    const older = queue.olderThan(edit);
    if (older) {
      hold(edit, older.waitsFor);
      return { status: 'waiting' };
    }
    const answer = await apply(edit, since);
    if (answer.status === 'busy') hold(edit, 'agent');
    else if (answer.status === 'command_running') hold(edit, 'command');
    // After a refusal, the user has been told about the newer state and may replace it.
    const again = () => void run(edit, answer.status === 'stale' ? now() : since);
    return outcomeOf(edit, answer, again);
  }

  function inOrder(step: () => Promise<EditOutcome>): Promise<EditOutcome> {
    const outcome = lastStep.then(step);
    lastStep = outcome.catch(() => {});
    return outcome;
  }

  /** Discards the last edit that waits for Rhino. Returns null if there is none. */
  function discardLast(): EditOutcome | null {
    const last = state().pending.at(-1);
    if (!last) return null;
    queue.discard(last.id);
    return { status: 'done', reply: undefined };
  }

  /** Undoes the given edit. Without one, undoes the last change that the tab shows. */
  async function undo(edit = running.at(-1)): Promise<EditOutcome> {
    if (queue.isApplying || preparing.size > 0) {
      const message = 'Undo: the last edit is still being sent to Rhino. Try again when it is done.';
      toast.message(message);
      return refusedEdit(message, true);
    }
    const since = now();
    if (!edit) {
      // While Rhino can't undo anything, the last change that the user has made is among the waiting ones.
      const discarded = canTakeEdits(state()) ? null : discardLast();
      return discarded ?? inOrder(() => runAction('Undo', () => dolva.rhino.undo(src, since)));
    }
    running = running.filter((other) => other !== edit);
    showWhileSlow('Undo waits until Rhino has finished the last edit.', edit);
    return inOrder(async () => {
      const outcome = await edit;
      const discarded = outcome.status === 'waiting' ? discardLast() : null;
      if (discarded) return discarded;
      // The user has been told why the edit failed, and no older one may be undone instead.
      if (outcome.status === 'refused' || outcome.status === 'unknown') return outcome;
      const counter = replyOf(outcome)?.counter;
      const expected = since && counter !== undefined ? { ...since, counter } : since;
      return runAction('Undo', () => dolva.rhino.undo(src, expected));
    });
  }

  async function runAction(label: string, request: () => Promise<RhinoOpsResult>): Promise<EditOutcome> {
    if (!isOpenInRhino(state())) return refusedEdit(NOT_OPEN, true);
    const answer = await ask(request());
    if (answer.status === 'rejected' && answer.code === 'undo_unavailable') {
      toast.message(answer.message);
      return refusedEdit(answer.message);
    }
    if (answer.status !== 'ok') return report({ label }, answer);
    state().log(label === 'Save' ? 'Saved' : label);
    if (label === 'Save') toast.success('Saved');
    return { status: 'done', reply: answer.result };
  }

  return {
    run(label, operations, since) {
      const edit = { id: crypto.randomUUID(), createdAt: Date.now(), label, operations } as const;
      const { catalog, live } = state();
      const document = { unit: catalog?.unit_scale_m ?? null, session: live?.session ?? null };
      return run({ ...edit, ...document, waitsFor: 'agent' }, since);
    },
    now,
    prepare(reading) {
      preparing.add(reading);
      const end = () => preparing.delete(reading);
      reading.then(end, end);
      return reading;
    },
    undo,
    redo() {
      const since = now();
      return inOrder(() => runAction('Redo', () => dolva.rhino.redo(src, since)));
    },
    async save() {
      await Promise.allSettled(preparing);
      return inOrder(() => runAction('Save', () => dolva.rhino.save(src)));
    },
    applyPending: () => queue.apply(),
    offerRetry,
    end: owner.end,
  };
}

function messageOf(label: string, { status, message }: Refused): string {
  switch (status) {
    case 'stale':
      return `${label}: changed in Rhino since you started. Try again.`;
    case 'dialog':
    case 'offline':
      return message;
    case 'unknown':
      return lostResponseMessage('Rhino', label);
    default:
      return `${label}: ${message}`;
  }
}
