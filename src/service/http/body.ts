import type { IncomingMessage } from 'node:http';
import { invalid, ServiceFailure } from '../failure';
import { Fields } from './Fields';

const MIB = 1024 * 1024;

export async function readJson(request: IncomingMessage, limitMib: number): Promise<Fields> {
  return Fields.parse((await readBytes(request, limitMib)).toString('utf8'));
}

export async function readForm(request: IncomingMessage, limitMib: number): Promise<FormData> {
  const bytes = await readBytes(request, limitMib);
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  try {
    return await new Response(bytes, { headers }).formData();
  } catch {
    throw invalid('The request is not a valid form.');
  }
}

async function readBytes(request: IncomingMessage, limitMib: number): Promise<Buffer> {
  const limit = limitMib * MIB;
  const message = `This is too large to send; the limit is ${limitMib} MB.`;
  const tooLarge = new ServiceFailure(413, 'too_large', message);
  // Checked before the body is read, because only then can the client still receive the response.
  if (Number(request.headers['content-length']) > limit) throw tooLarge;
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length;
    if (size > limit) throw tooLarge;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
