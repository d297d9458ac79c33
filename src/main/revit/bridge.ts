import { join } from 'node:path';
import type { RevitDocument } from '../../shared/cad/revit/link';
import { isRecord } from '../../shared/isRecord';
import { fieldsOf, flag, numberOr, or, textOr } from '../../shared/read';
import { type HolderOf, OpenDocuments } from '../cad/OpenDocuments';
import { askBridge, BridgeError, BridgeToken } from '../cad/requests/bridgeRequest';
import { type LockPriority, PortLocks } from '../cad/requests/PortLocks';
import { PortOwners } from '../cad/requests/portOwner';
import { portRange } from '../cad/requests/portRequest';
import type { RevitFacts } from './facts';

/** Ports on which a running Revit may serve its bridge: each Revit uses one. */
export const REVIT_PORTS = portRange(48884, 11);

const REQUEST_MS = 30_000;
const STATUS_MS = 4000;
/** Time in s after which a running command counts as long, and the Revit as busy. */
const LONG_COMMAND_S = 20;

/** Message for pages when no running Revit has the document open. */
export const NOT_OPEN_IN_REVIT = 'The document is not open in a Revit with the Dolva bridge.';

type Fields = Readonly<Record<string, unknown>>;

export interface RevitRequest {
  readonly body?: unknown;
  readonly query?: Readonly<Record<string, unknown>>;
  readonly timeoutMs?: number;
  readonly token?: string | null;
}

