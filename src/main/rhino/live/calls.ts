import type { RhinoOpsResult } from '../../../shared/cad/rhino/operations';
import { isRecord } from '../../../shared/isRecord';
import { expandUserPath } from '../../agent/paths/expandUserPath';
import { isRhinoBridgeError, rhinoRequest, withRhinoLock } from '../bridge';
import type { RhinoBridge, RhinoEditorCalls, RhinoFacts, RhinoJournals, RhinoLive } from '../parts';
import { idsOf, recordOf, textOr } from '../records';

const EDIT_MS = 300_000;

const OFFLINE = { status: 'offline', message: 'Open this model in Rhino to edit it here.' } as const;
const BUSY = { status: 'busy', message: 'Dolva is working in this model.' } as const;
const BAD_REQUEST: RhinoOpsResult = {
  status: 'failed',
  code: 'bad_request',
  message: 'path and operations are required',
};

interface CallParts {
  readonly bridge: RhinoBridge;
  readonly journals: RhinoJournals;
  readonly live: Pick<RhinoLive, 'rhinoEditExpectation'>;
}

export function createRhinoEditorCalls(
  { home, env }: Pick<RhinoFacts, 'home' | 'env'>,
  { bridge, journals, live }: CallParts,
): RhinoEditorCalls {
  /** Null when no Rhino has the document whose plug-in can be talked to. */
  const rhinoTarget = async (path: string) => {
    const file = expandUserPath(path, home, env);
    const holder = await bridge.findRhinoHolder(file);
    if (!holder || holder.instance.outdated) return null;
    const { serial, revision } = holder.document;
    return { file, port: holder.port, serial, revision };
  };

  const calls: RhinoEditorCalls = {
    async rhinoReadCall(path, route, body) {
      const target = await rhinoTarget(path);
      if (!target) return OFFLINE;
      const { file, port } = target;
      const options = { body: { ...body, document: file } };
      return answerOf(withRhinoLock(port, () => rhinoRequest(port, 'POST', route, options)));
    },

    async rhinoUiCall(path, route, body) {
      const target = await rhinoTarget(path);
      if (!target) return OFFLINE;
      const { file, port } = target;
      return answerOf(withRhinoLock(port, () => bridge.rhinoWrite(port, route, file, body), 'high'));
    },

    async rhinoEditCall(path, kind, body, label) {
      const target = await rhinoTarget(path);
      if (!target) return OFFLINE;
      const { file, port, serial, revision } = target;
      if (await bridge.rhinoAgentBusy(file)) return BUSY;
      const write = () => bridge.rhinoWrite(port, kind, file, body, EDIT_MS);
      const answer = await answerOf(withRhinoLock(port, write, 'high'));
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
    },

    async rhinoOpsCall(path, batch) {
      if (typeof path !== 'string' || !isRecord(batch) || !Array.isArray(batch.operations)) {
        return BAD_REQUEST;
      }
      const expected = batch.expected ?? live.rhinoEditExpectation(path);
      const body = { ...batch, ...(expected && { expected }) };
      return calls.rhinoEditCall(path, 'ops', body, textOr(batch.label, undefined));
    },
  };
  return calls;
}

async function answerOf(asked: Promise<unknown>): Promise<RhinoOpsResult> {
  try {
    return { status: 'ok', result: await asked };
  } catch (error) {
    return mapRhinoError(error);
  }
}

export function mapRhinoError(error: unknown): RhinoOpsResult {
  const message = error instanceof Error ? error.message : String(error);
  if (!isRhinoBridgeError(error)) return { status: 'failed', code: 'failed', message };
  const { code } = error;
  const detail = recordOf(error.detail);
  switch (code) {
    case 'stale':
      return { status: 'stale', message, ids: idsOf(detail.ids) };
    case 'command_running':
      return { status: 'command_running', message, prompt: textOr(detail.prompt, '') };
    case 'dialog':
    case 'busy':
      return { status: 'dialog', message };
    case 'unreachable':
      return OFFLINE;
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
