import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RevitDocument } from '../../shared/cad/revit/link';
import { isRecord } from '../../shared/isRecord';
import { sameDocument } from '../cad/documents';
import { type LockPriority, PortLocks } from '../cad/PortLocks';
import { NoAnswerInTime, portRange, requestPort, scanPorts } from '../cad/portRequest';
import type { RevitBridge, RevitFacts, RevitHolder, RevitInstance } from './parts';

/** Each running Revit with the extension serves its bridge on one of them. */
export const REVIT_PORTS = portRange(48884, 11);

const REQUEST_MS = 30_000;
const STATUS_MS = 4000;
/** A command that has run for longer holds up everything else. */
const LONG_COMMAND_S = 20;

/** What pages are told when no Revit holds the document. */
export const NOT_OPEN_IN_REVIT = 'The document is not open in a Revit with the Dolva bridge.';

type Fields = Readonly<Record<string, unknown>>;

export class RevitBridgeError extends Error {
  override readonly name = 'RevitBridgeError';

  constructor(
    /** Revit's own, or "timeout", "unreachable", "bad_reply" and "http_<status>". */
    readonly code: string,
    /** That of HTTP; 0 when no answer came. */
    readonly status: number,
    message: string,
    readonly detail?: unknown,
  ) {
    super(message);
  }
}

export interface RevitRequest {
  readonly body?: unknown;
  readonly query?: Readonly<Record<string, unknown>>;
  readonly timeoutMs?: number;
  readonly token?: string | null;
}

/** One request to the bridge of a Revit. Throws `RevitBridgeError`. */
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
  const { status, text } = await requestPort(port, {
    method,
    path: `/dolva/${route.replace(/^\/+/, '').replace(/^dolva\//, '')}?${parameters}`,
    headers: { Accept: 'application/json', ...(token && { 'X-Dolva-Token': token }) },
    body: token && isRecord(body) ? { ...body, token } : body,
    timeoutMs,
  }).catch((error: unknown) => {
    const message = error instanceof Error ? error.message : String(error);
    throw error instanceof NoAnswerInTime
      ? new RevitBridgeError(
          'timeout',
          0,
          `Revit did not answer ${route} within ${Math.round(timeoutMs / 1000)} s`,
        )
      : new RevitBridgeError('unreachable', 0, `No Revit bridge answers on port ${port} (${message})`);
  });
  const reply = parseReply(text);
  if (status < 200 || status >= 300) {
    const error = isRecord(reply) && isRecord(reply.error) ? reply.error : {};
    throw new RevitBridgeError(
      typeof error.code === 'string' && error.code !== '' ? error.code : `http_${status}`,
      status,
      typeof error.message === 'string' && error.message !== ''
        ? error.message
        : `${route} failed with HTTP ${status}`,
      error.detail,
    );
  }
  if (reply === undefined) {
    throw new RevitBridgeError(
      'bad_reply',
      status,
      `The bridge answered ${route} with something that is not JSON`,
    );
  }
  return isRecord(reply) ? reply : {};
}

/** Undefined for what is no JSON. A long answer may come as a text inside a small record. */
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

/** What to tell the user of a Revit that takes no requests, without a full stop. */
export function revitBusyMessage({ message, detail }: RevitBridgeError): string {
  const title = revitDialogTitle(detail);
  return title === null ? message || 'Revit is busy' : `Revit is waiting in a dialog: ${title}`;
}

/** Of the dialog that Revit has open, from the detail of an error. */
export function revitDialogTitle(detail: unknown): string | null {
  const modal = isRecord(detail) && isRecord(detail.modal) ? detail.modal : {};
  return typeof modal.title === 'string' && modal.title !== '' ? modal.title : null;
}

const locks = new PortLocks();

/** For everything that must not be mixed with other work in the same Revit. Not re-entrant. */
export function withRevitLock<Result>(
  port: number,
  task: () => Promise<Result>,
  priority?: LockPriority,
): Promise<Result> {
  return locks.withLock(port, task, priority);
}

export function revitInstanceFromStatus(port: number, status: Fields): RevitInstance {
  const fields = (name: string): Fields => (isRecord(status[name]) ? status[name] : {});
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

export function revitHolderAmong(instances: readonly RevitInstance[], path: string): RevitHolder | null {
  for (const instance of instances) {
    const document = instance.documents.find((open) => sameDocument(open.path, path));
    if (document) return { instance, document, port: instance.port };
  }
  return null;
}

function documentOf(record: unknown): readonly RevitDocument[] {
  if (!isRecord(record)) return [];
  const { serial } = record;
  const flag = (value: unknown) => (typeof value === 'boolean' ? value : null);
  return [
    {
      ...record,
      path: textOr(record.path, ''),
      title: textOr(record.title, null),
      active: flag(record.active),
      serial: typeof serial === 'number' || typeof serial === 'string' ? serial : null,
      revision: textOr(record.revision, null),
      is_workshared: flag(record.is_workshared),
      saved_at: numberOr(record.saved_at, null),
      synced_at: numberOr(record.synced_at, null),
    },
  ];
}

const textOr = <Otherwise>(value: unknown, otherwise: Otherwise) =>
  typeof value === 'string' ? value : otherwise;
const numberOr = <Otherwise>(value: unknown, otherwise: Otherwise) =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

export function createRevitBridge({
  platform,
  home,
  env,
  agentWork,
  ports,
  isPluginEnabled,
}: RevitFacts): RevitBridge {
  const localData = env.LOCALAPPDATA || join(home, 'AppData', 'Local');
  const revitTokenPath = join(localData, 'Dolva', 'revit', 'token');
  /** Undefined until it has been read; null without a file. */
  let token: string | null | undefined;

  const readRevitToken = async () => {
    token = (await readFile(revitTokenPath, 'utf8').catch(() => '')).trim() || null;
    return token;
  };

  const listRevitInstances = () =>
    scanPorts(ports, async (port) => {
      const status = await revitRequest(port, 'GET', 'status', { timeoutMs: STATUS_MS });
      // Anything else may listen on such a port.
      return status.bridge ? revitInstanceFromStatus(port, status) : null;
    });

  return {
    revitTokenPath,
    async revitPost(port, route, body, timeoutMs) {
      const shown = token === undefined ? await readRevitToken() : token;
      try {
        return await revitRequest(port, 'POST', route, { body, timeoutMs, token: shown });
      } catch (error) {
        if (!(error instanceof RevitBridgeError) || error.status !== 401) throw error;
        // A Revit that was started since has written a new one.
        return revitRequest(port, 'POST', route, { body, timeoutMs, token: await readRevitToken() });
      }
    },
    listRevitInstances,
    findRevitHolder: async (path) => revitHolderAmong(await listRevitInstances(), path),
    revitAgentBusy: (path) => agentWork.isBusy(path),
    revitPluginOn: () => platform === 'win32' && isPluginEnabled(),
  };
}
