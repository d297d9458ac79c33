import { request } from 'node:http';

export interface PortRequest {
  readonly method?: 'GET' | 'POST';
  /** Path with its query. The default is "/". */
  readonly path?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Sent as JSON. */
  readonly body?: unknown;
  readonly timeoutMs: number;
  /** Maximum size of the response in bytes. A longer response is aborted. */
  readonly maxBytes?: number;
}

export interface PortReply {
  readonly status: number;
  readonly text: string;
}

/** No complete response arrived in time. The program may still carry out the request. */
export class NoAnswerInTime extends Error {
  override readonly name = 'AbortError';
}

/**
 * Maximum size of a response in bytes. No valid response is nearly as long, and Node can't create strings of
 * more than half a gigabyte.
 */
const MAX_RESPONSE_BYTES = 256 * 1024 * 1024;

/**
 * Maximum size in bytes of a program's description of itself. Any other program may listen on the port that
 * is asked.
 */
export const SMALL_ANSWER = 1024 * 1024;

export class AnswerTooLarge extends Error {
  override readonly name = 'AnswerTooLarge';
}

/**
 * Whether the program may have received the request, because the error occurred after the connection was
 * made.
 */
export const wasRequestSent = (error: unknown): boolean =>
  !(error instanceof Error && 'syscall' in error && error.syscall === 'connect');

/**
 * Sends one request to a program on this machine. The time limit covers the complete response, because a
 * program that stalls halfway must not hold the lock of its port forever. Each request opens a new
 * connection: reusing one that the program has closed would make an edit fail that was never sent.
 */
export function requestPort(port: number, options: PortRequest): Promise<PortReply> {
  const { method = 'POST', path = '/', timeoutMs, maxBytes = MAX_RESPONSE_BYTES } = options;
  const body = options.body === undefined ? null : Buffer.from(JSON.stringify(options.body));
  const headers = {
    ...(body && { 'Content-Type': 'application/json', 'Content-Length': body.length }),
    ...options.headers,
  };
  return new Promise((resolve, reject) => {
    const sent = request({ host: '127.0.0.1', port, method, path, headers, agent: false }, (reply) => {
      const chunks: Buffer[] = [];
      let size = 0;
      reply.on('data', (chunk: Buffer) => {
        size += chunk.length;
        if (size <= maxBytes) chunks.push(chunk);
        else sent.destroy(new AnswerTooLarge('The answer is too large'));
      });
      reply.on('end', () => {
        clearTimeout(timer);
        resolve({ status: reply.statusCode ?? 0, text: Buffer.concat(chunks).toString('utf8') });
      });
      reply.on('error', fail);
    });
    const fail = (error: Error) => {
      clearTimeout(timer);
      reject(error);
    };
    const timer = setTimeout(() => {
      sent.destroy(new NoAnswerInTime('The request was aborted: no answer in time'));
    }, timeoutMs);
    sent.on('error', fail);
    sent.end(body ?? undefined);
  });
}

/**
 * Asks all ports at once and returns the results in the order of the ports. Ports that fail or return null
 * are left out.
 */
export async function scanPorts<Found>(
  ports: readonly number[],
  ask: (port: number) => Promise<Found | null>,
): Promise<readonly Found[]> {
  const found = await Promise.all(ports.map((port) => ask(port).catch(() => null)));
  return found.filter((each): each is Awaited<Found> => each !== null);
}

export const portRange = (first: number, count: number): readonly number[] =>
  Array.from({ length: count }, (_, index) => first + index);
