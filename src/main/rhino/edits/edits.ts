import type { RhinoEditKind } from '../../../shared/cad/rhino/link';
import type { RhinoExpectation, RhinoOpsBatch, RhinoOpsResult } from '../../../shared/cad/rhino/operations';
import { isRecord } from '../../../shared/isRecord';
import { fieldsOf, numberOr, textOr, textsOf } from '../../../shared/read';
import { BridgeError, isAnswerLost } from '../../cad/requests/bridgeRequest';
import { sendWithKey, sendWithoutRepeat } from '../../cad/requests/lostAnswers';
import type { RhinoDocument } from '../answers/document';
import type { RhinoBridge, RhinoHolder } from '../bridge';
import { mapRhinoError } from '../calls';
import { readRhinoChanges } from '../changes';
import type { RhinoJournals } from '../journal';
import type { RhinoLive } from '../live/live';
import { OwnEdits } from './OwnEdits';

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

type EditBody = Readonly<Record<string, unknown>> & { readonly expected?: RhinoExpectation };

interface Edit {
  readonly file: string;
  readonly kind: RhinoEditKind;
  readonly body: EditBody;
  /** The Rhino and its document as they were before the edit. */
  readonly holder: RhinoHolder;
}

interface EditParts {
  readonly bridge: RhinoBridge;
  readonly journals: RhinoJournals;
  readonly live: Pick<RhinoLive, 'rhinoEditExpectation'>;
}

/** Changes documents in Rhino for the viewer. */
export interface RhinoEditing {
  rhinoEditCall(path: string, kind: RhinoEditKind, body: EditBody, label?: string): Promise<RhinoOpsResult>;
  rhinoOpsCall(path: string, batch: RhinoOpsBatch): Promise<RhinoOpsResult>;
}

export function createRhinoEditing({ bridge, journals, live }: EditParts): RhinoEditing {
  const ownEdits = new OwnEdits();

  const send = async (edit: Edit): Promise<unknown> => {
    const { file, kind, body, holder } = edit;
    const write = (timeoutMs: number) => bridge.rhinoWrite(holder.port, kind, file, body, timeoutMs);
    if (kind === 'ops') return typeof body.key === 'string' ? sendWithKey(write, EDIT_MS) : write(EDIT_MS);
    // A command isn't retried, because the state of the document doesn't show whether it ran.
    if (kind === 'command') return write(EDIT_MS);
    // Rhino undoes its latest change, which must be one that the user has seen.
    if (kind !== 'save' && body.expected && !isCurrent(holder.document, body.expected)) {
      throw new BridgeError('stale', 409, 'The model has changed in Rhino since.');
    }
    const isDone = async () => {
      const now = await bridge.documents.find(file);
      return now.status === 'open' ? isEditDone(kind, holder.document, now.holder.document) : null;
    };
    return (await sendWithoutRepeat('Rhino', () => write(EDIT_MS), isDone)) ?? {};
  };

  const editing: RhinoEditing = {
    async rhinoEditCall(file, kind, body, label) {
      const change = async (holder: RhinoHolder): Promise<RhinoOpsResult> => {
        if (await bridge.rhinoAgentBusy(file)) return BUSY;
        const sendExpecting = (expected?: RhinoExpectation) =>
          send({ file, kind, body: { ...body, ...(expected && { expected }) }, holder });
        const { expected: seen } = body;
        const expected = seen && !isCurrent(holder.document, seen) ? ownEdits.addTo(file, seen) : seen;
        const sent = sendExpecting(expected).catch(async (error: unknown) => {
          const current = expected && (await stateAfterOwnEdits(holder, expected, error));
          if (!current) throw error;
          return sendExpecting(current);
        });
        const answer = await sent.then(
          (result): RhinoOpsResult => ({ status: 'ok', result }),
          (error: unknown) => (isAnswerLost(error) ? UNKNOWN : mapRhinoError(error)),
        );
        // Rhino may not return the new counter after an undo or redo.
        const next = kind === 'undo' || kind === 'redo' ? holder.document.counter + 1 : null;
        const counter = answer.status === 'ok' ? numberOr(fieldsOf(answer.result).counter, next) : null;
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
      return editing.rhinoEditCall(path, 'ops', body, textOr(batch.label, undefined));
    },
  };
  return editing;
}

/**
 * Returns the current state of the document if Rhino has refused an edit as stale although only the pages have
 * changed its objects. Returns null for all other errors. `OwnEdits` misses this if others have changed other
 * objects in between.
 */
async function stateAfterOwnEdits(
  holder: RhinoHolder,
  { session, counter }: RhinoExpectation,
  error: unknown,
): Promise<RhinoExpectation | null> {
  if (!(error instanceof BridgeError) || error.code !== 'stale') return null;
  const stale = textsOf(fieldsOf(error.detail).ids);
  const history = await readRhinoChanges(holder, counter).catch(() => null);
  if (stale.length === 0 || history?.session !== session) return null;
  const others = history.sets.filter(({ source }) => source !== 'editor').flatMap(({ ids }) => ids);
  return stale.some((id) => others.includes(id)) ? null : { session, counter: history.counter };
}

/** Whether an operation creates an object without using others. An extrusion uses its curve. */
const isIndependent = ({ op, kind }: Readonly<Record<string, unknown>>): boolean =>
  op === 'rh.create' && kind !== 'extrude';

const isCurrent = ({ session, counter }: RhinoDocument, expected: RhinoExpectation): boolean =>
  session === expected.session && counter === expected.counter;

function isEditDone(kind: 'undo' | 'redo' | 'save', before: RhinoDocument, now: RhinoDocument): boolean {
  return kind === 'save' ? now.saves > before.saves : now.counter !== before.counter;
}
