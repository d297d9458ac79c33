import { request } from 'node:http';

export interface PortRequest {
  readonly method?: 'GET' | 'POST';
  /** With its query; the root unless told otherwise. */
  readonly path?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Sent as JSON. */
  readonly body?: unknown;
  readonly timeoutMs: number;
  /** Whatever is longer is broken off. */
  readonly mostBytes?: number;
}

export interface PortReply {
  readonly status: number;
  readonly text: string;
}

/** No whole answer came in time; the program may still carry out what it was asked. */
export class NoAnswerInTime extends Error {
  override readonly name = 'AbortError';
}

/** Far above any honest answer; a text of half a gigabyte can't even be made. */
const LARGEST_ANSWER = 256 * 1024 * 1024;

/** Maximum size in bytes of what a program says of itself. Any other program may listen on the port that is asked. */
export const SMALL_ANSWER = 1024 * 1024;

export class AnswerTooLarge extends Error {
  override readonly name = 'AnswerTooLarge';
}

/** Whether the program may have got the request: the connection was there before it failed. */
export const wasRequestSent = (error: unknown): boolean =>
  !(error instanceof Error && 'syscall' in error && error.syscall === 'connect');

/**
 * One request to a program on this machine. The time limit lasts until the whole answer has been read: a
 * program that stalls in the middle must not hold its port's lock for ever. Each request has a connection of
 * its own, since one that the program closed meanwhile would fail an edit that was never sent.
 */
export function requestPort(port: number, options: PortRequest): Promise<PortReply> {
  const { method = 'POST', path = '/', timeoutMs, mostBytes = LARGEST_ANSWER } = options;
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
        if (size <= mostBytes) chunks.push(chunk);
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

/** Asks all ports at once; those that give nothing, or fail, are left out. In the order of the ports. */
export async function scanPorts<Found>(
  ports: readonly number[],
  look: (port: number) => Promise<Found | null>,
): Promise<readonly Found[]> {
  const found = await Promise.all(ports.map((port) => look(port).catch(() => null)));
  return found.filter((each): each is Awaited<Found> => each !== null);
}

export const portRange = (first: number, count: number): readonly number[] =>
  Array.from({ length: count }, (_, place) => first + place);
