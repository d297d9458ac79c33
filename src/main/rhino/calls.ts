import type { RhinoEditKind } from '../../shared/cad/rhino/link';
import type { RhinoOpsResult } from '../../shared/cad/rhino/operations';
import { isRecord } from '../../shared/isRecord';
import { fieldsOf, numberOr, textOr, textsOf } from '../../shared/read';
import { BridgeError, isAnswerLost } from '../cad/requests/bridgeRequest';
import { sendWithKey, sendWithoutRepeat } from '../cad/requests/lostAnswers';
import { rhinoRequest } from './bridge';
import { OwnEdits } from './live/OwnEdits';
import type {
  RhinoBridge,
  RhinoDocument,
  RhinoEditorCalls,
  RhinoHolder,
  RhinoJournals,
  RhinoLive,
} from './parts';

const EDIT_MS = 300_000;

const UNKNOWN = {
  status: 'unknown',
  message:
    'Rhino did not respond, so Dolva does not know whether this was done. Check the model before you try again.',
} as const;
const BUSY = { status: 'busy', message: 'Dolva is working in this model.' } as const;
const BAD_REQUEST: RhinoOpsResult = {
  status: 'failed',
  code: 'bad_request',
  message: 'path and operations are required',
};

const DOING: Readonly<Record<RhinoEditKind, string>> = {
  ops: 'changing the model',
  undo: 'undoing a step',
  redo: 'redoing a step',
  save: 'saving the model',
  command: 'running a command',
};

interface Edit {
  readonly file: string;
  readonly kind: RhinoEditKind;
  readonly body: Readonly<Record<string, unknown>>;
  /** The Rhino and its document as they were before the edit. */
  readonly holder: RhinoHolder;
}

interface CallParts {
  readonly bridge: RhinoBridge;
  readonly journals: RhinoJournals;
  readonly live: Pick<RhinoLive, 'rhinoEditExpectation'>;
}

export function createRhinoEditorCalls({ bridge, journals, live }: CallParts): RhinoEditorCalls {
  const ownEdits = new OwnEdits();

  const send = async (edit: Edit): Promise<unknown> => {
    const { file, kind, body, holder } = edit;
    const write = (timeoutMs: number) => bridge.rhinoWrite(holder.port, kind, file, body, timeoutMs);
    if (kind === 'ops') return typeof body.key === 'string' ? sendWithKey(write, EDIT_MS) : write(EDIT_MS);
    // A command isn't retried, because the state of the document doesn't show whether it ran.
    if (kind === 'command') return write(EDIT_MS);
    const isDone = async () => {
      const now = await bridge.documents.find(file);
      return now.status === 'open' ? isEditDone(kind, holder.document, now.holder.document) : null;
    };
    return (await sendWithoutRepeat('Rhino', () => write(EDIT_MS), isDone)) ?? {};
  };

  const calls: RhinoEditorCalls = {
    rhinoReadCall(file, route, body) {
      const options = { body: { ...body, document: file } };
      return resultOf(
        bridge.inRhino(file, ({ port }) => rhinoRequest(port, 'POST', route, options), 'normal', 'reading'),
      );
    },

    rhinoUiCall(file, route, body) {
      const show = ({ port }: RhinoHolder) => bridge.rhinoWrite(port, route, file, body);
      return resultOf(bridge.inRhino(file, show, 'high', 'showing something'));
    },

    async rhinoEditCall(file, kind, body, label) {
      const change = async (holder: RhinoHolder): Promise<RhinoOpsResult> => {
        if (await bridge.rhinoAgentBusy(file)) return BUSY;
        const expected = body.expected && { expected: ownEdits.addTo(file, body.expected) };
        const sent = send({ file, kind, body: { ...body, ...expected }, holder });
        const answer = await sent.then(
          (result): RhinoOpsResult => ({ status: 'ok', result }),
          (error: unknown) => (isAnswerLost(error) ? UNKNOWN : mapRhinoError(error)),
        );
        const counter = answer.status === 'ok' ? numberOr(fieldsOf(answer.result).counter, null) : null;
        if (counter !== null) ownEdits.note(file, holder.document, counter);
        const { serial, revision } = holder.document;
        await journals.appendRhinoJournal(file, {
          document_serial: serial,
          source: 'editor',
          kind,
          ids: [],
          label,
          result: answer.status === 'ok' ? 'applied' : answer.status,
          revision_before: revision,
        });
        return answer;
      };
      return bridge.inRhino(file, change, 'high', DOING[kind]).catch(mapRhinoError);
    },

    async rhinoOpsCall(path, batch) {
      if (typeof path !== 'string' || !isRecord(batch) || !Array.isArray(batch.operations)) {
        return BAD_REQUEST;
      }
      // New objects depend on nothing in the document, so they are also created if Rhino has been restarted.
      const isNew = batch.operations.every((operation) => isRecord(operation) && isIndependent(operation));
      const { expected: given, ...rest } = batch;
      const expected = isNew ? null : (given ?? live.rhinoEditExpectation(path));
      const body = { ...rest, ...(expected && { expected }) };
      return calls.rhinoEditCall(path, 'ops', body, textOr(batch.label, undefined));
    },
  };
  return calls;
}

/** Whether an operation creates an object without using others. An extrusion uses its curve. */
const isIndependent = ({ op, kind }: Readonly<Record<string, unknown>>): boolean =>
  op === 'rh.create' && kind !== 'extrude';

function isEditDone(kind: 'undo' | 'redo' | 'save', before: RhinoDocument, now: RhinoDocument): boolean {
  return kind === 'save' ? now.saves > before.saves : now.counter !== before.counter;
}

async function resultOf(request: Promise<unknown>): Promise<RhinoOpsResult> {
  try {
    return { status: 'ok', result: await request };
  } catch (error) {
    return mapRhinoError(error);
  }
}

export function mapRhinoError(error: unknown): RhinoOpsResult {
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof BridgeError)) return { status: 'failed', code: 'failed', message };
  const { code } = error;
  const detail = fieldsOf(error.detail);
  switch (code) {
    case 'stale':
      return { status: 'stale', message, ids: textsOf(detail.ids) };
    case 'command_running':
      return { status: 'command_running', message, prompt: textOr(detail.prompt, '') };
    case 'dialog':
      return { status: 'dialog', message: 'Rhino is showing a dialog. Close it, then try again.' };
    case 'busy':
      return { status: 'dialog', message: 'Rhino is busy. Try again in a moment.' };
    case 'unauthorized':
      return {
        status: 'rejected',
        code,
        message: 'Rhino could not verify that the request came from Dolva. Restart Rhino, then try again.',
      };
    case 'offline':
    case 'unreachable':
      return { status: 'offline', message };
    case 'rejected':
    case 'not_found':
    case 'unsupported':
    case 'undo_unavailable':
    case 'no_path':
      return { status: 'rejected', code, message };
    default:
      return { status: 'failed', code, message };
  }
}
