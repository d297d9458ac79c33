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

/** What came of asking the part of Dolva that runs inside a CAD program. */
export class BridgeError extends Error {
  override readonly name = 'BridgeError';

  constructor(
    /**
     * The program's own, or "offline" when it doesn't have the document, "unreachable" when nothing was sent,
     * "timeout" and "lost" when no answer came, "too_large" and "bad_reply" for one that can't be read.
     */
    readonly code: string,
    /** That of HTTP; 0 when no answer came. */
    readonly status: number,
    message: string,
    readonly detail?: unknown,
  ) {
    super(message);
  }
}

const LOST: readonly string[] = ['timeout', 'lost', 'too_large'];

/** It was sent, and nobody knows whether the program has done it. */
export const isAnswerLost = (error: unknown): boolean =>
  error instanceof BridgeError &&
  (LOST.includes(error.code) || (error.code === 'bad_reply' && error.status >= 200 && error.status < 300));

interface BridgeRequest {
  readonly method: 'GET' | 'POST';
  readonly route: string;
  readonly query: URLSearchParams;
  readonly body?: unknown;
  readonly token?: string | null;
  readonly timeoutMs: number;
  /** What is said when no answer came in that time. */
  readonly late: string;
}

/** One request to the bridge of a program, whatever it answers. Throws `BridgeError` without an answer. */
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
      ...(route === 'status' && { mostBytes: SMALL_ANSWER }),
    });
  } catch (error) {
    if (error instanceof NoAnswerInTime) throw new BridgeError('timeout', 0, late);
    if (error instanceof AnswerTooLarge) {
      throw new BridgeError('too_large', 0, `${program} answered more than can be taken in.`);
    }
    throw wasRequestSent(error)
      ? new BridgeError('lost', 0, `${program} broke off the connection before it had answered.`)
      : new BridgeError('unreachable', 0, `No ${program} answers on port ${port}.`);
  }
}

/** The word that a program leaves in a file of its user, and wants to be shown with every change. */
export class BridgeToken {
  /** Null until there is a file to read it from. */
  #token: string | null = null;

  constructor(
    private readonly program: string,
    readonly path: string,
    private readonly owners: Pick<PortOwners, 'isOwn'>,
  ) {}

  async show<Reply>(port: number, write: (token: string | null) => Promise<Reply>): Promise<Reply> {
    if (!(await this.owners.isOwn(port))) {
      const message = `Another user of this computer runs what answers in the place of ${this.program}.`;
      throw new BridgeError('not_own', 0, message);
    }
    try {
      return await write(this.#token ?? (await this.#read()));
    } catch (error) {
      if (!(error instanceof BridgeError) || error.status !== 401) throw error;
      // A program that was started since has written a new one.
      return write(await this.#read());
    }
  }

  async #read(): Promise<string | null> {
    this.#token = (await readFile(this.path, 'utf8').catch(() => '')).trim() || null;
    return this.#token;
  }
}
