import type { RhinoOpsResult } from '../../shared/cad/rhino/operations';
import { fieldsOf, textOr, textsOf } from '../../shared/read';
import { BridgeError } from '../cad/requests/bridgeRequest';
import { type RhinoBridge, type RhinoHolder, rhinoRequest } from './bridge';

type Fields = Readonly<Record<string, unknown>>;

/** Requests of the viewer that change no document. */
export interface RhinoCalls {
  rhinoReadCall(path: string, route: string, body: Fields): Promise<RhinoOpsResult>;
  /** Changes what Rhino's own window shows. */
  rhinoUiCall(path: string, route: string, body: Fields): Promise<RhinoOpsResult>;
}

export function createRhinoCalls(bridge: Pick<RhinoBridge, 'inRhino' | 'rhinoWrite'>): RhinoCalls {
  return {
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
  };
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
