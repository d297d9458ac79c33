import { mkdtempSync, renameSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { type IncomingMessage, request } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { FileBytes } from '../fileBytes';
import { Door } from './Door';
import type { PageConnection } from './PageConnection';

let door: Door;
let page: PageConnection;
let folder: string;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-door-'));
  writeFileSync(join(folder, 'index.html'), '<html lang="en"><head></head><body>the page</body></html>');
  writeFileSync(join(folder, 'app.js'), 'run()');
  door = await Door.open({
    wantedPort: 0,
    pageFolders: [folder],
    facts: {
      platform: 'linux',
      frame: 'system',
      asksBeforeClose: true,
      settings: async () => ({ a: '"<&' }),
    },
  });
  page = door.addPage({ open: () => {}, answer: async () => null });
});

afterEach(async () => {
  door.close();
  // Windows deletes the folder once the server has closed the last file that it sent.
  await rm(folder, { recursive: true, maxRetries: 10 });
});

interface Answer {
  readonly status: number;
  readonly headers: NodeJS.Dict<string | string[]>;
  readonly body: Buffer;
}

/** Sends a request as any program on this computer could do. */
function ask(path: string, headers: Record<string, string> = {}, body?: Buffer): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const asked = request(
      {
        host: '127.0.0.1',
        port: door.port,
        path,
        method: body ? 'POST' : 'GET',
        headers: { host: `dolva.localhost:${door.port}`, ...headers },
      },
      async (response) => {
        const chunks: Buffer[] = [];
        try {
          for await (const chunk of response) chunks.push(chunk as Buffer);
        } catch (error) {
          reject(error);
        }
        resolve({ status: response.statusCode ?? 0, headers: response.headers, body: Buffer.concat(chunks) });
      },
    );
    asked.on('error', reject);
    asked.end(body);
  });
}

async function enter(): Promise<{ path: string; cookie: string }> {
  const { pathname, search } = new URL(door.entranceOf(page, 'intro=0'));
  const { headers } = await ask(pathname + search);
  const [cookie = ''] = String(headers['set-cookie']).split(';');
  return { path: String(headers.location).replace('?intro=0', ''), cookie };
}

function openSocket(path: string, headers: Record<string, string>): Promise<WebSocket | number> {
  const socket = new WebSocket(`ws://127.0.0.1:${door.port}${path}socket`, {
    headers: { host: `dolva.localhost:${door.port}`, origin: door.origin, ...headers },
  });
  return new Promise((resolve) => {
    socket.on('open', () => resolve(socket));
    socket.on('unexpected-response', (_request, response) => resolve(response.statusCode ?? 0));
    socket.on('error', () => {});
  });
}

test('a ticket is valid only once', async () => {
  const { pathname, search } = new URL(door.entranceOf(page, 'intro=0'));
  const first = await ask(pathname + search);
  expect(first.status).toBe(303);
  expect(first.headers.location).toBe(`/page/${page.key}/?intro=0`);
  expect(String(first.headers['set-cookie'])).toMatch(/HttpOnly; SameSite=Strict$/);
  let turnedAway = 0;
  page.onTicketRejected.on(() => {
    turnedAway += 1;
  });
  expect((await ask(pathname + search)).status).toBe(403);
  expect((await ask('/enter?ticket=guess')).status).toBe(403);
  expect(turnedAway).toBe(1);
});

test('a link on another site also opens the page, although browsers don’t send the cookie with its redirect', async () => {
  const { pathname, search } = new URL(door.entranceOf(page, ''));
  const { status, headers } = await ask(pathname + search, { 'sec-fetch-site': 'cross-site' });
  expect([status, headers.refresh]).toEqual([200, `0;url=/page/${page.key}/`]);
});

test('the document contains the settings and can’t be embedded', async () => {
  const { path, cookie } = await enter();
  const { status, headers, body } = await ask(path, { cookie });
  expect(status).toBe(200);
  expect(String(headers['content-security-policy'])).toContain("frame-ancestors 'none'");
  expect(body.toString()).toContain('content="{&quot;a&quot;:&quot;\\&quot;&lt;&amp;&quot;}"');
});

