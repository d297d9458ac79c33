import { createHash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createBackend } from '../../../backend';
import { openAgent } from '../../testing/openAgent';

const PICTURE = 'a picture';
const SHA256 = createHash('sha256').update(PICTURE).digest('hex');

let server: Server;
beforeEach(async () => {
  server = createServer(({ url, headers }, response) => {
    const known =
      url === '/api/v1/runs/run_1/generated-images/a%2Fb' && headers.authorization === 'Bearer key';
    response.writeHead(known ? 200 : 404).end(PICTURE);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterEach(() => void server.close());

test.each([
  ['a/b', SHA256, 'key', null],
  ['a/b', SHA256.toUpperCase(), 'key', 'The downloaded image was damaged; nothing was saved.'],
  ['other', SHA256, 'key', 'Downloading the image failed with HTTP 404.'],
  ['a/b', SHA256, '', 'Not signed in, so the image cannot be downloaded.'],
])('the generated image %s with the digest %s for %j', async (image_id, sha256, token, failure) => {
  const { port } = server.address() as AddressInfo;
  const backend = createBackend(async () => `http://127.0.0.1:${port}/api/v1`);
  backend.setAccessToken(token);
  const { call, home } = openAgent({ backend });
  const path = join(home, 'renders', 'hall.png');
  const args = { path, image_id, sha256 };
  const answer = await call('function', { name: 'save_generated_image', arguments: args });
  if (failure === null) {
    expect(answer).toEqual({ ok: true, result: { output: { path, bytes: PICTURE.length } } });
    expect(readFileSync(path, 'utf8')).toBe(PICTURE);
  } else {
    expect(answer).toMatchObject({ ok: false, error: { message: failure } });
    expect(existsSync(path)).toBe(false);
  }
});