/** Sends one request to the bridge of a Revit. Throws `BridgeError`. */
export async function revitRequest(
  port: number,
  method: 'GET' | 'POST',
  route: string,
  { body, query = {}, timeoutMs = REQUEST_MS, token }: RevitRequest = {},
): Promise<Fields> {
  const parameters = new URLSearchParams();
  for (const [key, value] of Object.entries(query)) parameters.set(key, String(value));
  if (token && method === 'GET' && !isRecord(body)) parameters.set('token', token);
  parameters.set('wire', 'text');
  const name = route.replace(/^\/+/, '').replace(/^dolva\//, '');
  const { status, text } = await askBridge('Revit', port, {
    method,
    route: name,
    query: parameters,
    body: token && isRecord(body) ? { ...body, token } : body,
    token,
    timeoutMs,
    late: `Revit did not answer ${route} within ${Math.round(timeoutMs / 1000)} s`,
  });
  const reply = parseReply(text);
  if (status < 200 || status >= 300) {
    const error = fieldsOf(fieldsOf(reply).error);
    throw new BridgeError(
      typeof error.code === 'string' && error.code !== '' ? error.code : `http_${status}`,
      status,
      typeof error.message === 'string' && error.message !== ''
        ? error.message
        : `${route} failed with HTTP ${status}`,
      error.detail,
    );
  }
  if (reply === undefined) {
    throw new BridgeError(
      'bad_reply',
      status,
      `The bridge answered ${route} with something that is not JSON`,
    );
  }
  return fieldsOf(reply);
}

/**
 * Returns undefined for text that isn't JSON. The bridge may send a long response as a string inside a small
 * record.
 */
function parseReply(text: string): unknown {
  if (text.trim() === '') return {};
  try {
    const reply: unknown = JSON.parse(text);
    const isWrapped = isRecord(reply) && Object.keys(reply).length === 2 && reply.dolva_wire === 1;
    return isWrapped && typeof reply.json === 'string' ? JSON.parse(reply.json) : reply;
  } catch {
    return undefined;
  }
}

/** Returns the message for a Revit that accepts no requests, without a full stop. */
export function revitBusyMessage({ message, detail }: BridgeError): string {
  const title = revitDialogTitle(detail);
  return title === null ? message || 'Revit is busy' : `Revit is waiting in a dialog: ${title}`;
}

/** Returns the title of the dialog that Revit has open, from the detail of an error. */
export function revitDialogTitle(detail: unknown): string | null {
  const modal = fieldsOf(fieldsOf(detail).modal);
  return typeof modal.title === 'string' && modal.title !== '' ? modal.title : null;
}

const locks = new PortLocks();

/**
 * Runs a task on a Revit when it concerns no document that the user has open. Tasks on open documents go
 * through `documents`. Not re-entrant.
 */
export function withRevitLock<Result>(
  port: number,
  task: () => Promise<Result>,
  priority?: LockPriority,
  doing?: string,
): Promise<Result> {
  return locks.withLock(port, task, priority, doing);
}

export function revitInstanceFromStatus(port: number, status: Fields): RevitInstance {
  const fields = (name: string): Fields => fieldsOf(status[name]);
  const { open, title } = fields('modal');
  const { running_for_s: running, inflight, served_age_s: served } = fields('api');
  const hasDialog = open === true;
  const runsLong =
    typeof running === 'number'
      ? running > LONG_COMMAND_S
      : numberOr(inflight, 0) > 0 && numberOr(served, 0) > LONG_COMMAND_S;
  const dialog = typeof title === 'string' && title !== '' ? `: ${title}` : '';
  return {
    port,
    status,
    documents: Array.isArray(status.documents) ? status.documents.flatMap(documentOf) : [],
    session: textOr(fields('bridge').session, null),
    pid: numberOr(fields('revit').pid, null),
    busy: hasDialog || runsLong,
    busyReason: hasDialog
      ? `Revit is waiting in a dialog${dialog}`
      : runsLong
        ? 'Revit is busy with a long command'
        : null,
  };
}

const flagOrNull = or(flag, null);

function documentOf(record: unknown): readonly RevitDocument[] {
  if (!isRecord(record)) return [];
  const { serial } = record;
  return [
    {
      ...record,
      path: textOr(record.path, ''),
      title: textOr(record.title, null),
      active: flagOrNull(record.active),
      serial: typeof serial === 'number' || typeof serial === 'string' ? serial : null,
      revision: textOr(record.revision, null),
      is_workshared: flagOrNull(record.is_workshared),
      saved_at: numberOr(record.saved_at, null),
      synced_at: numberOr(record.synced_at, null),
    },
  ];
}

/** A running Revit whose bridge responds. */
export interface RevitInstance {
  readonly port: number;
  /** Complete response to the status request. */
  readonly status: Fields;
  readonly documents: readonly RevitDocument[];
  readonly session: string | null;
  readonly pid: number | null;
  readonly busy: boolean;
  /** Message for the user, without a full stop. */
  readonly busyReason: string | null;
}

/** A Revit that has a certain document open. */
export type RevitHolder = HolderOf<RevitInstance>;

/** Finds running Revits and sends them changes. Callers that only read use `revitRequest`. */
export interface RevitBridge {
  readonly documents: OpenDocuments<RevitInstance>;
  /**
   * Runs a task on the Revit that has a document open, as `OpenDocuments.whileOpen` does. Every read or
   * change of a document goes through it.
   */
  inRevit: OpenDocuments<RevitInstance>['whileOpen'];
  /** Sends a request with the bridge's token, which every change needs. Throws `BridgeError`. */
  revitPost(port: number, route: string, body?: Fields, timeoutMs?: number): Promise<Fields>;
  /** Path of the file in which Revit stores the token for `revitPost`. */
  readonly revitTokenPath: string;
  /** Returns the running Revits, ordered by port. */
  listRevitInstances(): Promise<readonly RevitInstance[]>;
  revitAgentBusy(path: string): Promise<boolean>;
  /** Whether Dolva may start Revit and can expect its extension there. */
  revitPluginOn(): boolean;
}

export function createRevitBridge(facts: RevitFacts): RevitBridge {
  const { platform, home, env, agentWork, ports, isPluginEnabled } = facts;
  const localData = env.LOCALAPPDATA || join(home, 'AppData', 'Local');
  const token = new BridgeToken('Revit', join(localData, 'Dolva', 'revit', 'token'), new PortOwners(facts));
  const documents = new OpenDocuments<RevitInstance>({
    name: 'Revit',
    ports,
    locks,
    notOpen: NOT_OPEN_IN_REVIT,
    async programAt(port) {
      const status = await revitRequest(port, 'GET', 'status', { timeoutMs: STATUS_MS });
      // Another program may listen on this port.
      return status.bridge ? revitInstanceFromStatus(port, status) : null;
    },
  });

  return {
    documents,
    revitTokenPath: token.path,
    revitPost: (port, route, body, timeoutMs) =>
      token.show(port, (shown) => revitRequest(port, 'POST', route, { body, timeoutMs, token: shown })),
    inRevit: documents.whileOpen.bind(documents),
    listRevitInstances: () => documents.list(),
    revitAgentBusy: (path) => agentWork.isBusy(path),
    revitPluginOn: () => platform === 'win32' && isPluginEnabled(),
  };
}
