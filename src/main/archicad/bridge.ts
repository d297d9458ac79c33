import { errorCodeOf } from '../../node/errorCodeOf';
import { guidOf, withUpperCaseGuids } from '../../shared/cad/archicad/guids';
import { isRecord } from '../../shared/isRecord';
import { fieldsOf, recordsOf } from '../../shared/read';
import { type LockPriority, PortLocks } from '../cad/requests/PortLocks';
import { NoAnswerInTime, portRange, requestPort, SMALL_ANSWER } from '../cad/requests/portRequest';

/** Ports on which running instances of Archicad serve their JSON interface, one port each. */
export const ARCHICAD_PORTS = portRange(19723, 21);

/** Id of the floor plan's database, which is the same in every project. */
const FLOOR_PLAN_DATABASE = 'd5d16dd4-093f-4674-895d-410d634d8c7e';

export const COMMAND_MS = 30_000;
const FLOOR_PLAN_MS = 60_000;
const WINDOW_MS = 5000;

const NOT_RUNNING = 'Archicad is no longer running';
const BROKEN_OFF = 'the connection to Archicad was interrupted';

/**
 * Commands that check whether Archicad is running. Their responses are limited in size, because any program
 * may listen on the port.
 */
const FINDING = ['API.GetProductInfo', 'GetProjectInfo', 'GetAddOnVersion'];

/** Maximum number of characters shown of a response that isn't JSON. */
const SHOWN_CHARACTERS = 200;

const REFUSING = 4001;
const NOT_REGISTERED = 4010;

type Fields = Readonly<Record<string, unknown>>;

export interface ArchicadRequest {
  /** Full name of the command, including the prefix "API.". */
  readonly command: string;
  readonly parameters?: Fields;
}

export interface ArchicadReply {
  readonly succeeded?: boolean;
  readonly result?: Fields;
  readonly error?: { readonly code?: number; readonly message?: string };
}

export type ArchicadErrorCode =
  | 'timeout'
  | 'unreachable'
  /** Archicad is running without a project. */
  | 'no_project'
  /** Archicad is in the middle of a command or shows a dialog. */
  | 'user_input'
  | 'not_registered'
  | 'command_failed';

export class ArchicadBridgeError extends Error {
  override readonly name = 'ArchicadBridgeError';

  constructor(
    readonly code: ArchicadErrorCode,
    readonly command: string,
    /** The reason without the command's name, which `message` begins with. */
    readonly reason: string,
    readonly archicadCode?: number,
    /** The complete response of the add-on, if it contained the error. */
    readonly detail?: unknown,
  ) {
    super(`${command}: ${reason}`);
  }

  /** Whether the request was sent and may have been carried out. */
  get isLost(): boolean {
    return this.code === 'timeout' || (this.code === 'unreachable' && this.reason !== NOT_RUNNING);
  }
}

/** Archicad responded with something other than JSON. */
class UnreadableAnswer extends Error {}

/**
 * Sends one request and returns the response as it is. It isn't repeated, `succeeded` isn't checked, and any
 * error of the connection is thrown. Most callers want `officialCall` or `tapirCall`.
 */
export async function archicadCall(
  port: number,
  request: ArchicadRequest,
  timeoutMs: number,
): Promise<ArchicadReply> {
  const { commandName = request.command } = fieldsOf(request.parameters?.addOnCommandId);
  const limit = FINDING.includes(String(commandName)) ? { maxBytes: SMALL_ANSWER } : {};
  const { status, text } = await requestPort(port, { body: request, timeoutMs, ...limit });
  try {
    const reply: unknown = JSON.parse(withUpperCaseGuids(text));
    return isRecord(reply) ? (reply as ArchicadReply) : {};
  } catch {
    const beginning = text.trim().slice(0, SHOWN_CHARACTERS) || 'nothing';
    throw new UnreadableAnswer(`Archicad sent an unreadable response (status ${status}): ${beginning}`);
  }
}

export function addOnRequest(commandName: string, parameters: Fields = {}): ArchicadRequest {
  return {
    command: 'API.ExecuteAddOnCommand',
    parameters: {
      addOnCommandId: { commandNamespace: 'TapirCommand', commandName },
      addOnCommandParameters: parameters,
    },
  };
}

/** Runs one of Archicad's own commands, named without "API.". Throws `ArchicadBridgeError`. */
export function officialCall(
  port: number,
  name: string,
  parameters?: Fields,
  timeoutMs = COMMAND_MS,
): Promise<Fields> {
  return resultOf(port, name, { command: `API.${name}`, ...(parameters && { parameters }) }, timeoutMs);
}

/**
 * Runs a command of the add-on. Throws `ArchicadBridgeError`, with `unexplained` as the reason if the add-on
 * gives none.
 */
