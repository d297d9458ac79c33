import type { IncomingMessage } from 'node:http';
import { invalid, ServiceFailure } from '../failure';
import { Fields } from './Fields';

const LIMIT = 100 * 1024 * 1024;

export async function readJson(request: IncomingMessage): Promise<Fields> {
  return Fields.parse((await readBytes(request)).toString('utf8'));
}

export async function readForm(request: IncomingMessage): Promise<FormData> {
  const bytes = await readBytes(request);
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  try {
    return await new Response(bytes, { headers }).formData();
  } catch {
    throw invalid('The request is no readable form.');
  }
}

async function readBytes(request: IncomingMessage): Promise<Buffer> {
  // Only before the first byte is read can the client still take in the answer.
  if (Number(request.headers['content-length']) > LIMIT) throw tooLarge();
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length;
    if (size > LIMIT)
      throw new ServiceFailure(413, 'too_large', 'This is too large to send; 100 MB is the limit.');
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

function tooLarge(): ServiceFailure {
  return new ServiceFailure(413, 'too_large', 'This is too large to send; the limit is 100 MB.');
}
