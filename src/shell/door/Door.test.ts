import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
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

afterEach(() => {
  door.close();
  rmSync(folder, { recursive: true });
});

interface Answer {
  readonly status: number;
  readonly headers: NodeJS.Dict<string | string[]>;
  readonly body: Buffer;
}

/** A request as any program on this machine could make it. */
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
        for await (const chunk of response) chunks.push(chunk as Buffer);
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

test('a ticket lets one visitor in, once', async () => {
  const { pathname, search } = new URL(door.entranceOf(page, 'intro=0'));
  const first = await ask(pathname + search);
  expect(first.status).toBe(303);
  expect(first.headers.location).toBe(`/page/${page.id}/?intro=0`);
  expect(String(first.headers['set-cookie'])).toMatch(/HttpOnly; SameSite=Strict$/);
  expect((await ask(pathname + search)).status).toBe(403);
});

test('the document carries the facts and may not be framed', async () => {
  const { path, cookie } = await enter();
  const { status, headers, body } = await ask(path, { cookie });
  expect(status).toBe(200);
  expect(String(headers['content-security-policy'])).toContain("frame-ancestors 'none'");
  expect(body.toString()).toContain('content="{&quot;a&quot;:&quot;\\&quot;&lt;&amp;&quot;}"');
});

describe('strangers', () => {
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

  test('with the cookie of one page get nothing of another', async () => {
    const { cookie } = await enter();
    const other = door.addPage({ open: () => {}, answer: async () => null });
    expect((await ask(`/page/${other.id}/`, { cookie })).status).toBe(403);
  });

  test('read no file outside the pages', async () => {
    expect((await ask('/app.js')).status).toBe(200);
    expect((await ask('/..%2f..%2f..%2fetc/passwd')).status).toBe(404);
    expect((await ask('/index.html')).status).toBe(404);
  });
});

test('byte arrays pass beside the messages, both ways', async () => {
  const { path, cookie } = await enter();
  const file = join(folder, 'plan.pdf');
  writeFileSync(file, 'a plan');
  const seen: unknown[] = [];
  page.receiver = {
    send: () => {},
    request: async (_sender, channel, args) => {
      seen.push(args);
      return channel === 'dolva:fs:read-file-buffer' ? new FileBytes(file, 6) : null;
    },
  };
  const socket = (await openSocket(path, { cookie })) as WebSocket;
  const answers: unknown[][] = [];
  socket.on('message', (data: Buffer) => answers.push(JSON.parse(data.toString()) as unknown[]));
  const answerTo = (id: number) =>
    expect.poll(() => answers.find(([kind, to]) => kind === 'answer' && to === id)).toBeDefined();

  socket.send(JSON.stringify(['request', 1, 'dolva:fs:read-file-buffer', [file]]));
  await answerTo(1);
  const ticket = answers.find(([, to]) => to === 1)?.[2] as { $bytes: string };
  expect((await ask(`${path}bytes/${ticket.$bytes}`, { cookie })).body.toString()).toBe('a plan');
  expect((await ask(`${path}bytes/${ticket.$bytes}`, { cookie })).status).toBe(404);

  const sent = JSON.parse((await ask(`${path}bytes`, { cookie }, Buffer.from('pixels'))).body.toString());
  socket.send(JSON.stringify(['request', 2, 'dolva:fs:save-pasted-image', [sent, 'image/png']]));
  await answerTo(2);
  expect(seen.at(-1)).toEqual([Buffer.from('pixels'), 'image/png']);
  socket.close();
});
