import { randomUUID } from 'node:crypto';
import { type FileHandle, open } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { type ByteTicket, isByteTicket } from '../../shared/pageWire';
import { FileBytes } from '../fileBytes';

type Bytes = Uint8Array | FileBytes;

const MAX_UPLOAD_BYTES = 512 * 1024 * 1024;

/**
 * Transfers byte arrays between a page and the core over HTTP, separately from their messages. Each array is
 * fetched once. Arrays are kept as long as the page exists, because it may fetch many of them, a few at a
 * time.
 *
 * While a file is being sent, the page can also request parts of it. They come from the same open file, even
 * if another file has replaced it meanwhile.
 */
export class ByteExchange {
  readonly #kept = new Map<string, Bytes>();
  readonly #filesBeingSent = new Map<string, FileHandle>();

  /** Provides bytes for the page and returns a ticket with which it can fetch them. */
  offer(bytes: Bytes): ByteTicket {
    const id = randomUUID();
    this.#kept.set(id, bytes);
    return { $bytes: id };
  }

  /** Returns the value with all tickets replaced by the bytes that the page has uploaded. */
  restore(value: unknown): unknown {
    if (isByteTicket(value)) {
      const bytes = this.#take(value.$bytes);
      if (!(bytes instanceof Uint8Array)) throw new Error('The data of this message did not arrive.');
      return bytes;
    }
    if (Array.isArray(value)) return value.map((item) => this.restore(item));
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, this.restore(item)]));
  }

  async answer(request: IncomingMessage, response: ServerResponse, id: string): Promise<void> {
    if (request.method === 'POST') return this.#receive(request, response);
    const { parts } = request.headers;
    const fileBeingSent = this.#filesBeingSent.get(id);
    if (fileBeingSent && typeof parts === 'string') return sendParts(response, fileBeingSent, parts);
    const bytes = this.#take(id);
    const file = bytes instanceof FileBytes ? await open(bytes.path).catch(() => null) : null;
    if (file) {
      this.#filesBeingSent.set(id, file);
      await sendFile(request, response, file).finally(() => this.#filesBeingSent.delete(id));
      return;
    }
    if (!(bytes instanceof Uint8Array)) {
      response.writeHead(404).end();
      return;
    }
    startAnswer(response, bytes.byteLength);
    response.end(bytes);
  }

  clear(): void {
    this.#kept.clear();
  }

  async #receive(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const chunks: Buffer[] = [];
    let size = 0;
    for await (const chunk of request as AsyncIterable<Buffer>) {
      size += chunk.length;
      if (size > MAX_UPLOAD_BYTES) {
        response.writeHead(413, { connection: 'close' }).end();
        return;
      }
      chunks.push(chunk);
    }
    response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' });
    response.end(JSON.stringify(this.offer(Buffer.concat(chunks, size))));
  }

  #take(id: string): Bytes | null {
    const bytes = this.#kept.get(id) ?? null;
    this.#kept.delete(id);
    return bytes;
  }
}

function startAnswer(response: ServerResponse, length: number): void {
  response.writeHead(200, {
    'content-type': 'application/octet-stream',
    'content-length': length,
    'cache-control': 'no-store',
  });
}

async function sendFile(request: IncomingMessage, response: ServerResponse, file: FileHandle): Promise<void> {
  // Measured after opening, because the file may have been replaced since the request.
  const { size } = await file.stat();
  startAnswer(response, size);
  if (size === 0) {
    response.end();
    await file.close();
    return;
  }
  const stream = file.createReadStream({ end: size - 1, highWaterMark: 1024 * 1024 });
  // Fails when the page cancels the request.
  await pipeline(stream, response).catch(() => {});
  // The file has shrunk during the transfer. Closing the connection tells the page that the rest won't
  // arrive.
  if (stream.bytesRead < size) request.socket.destroy();
}

/** Sends the parts that `parts` lists, such as `0-65536,131072-196608`, without anything in between. */
async function sendParts(response: ServerResponse, file: FileHandle, parts: string): Promise<void> {
  const pieces = parts.split(',').map(async (part) => {
    const [start = 0, end = 0] = part.split('-').map(Number);
    const { bytesRead, buffer } = await file.read(Buffer.allocUnsafe(end - start), 0, end - start, start);
    if (bytesRead < end - start) throw new Error('The file has shrunk since it was opened.');
    return buffer;
  });
  const bytes = Buffer.concat(await Promise.all(pieces));
  startAnswer(response, bytes.length);
  response.end(bytes);
}