export async function tapirCall(
  port: number,
  name: string,
  parameters: Fields = {},
  timeoutMs = COMMAND_MS,
  unexplained = 'the Archicad plugin refused the command',
): Promise<Fields> {
  const { addOnCommandResponse } = await resultOf(port, name, addOnRequest(name, parameters), timeoutMs);
  const response = fieldsOf(addOnCommandResponse);
  if (!isRecord(response.error)) return response;
  const { code, message } = response.error;
  throw new ArchicadBridgeError(
    'command_failed',
    name,
    typeof message === 'string' && message !== '' ? message : unexplained,
    typeof code === 'number' ? code : undefined,
    response,
  );
}

async function resultOf(
  port: number,
  name: string,
  request: ArchicadRequest,
  timeoutMs: number,
): Promise<Fields> {
  const reply = await archicadCall(port, request, timeoutMs).catch((error: unknown) => {
    if (error instanceof NoAnswerInTime) {
      throw new ArchicadBridgeError('timeout', name, 'Archicad did not answer in time');
    }
    if (error instanceof UnreadableAnswer) {
      throw new ArchicadBridgeError('unreachable', name, error.message);
    }
    const isRunning = errorCodeOf(error) !== 'ECONNREFUSED';
    throw new ArchicadBridgeError('unreachable', name, isRunning ? BROKEN_OFF : NOT_RUNNING);
  });
  if (reply.succeeded === true) return fieldsOf(reply.result);
  const { code, message = '' } = reply.error ?? {};
  const kind =
    code === REFUSING
      ? speaksOfNoProject(message)
        ? 'no_project'
        : 'user_input'
      : code === NOT_REGISTERED
        ? 'not_registered'
        : 'command_failed';
  throw new ArchicadBridgeError(kind, name, message || 'Archicad refused the command', code);
}

const speaksOfNoProject = (message: string): boolean => /no open project/i.test(message);

/** Whether Archicad has a project open, but accepts no requests until the user has finished something. */
export function archicadRefusing({ error }: ArchicadReply): boolean {
  return error?.code === REFUSING && !speaksOfNoProject(error.message ?? '');
}

/** The reason why Archicad accepts no requests. */
export interface ArchicadWait {
  readonly reason: 'input' | 'dialog' | 'task';
  /** Title of the dialog, if Archicad reports it. */
  readonly dialog: string | null;
}

/** Parses the error message with which Archicad refused a request. */
export function archicadWaitOf(message: string | undefined): ArchicadWait {
  if (/user input/i.test(message ?? '')) return { reason: 'input', dialog: null };
  const title = /modal dialog\s*:\s*([^)]*)/i.exec(message ?? '')?.[1]?.trim();
  return { reason: 'dialog', dialog: title?.replace(/^["'“”]+|["'“”]+$/g, '').trim() || null };
}

export const archicadLocks = new PortLocks();

/** Runs a task that must not be mixed with other requests to the same Archicad. Not re-entrant. */
export function withArchicadLock<Result>(
  port: number,
  task: () => Promise<Result>,
  priority?: LockPriority,
  doing?: string,
): Promise<Result> {
  return archicadLocks.withLock(port, task, priority, doing);
}

/**
 * Returns the GUIDs of all elements on the floor plan. Older add-ons only list the active window, so the
 * floor plan must then be active before and after the request. The caller must hold the port's lock.
 */
export async function floorPlanGuids(port: number, timeoutMs = FLOOR_PLAN_MS): Promise<readonly string[]> {
  const databases = [{ databaseId: { guid: FLOOR_PLAN_DATABASE } }];
  const listed = await tapirCall(port, 'GetAllElements', { databases }, timeoutMs).catch((error: unknown) => {
    if (error instanceof ArchicadBridgeError && error.code === 'command_failed') return null;
    throw error;
  });
  if (listed && !recordsOf(listed.executionResultForDatabases).some(({ success }) => success === false)) {
    return elementGuids(listed.elements);
  }
  await checkFloorPlanInFront(port);
  const { elements } = await tapirCall(port, 'GetAllElements', {}, timeoutMs);
  await checkFloorPlanInFront(port);
  return elementGuids(elements);
}

async function checkFloorPlanInFront(port: number): Promise<void> {
  const { currentWindowType } = await tapirCall(port, 'GetCurrentWindowType', {}, WINDOW_MS);
  if (currentWindowType === 'FloorPlan') return;
  throw new ArchicadBridgeError(
    'command_failed',
    'GetAllElements',
    'the floor plan can be listed only with its window in front in Archicad',
  );
}

/** Returns the GUIDs in a list of `{ elementId: { guid } }`. Other entries are skipped. */
export function elementGuids(list: unknown): readonly string[] {
  return recordsOf(list).flatMap(({ elementId }) => guidOf(elementId) ?? []);
}

export interface ElementReference {
  readonly elementId: { readonly guid: string };
}

/** Returns a list of element references for a request. */
export function elementsOf(guids: readonly string[]): readonly ElementReference[] {
  return guids.map((guid) => ({ elementId: { guid } }));
}
