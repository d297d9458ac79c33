import { join } from 'node:path';
import type { RhinoCommandState } from '../../shared/cad/rhino/link';
import { isRecord } from '../../shared/isRecord';
import { fieldsOf, recordsOf, textOr } from '../../shared/read';
import { type HolderOf, OpenDocuments } from '../cad/OpenDocuments';
import { askBridge, BridgeError, BridgeToken } from '../cad/requests/bridgeRequest';
import { PortLocks } from '../cad/requests/PortLocks';
import { PortOwners } from '../cad/requests/portOwner';
import { portRange } from '../cad/requests/portRequest';
import { type RhinoDocument, rhinoCommandOf, rhinoDocumentOf } from './answers/document';
import type { RhinoFacts } from './facts';

/** Ports on which a running Rhino may serve its bridge: each Rhino uses one. */
export const RHINO_PORTS = portRange(48910, 20);

const REQUEST_MS = 30_000;
/**
 * Time in ms that a busy Rhino may need to report its documents, for example after it has loaded a large one.
 * If a document that is open were taken for closed, its saved file would be read first, and then the whole
 * document again from Rhino.
 */
const STATUS_MS = 10_000;
/** Time in ms for a program that didn't respond the last time, so that one that hangs delays only one request. */
const SILENT_STATUS_MS = 2000;
const PROTOCOL = 1;

/** Message for pages when no Rhino with a compatible plugin has the document open. */
const NOT_OPEN_IN_RHINO = 'Open this model in Rhino to edit it here.';

export interface RhinoRequest {
  readonly body?: unknown;
  readonly query?: Readonly<Record<string, string | number>>;
  readonly timeoutMs?: number;
  /** Token of the bridge, which is only needed for changes. */
  readonly token?: string | null;
}

/** Sends one request to the bridge of a Rhino. Returns null for an empty response. Throws `BridgeError`. */
export async function rhinoRequest(
  port: number,
  method: 'GET' | 'POST',
  route: string,
  { body, query = {}, timeoutMs = REQUEST_MS, token }: RhinoRequest = {},
): Promise<unknown> {
  const parameters = new URLSearchParams();
  for (const [key, value] of Object.entries(query)) parameters.set(key, String(value));
  const late = 'Rhino did not answer in time.';
  const request = { method, route, query: parameters, body, token, timeoutMs, late };
  const { status, text } = await askBridge('Rhino', port, request);
  const reply = parseReply(text, status);
  if (status >= 200 && status < 300) return reply;
  const error = fieldsOf(fieldsOf(reply).error);
  throw new BridgeError(
    textOr(error.code, '') || 'failed',
    status,
    textOr(error.message, '') || `Rhino answered ${status}`,
    error.detail,
  );
}

function parseReply(text: string, status: number): unknown {
  if (text === '') return null;
  try {
    return JSON.parse(text);
  } catch {
    throw new BridgeError('bad_reply', status, 'Rhino sent an unreadable answer.');
  }
}

/** A running Rhino whose plugin responds. */
export interface RhinoInstance {
  readonly port: number;
  /** Version of the plugin. */
  readonly version: string | null;
  readonly documents: readonly RhinoDocument[];
  readonly command: RhinoCommandState | null;
  /** Whether the plugin uses another protocol. Then only the fields of this record are available. */
  readonly outdated: boolean;
}

/** A Rhino that has a certain document open. */
export type RhinoHolder = HolderOf<RhinoInstance>;

/** Finds running Rhinos and sends them changes. Callers that only read use `rhinoRequest`. */
export interface RhinoBridge {
  readonly documents: OpenDocuments<RhinoInstance>;
  /**
   * Sends a request with the bridge's token, which every change needs, and with the document's path. Throws
   * `BridgeError`.
   */
  rhinoWrite(
    port: number,
    route: string,
    document: string,
    body?: Readonly<Record<string, unknown>>,
    timeoutMs?: number,
  ): Promise<unknown>;
  /** Path of the file in which Rhino stores the token for `rhinoWrite`. */
  readonly rhinoTokenPath: string;
  /** Returns the running Rhinos, ordered by port. */
  listRhinoInstances(): Promise<readonly RhinoInstance[]>;
  /**
   * Runs a task on the Rhino that has a document open, as `OpenDocuments.whileOpen` does. Every read or
   * change of a document goes through it. A Rhino with an incompatible plugin counts as not having the
   * document.
   */
  inRhino: OpenDocuments<RhinoInstance>['whileOpen'];
  rhinoAgentBusy(path: string): Promise<boolean>;
}

const locks = new PortLocks();

export function createRhinoBridge(facts: RhinoFacts): RhinoBridge {
  const { platform, home, env, agentWork, ports } = facts;
  const localData =
    platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : env.LOCALAPPDATA || join(home, 'AppData', 'Local');
  const token = new BridgeToken('Rhino', join(localData, 'Dolva', 'rhino', 'token'), new PortOwners(facts));
  /** Ports whose program didn't respond the last time. */
  const silentPorts = new Set<number>();
  const askStatus = async (port: number) => {
    const timeoutMs = silentPorts.has(port) ? SILENT_STATUS_MS : STATUS_MS;
    try {
      const status = await rhinoRequest(port, 'GET', 'status', { timeoutMs });
      silentPorts.delete(port);
      return status;
    } catch (error) {
      if (error instanceof BridgeError && error.code === 'timeout') silentPorts.add(port);
      throw error;
    }
  };
  const documents = new OpenDocuments<RhinoInstance>({
    name: 'Rhino',
    ports,
    locks,
    notOpen: NOT_OPEN_IN_RHINO,
    async programAt(port) {
      const status = await askStatus(port);
      // Another program may listen on this port.
      if (!isRecord(status) || status.dolva !== 1) return null;
      return {
        port,
        version: textOr(status.version, null),
        documents: recordsOf(status.documents).map(rhinoDocumentOf),
        command: isRecord(status.command) ? rhinoCommandOf(status.command) : null,
        outdated: status.protocol !== PROTOCOL,
      };
    },
  });

  return {
    documents,
    rhinoTokenPath: token.path,
    rhinoWrite: (port, route, document, body, timeoutMs) =>
      token.show(port, (shown) =>
        rhinoRequest(port, 'POST', route, { body: { ...body, document }, timeoutMs, token: shown }),
      ),
    listRhinoInstances: () => documents.list(),
    inRhino: (path, task, priority, doing) =>
      documents.whileOpen(
        path,
        async (holder) => {
          if (holder.instance.outdated) throw new BridgeError('offline', 0, NOT_OPEN_IN_RHINO);
          return task(holder);
        },
        priority,
        doing,
      ),
    rhinoAgentBusy: (path) => agentWork.isBusy(path),
  };
}
