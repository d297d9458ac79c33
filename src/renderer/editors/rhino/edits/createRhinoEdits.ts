import { toast } from 'sonner';
import type { RhinoOp, RhinoOpsReply, RhinoOpsResult } from '../../../../shared/cad/rhino/operations';
import { Owner, type Stop } from '../../../../shared/lifecycle';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { askTwice, lostAnswerMessage } from '../../kit/edits/lostAnswer';
import { type EditOutcome, refusedEdit } from '../../kit/edits/outcome';
import type { RhinoDocState, RhinoDocStore, RhinoEdits, RhinoQueuedEdit } from '../editorTypes';

/** Until edits are tried again that Rhino did not take, though everything looked as if it could. */
const RETRY_MS = 3000;

const NOT_OPEN = 'Open this model in Rhino to edit it here.';

type Refused = Exclude<RhinoOpsResult, { readonly status: 'ok' }>;

const isLost = ({ status }: RhinoOpsResult) => status === 'unknown';

const isWait = ({ status }: RhinoOpsResult) => status === 'busy' || status === 'command_running';

const canTakeEdits = ({ tier, live, command }: RhinoDocState) =>
  tier === 'live' && live?.agentBusy !== true && command?.active !== true;

/** Deleted objects are hidden at once, and have to come back when nothing comes of it. */
const deletedBy = (operations: readonly RhinoOp[]) =>
  operations.flatMap((operation) => (operation.op === 'rh.delete' ? operation.ids : []));

/** The one way by which a tab changes its document. What Rhino makes of it comes back as a patch. */
export function createRhinoEdits(store: RhinoDocStore): RhinoEdits & { readonly end: Stop } {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`edits of ${src}`);
  /** What our own edits have brought the document to, which the link may not have told yet. */
  let reached = { session: null as string | null, counter: 0 };
  let isSending = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  owner.own(() => clearTimeout(timer));
  const tryLater = () => {
    clearTimeout(timer);
    if (!owner.ended && state().pending.length > 0) timer = setTimeout(() => void sendPending(), RETRY_MS);
  };

  async function ask<Result>(request: Promise<RhinoOpsResult<Result>>): Promise<RhinoOpsResult<Result>> {
    return request.catch((error: unknown) => ({ status: 'unknown', message: coreErrorMessage(error) }));
  }

  async function send(
    { label, operations }: RhinoQueuedEdit,
    key: string = crypto.randomUUID(),
  ): Promise<RhinoOpsResult<RhinoOpsReply>> {
    const { live } = state();
    const session = live?.session ?? null;
    const counter = Math.max(live?.counter ?? 0, reached.session === session ? reached.counter : 0);
    const batch = { key, label, operations, ...(live && { expected: { session, counter } }) };
    const answer = await askTwice(() => ask(dolva.rhino.ops(src, batch)), isLost);
    if (answer.status === 'ok') reached = { session, counter: answer.result?.counter ?? counter };
    return answer;
  }

  function report(label: string, result: Refused): EditOutcome<never> {
    const message = messageOf(label, result);
    toast.error(message);
    state().log(message, 'error');
    if (isLost(result)) return { became: 'unknown', message };
    return refusedEdit(message, result.status === 'offline' || result.status === 'dialog' || isWait(result));
  }

  function refuse({ label, operations }: RhinoQueuedEdit, result: Refused): EditOutcome<never> {
    state().clearOptimistic(deletedBy(operations));
    return report(label, result);
  }

  /** In their order. What Rhino can't take after all waits on, with everything behind it. */
  async function sendPending(): Promise<void> {
    if (isSending || owner.ended || state().pending.length === 0 || !canTakeEdits(state())) return;
    isSending = true;
    const edits = [...state().takePending()];
    for (let edit = edits[0]; edit; edit = edits[0]) {
      const answer = await send(edit);
      if (isWait(answer)) break;
      edits.shift();
      if (answer.status !== 'ok') refuse(edit, answer);
    }
    store.setState(({ pending }) => ({ pending: [...edits, ...pending] }));
    isSending = false;
    tryLater();
  }
  owner.own(
    store.subscribe((next, before) => {
      if (canTakeEdits(next) && !canTakeEdits(before)) void sendPending();
    }),
  );

  async function steer(
    label: string,
    request: (path: string) => Promise<RhinoOpsResult>,
  ): Promise<EditOutcome> {
    if (state().tier !== 'live') return refusedEdit(NOT_OPEN, true);
    const answer = await ask(request(src));
    if (answer.status === 'rejected' && answer.code === 'undo_unavailable') {
      toast.message(answer.message);
      return refusedEdit(answer.message);
    }
    if (answer.status !== 'ok') return report(label, answer);
    if (label === 'Save') toast.success('Saved');
    return { became: 'done', reply: answer.result };
  }

  return {
    async run(label, operations) {
      const edit = { label, operations };
      if (state().tier !== 'live') {
        toast.error(NOT_OPEN);
        state().clearOptimistic(deletedBy(operations));
        return refusedEdit(NOT_OPEN, true);
      }
      const answer = await send(edit);
      if (answer.status === 'ok') return { became: 'done', reply: answer.result };
      if (!isWait(answer)) return refuse(edit, answer);
      state().enqueue(edit);
      const end = answer.status === 'busy' ? 'Dolva finishes in this model' : 'the command in Rhino ends';
      toast.message(`${label} will apply when ${end}.`);
      tryLater();
      return { became: 'waiting' };
    },
    undo: () => steer('Undo', dolva.rhino.undo),
    redo: () => steer('Redo', dolva.rhino.redo),
    save: () => steer('Save', dolva.rhino.save),
    end: owner.end,
  };
}

function messageOf(label: string, { status, message }: Refused): string {
  switch (status) {
    case 'stale':
      return `${label}: changed in Rhino since you started. Try again.`;
    case 'dialog':
      return 'Rhino is showing a dialog. Close it, then try again.';
    case 'offline':
      return message;
    case 'unknown':
      return lostAnswerMessage('Rhino', label);
    default:
      return `${label}: ${message}`;
  }
}
