import { readFile } from 'node:fs/promises';
import type { PortOwners } from './portOwner';
import {
  AnswerTooLarge,
  NoAnswerInTime,
  type PortReply,
  requestPort,
  SMALL_ANSWER,
  wasRequestSent,
} from './portRequest';

/** A failed request to the part of Dolva that runs inside a CAD program. */
export class BridgeError extends Error {
  override readonly name = 'BridgeError';

  constructor(
    /**
     * The program's own error code, or one of these: "offline" if the document isn't open, "unreachable" if
     * nothing was sent, "timeout" and "lost" if no response arrived, "too_large" and "bad_reply" if the
     * response can't be read.
     */
    readonly code: string,
    /** HTTP status, or 0 if no response arrived. */
    readonly status: number,
    message: string,
    readonly detail?: unknown,
  ) {
    super(message);
  }
}

const LOST: readonly string[] = ['timeout', 'lost', 'too_large'];

/** Whether the request was sent, but its outcome is unknown. */
export const isAnswerLost = (error: unknown): boolean =>
  error instanceof BridgeError &&
  (LOST.includes(error.code) || (error.code === 'bad_reply' && error.status >= 200 && error.status < 300));

/** Whether the program can't respond until the user closes a dialog or another task ends. */
export const isProgramOccupied = (error: unknown): boolean =>
  error instanceof BridgeError && (error.code === 'dialog' || error.code === 'busy');

interface BridgeRequest {
  readonly method: 'GET' | 'POST';
  readonly route: string;
  readonly query: URLSearchParams;
  readonly body?: unknown;
  readonly token?: string | null;
  readonly timeoutMs: number;
  /** Error message if no response arrives in time. */
  readonly late: string;
}

/**
 * Sends one request to a program's bridge and returns the response, whatever its status. Throws `BridgeError`
 * if there is none.
 */
export async function askBridge(
  program: string,
  port: number,
  { method, route, query, body, token, timeoutMs, late }: BridgeRequest,
): Promise<PortReply> {
  try {
    return await requestPort(port, {
      method,
      path: `/dolva/${route}${query.size > 0 ? `?${query}` : ''}`,
      headers: { Accept: 'application/json', ...(token && { 'X-Dolva-Token': token }) },
      body,
      timeoutMs,
      ...(route === 'status' && { maxBytes: SMALL_ANSWER }),
    });
  } catch (error) {
    if (error instanceof NoAnswerInTime) throw new BridgeError('timeout', 0, late);
    if (error instanceof AnswerTooLarge) {
      throw new BridgeError('too_large', 0, `The response from ${program} is too large.`);
    }
    throw wasRequestSent(error)
      ? new BridgeError('lost', 0, `${program} broke off the connection before it responded.`)
      : new BridgeError('unreachable', 0, `No ${program} answers on port ${port}.`);
  }
}

/** The token that a program writes to a file of its user and requires with every change. */
export class BridgeToken {
  /** Null until the file could be read. */
  #token: string | null = null;

  constructor(
    private readonly program: string,
    readonly path: string,
    private readonly owners: Pick<PortOwners, 'isOwn'>,
  ) {}

  async show<Reply>(port: number, write: (token: string | null) => Promise<Reply>): Promise<Reply> {
    if (!(await this.owners.isOwn(port))) {
      const message = `The program that responds in place of ${this.program} belongs to another user of this computer.`;
      throw new BridgeError('not_own', 0, message);
    }
    try {
      return await write(this.#token ?? (await this.#read()));
    } catch (error) {
      if (!(error instanceof BridgeError) || error.status !== 401) throw error;
      // The program was restarted in the meantime and has written a new token.
      return write(await this.#read());
    }
  }

  async #read(): Promise<string | null> {
    this.#token = (await readFile(this.path, 'utf8').catch(() => '')).trim() || null;
    return this.#token;
  }
}
