import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/isRecord';
import { sameDocument } from '../cad/documents';
import { type LockPriority, PortLocks } from '../cad/PortLocks';
import { NoAnswerInTime, portRange, requestPort, scanPorts } from '../cad/portRequest';
import type { RhinoBridge, RhinoFacts, RhinoInstance } from './parts';
import { recordOf, recordsOf, rhinoCommandOf, rhinoDocumentOf, textOr } from './records';

/** Each running Rhino with the plug-in serves its bridge on one of them. */
export const RHINO_PORTS = portRange(48910, 20);

const REQUEST_MS = 30_000;
const STATUS_MS = 2000;
const PROTOCOL = 1;

export class RhinoBridgeError extends Error {
  override readonly name = 'RhinoBridgeError';

  constructor(
    /** Rhino's own, or "timeout", "unreachable", "bad_reply" and "failed". */
    readonly code: string,
    /** That of HTTP; 0 when no answer came. */
    readonly status: number,
    message: string,
    readonly detail?: unknown,
  ) {
    super(message);
  }
}

export const isRhinoBridgeError = (value: unknown): value is RhinoBridgeError =>
  value instanceof RhinoBridgeError;

/** Its user has to close a dialog first, or it has something else to finish. */
export const isRhinoOccupied = (error: unknown): boolean =>
  isRhinoBridgeError(error) && (error.code === 'dialog' || error.code === 'busy');

export interface RhinoRequest {
  readonly body?: unknown;
  readonly query?: Readonly<Record<string, string | number>>;
  readonly timeoutMs?: number;
  /** Only changes need it. */
  readonly token?: string | null;
}

/** One request to the bridge of a Rhino; null for an empty answer. Throws `RhinoBridgeError`. */
export async function rhinoRequest(
  port: number,
  method: 'GET' | 'POST',
  route: string,
  { body, query = {}, timeoutMs = REQUEST_MS, token }: RhinoRequest = {},
): Promise<unknown> {
  const parameters = new URLSearchParams();
  for (const [key, value] of Object.entries(query)) parameters.set(key, String(value));
  const { status, text } = await requestPort(port, {
    method,
    path: `/dolva/${route}${parameters.size > 0 ? `?${parameters}` : ''}`,
    headers: { Accept: 'application/json', ...(token && { 'X-Dolva-Token': token }) },
    body,
    timeoutMs,
  }).catch((error: unknown) => {
    throw error instanceof NoAnswerInTime
      ? new RhinoBridgeError('timeout', 0, 'Rhino did not answer in time.')
      : new RhinoBridgeError(
          'unreachable',
          0,
          (error instanceof Error && error.message) || 'Rhino is not reachable.',
        );
  });
  const reply = parseReply(text, status);
  if (status >= 200 && status < 300) return reply;
  const error = recordOf(recordOf(reply).error);
  throw new RhinoBridgeError(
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
    throw new RhinoBridgeError('bad_reply', status, 'Rhino sent an unreadable answer.');
  }
}

const locks = new PortLocks();

/** For everything that must not be mixed with other work in the same Rhino. Not re-entrant. */
export function withRhinoLock<Result>(
  port: number,
  task: () => Promise<Result>,
  priority?: LockPriority,
): Promise<Result> {
  return locks.withLock(port, task, priority);
}

export function createRhinoBridge({ platform, home, env, agentWork, ports }: RhinoFacts): RhinoBridge {
  const localData =
    platform === 'darwin'
      ? join(home, 'Library', 'Application Support')
      : env.LOCALAPPDATA || join(home, 'AppData', 'Local');
  const rhinoTokenPath = join(localData, 'Dolva', 'rhino', 'token');
  let token: string | null = null;

  const readToken = async () => {
    token ??= (await readFile(rhinoTokenPath, 'utf8').catch(() => '')).trim() || null;
    return token;
  };

  const listRhinoInstances = () =>
    scanPorts(ports, async (port): Promise<RhinoInstance | null> => {
      const status = await rhinoRequest(port, 'GET', 'status', { timeoutMs: STATUS_MS });
      // Anything else may listen on such a port.
      if (!isRecord(status) || status.dolva !== 1) return null;
      return {
        port,
        version: textOr(status.version, null),
        documents: recordsOf(status.documents).map(rhinoDocumentOf),
        command: isRecord(status.command) ? rhinoCommandOf(status.command) : null,
        outdated: status.protocol !== PROTOCOL,
      };
    });

  return {
    rhinoTokenPath,
    async rhinoWrite(port, route, document, body, timeoutMs) {
      const request = { body: { ...body, document }, timeoutMs, token: await readToken() };
      return rhinoRequest(port, 'POST', route, request).catch((error: unknown) => {
        // A Rhino that was started since has written a new one; the next write finds it.
        if (isRhinoBridgeError(error) && error.status === 401) token = null;
        throw error;
      });
    },
    listRhinoInstances,
    async findRhinoHolder(path) {
      for (const instance of await listRhinoInstances()) {
        const document = instance.documents.find((open) => sameDocument(open.path, path));
        if (document) return { instance, document, port: instance.port };
      }
      return null;
    },
    rhinoAgentBusy: (path) => agentWork.isBusy(path),
  };
}