describe('requests of other programs', () => {
  const wrong: [string, (cookie: string) => Record<string, string>][] = [
    ['no cookie', () => ({})],
    ['a wrong cookie', () => ({ cookie: 'dolva_page=guess' })],
    ['another host', (cookie) => ({ cookie, host: 'evil.example' })],
    ['another origin', (cookie) => ({ cookie, origin: 'http://localhost:3000' })],
  ];
  test.each(wrong)('with %s get neither the page nor its socket', async (_name, headersOf) => {
    const { path, cookie } = await enter();
    expect((await ask(path, headersOf(cookie))).status).toBe(403);
    expect(await openSocket(path, headersOf(cookie))).toBe(403);
  });

  test('with the cookie of one page can’t access another page', async () => {
    const { cookie } = await enter();
    const other = door.addPage({ open: () => {}, answer: async () => null });
    expect((await ask(`/page/${other.key}/`, { cookie })).status).toBe(403);
  });

  test('can’t read files outside the folder of the pages', async () => {
    expect((await ask('/app.js')).status).toBe(200);
    expect((await ask('/..%2f..%2f..%2fetc/passwd')).status).toBe(404);
    expect((await ask('/index.ht%6Dl')).status).toBe(404);
    expect((await ask('/%')).status).toBe(404);
  });

  test('don’t crash the core if they are malformed or aborted', async () => {
    for (const path of ['//', '/page/1/socket']) {
      await new Promise<void>((resolve) => {
        const socket = connect(door.port, '127.0.0.1', () => {
          socket.write(
            `GET ${path} HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`,
          );
          socket.resetAndDestroy();
        });
        socket.on('close', () => resolve());
      });
    }
    expect((await ask('/app.js')).status).toBe(200);
  });
});

/** Opens a page and sends requests over its socket, as the bridge does. */
async function openPage(answer: (channel: string, args: readonly unknown[]) => unknown) {
  const { path, cookie } = await enter();
  page.receiver = { send: () => {}, request: async (_sender, channel, args) => answer(channel, args) };
  const socket = (await openSocket(path, { cookie })) as WebSocket;
  const messages: unknown[][] = [];
  socket.on('message', (data: Buffer) => messages.push(JSON.parse(data.toString()) as unknown[]));
  let lastId = 0;
  const request = async (channel: string, ...args: unknown[]) => {
    lastId += 1;
    const id = lastId;
    socket.send(JSON.stringify(['request', id, channel, args]));
    const find = () => messages.find(([kind, to]) => kind !== 'push' && to === id);
    await expect.poll(find).toBeDefined();
    return find();
  };
  return { path, cookie, request };
}

test('byte arrays are transferred separately from messages in both directions', async () => {
  const file = join(folder, 'plan.pdf');
  writeFileSync(file, 'a plan');
  const seen: unknown[] = [];
  const { path, cookie, request } = await openPage((channel, args) => {
    seen.push(args);
    return channel === 'dolva:fs:read-file-buffer' ? new FileBytes(file) : null;
  });

  const [, , ticket] = (await request('dolva:fs:read-file-buffer', file)) as [
    string,
    number,
    { $bytes: string },
  ];
  expect((await ask(`${path}bytes/${ticket.$bytes}`, { cookie })).body.toString()).toBe('a plan');
  expect((await ask(`${path}bytes/${ticket.$bytes}`, { cookie })).status).toBe(404);

  const sent = JSON.parse((await ask(`${path}bytes`, { cookie }, Buffer.from('pixels'))).body.toString());
  await request('dolva:fs:save-pasted-image', sent, 'image/png');
  expect(seen.at(-1)).toEqual([Buffer.from('pixels'), 'image/png']);
});

test('a file that was replaced since the request is read completely', async () => {
  const file = join(folder, 'plan.json');
  writeFileSync(file, '{}');
  const { path, cookie, request } = await openPage(() => new FileBytes(file));
  const [, , ticket] = (await request('dolva:fs:read-file-buffer', file)) as [
    string,
    number,
    { $bytes: string },
  ];
  writeFileSync(file, '{"levels":3}');
  expect((await ask(`${path}bytes/${ticket.$bytes}`, { cookie })).body.toString()).toBe('{"levels":3}');
});

test('while a file is being sent, the page can request parts of it, even after it was replaced', async () => {
  const file = join(folder, 'plan.pdf');
  // Too large for the buffers between the core and a page that doesn't read its response yet.
  const size = 32 * 1024 * 1024;
  writeFileSync(file, Buffer.alloc(size, 'old '));
  const { path, cookie, request: send } = await openPage(() => new FileBytes(file));
  const [, , { $bytes }] = (await send('dolva:fs:file-ticket', file)) as [string, number, { $bytes: string }];
  const address = `${path}bytes/${$bytes}`;
  const headers = { host: `dolva.localhost:${door.port}`, cookie };
  const whole = await new Promise<IncomingMessage>((resolve) => {
    request({ host: '127.0.0.1', port: door.port, path: address, headers }, resolve).end();
  });

  // Windows refuses to replace an open file.
  if (process.platform !== 'win32') {
    writeFileSync(`${file}.new`, 'new');
    renameSync(`${file}.new`, file);
  }
  const parts = await ask(address, { cookie, parts: `0-3,${size - 4}-${size}` });
  expect(parts.body.toString()).toBe('oldold ');

  whole.destroy();
  await expect.poll(async () => (await ask(address, { cookie, parts: '0-3' })).status).toBe(404);
});

test('a response that can’t be serialized is reported as a failure', async () => {
  const { request } = await openPage(() => 10n);
  expect(await request('dolva:store:get', 'x')).toEqual(['failure', 1, expect.stringContaining('BigInt')]);
});
