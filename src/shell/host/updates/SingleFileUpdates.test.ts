import { execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import fs, {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { UpdateNotice } from '../../shell';
import { posixTest } from '../../testing/systems';
import { SingleFileUpdates } from './SingleFileUpdates';

vi.mock('node:fs/promises', { spy: true });

const { privateKey, publicKey } = generateKeyPairSync('ed25519');
const key = publicKey.export({ format: 'der', type: 'spki' }).toString('base64');

const digestOf = (content: string) => createHash('sha256').update(content).digest('hex');
const signatureOf = (text: string, signer = privateKey) =>
  sign(null, Buffer.from(text), signer).toString('base64');
function releaseOf(version: string, content: string, signer = privateKey) {
  const sha256 = digestOf(content);
  return { version, file: 'app', sha256, signature: signatureOf(`${version} ${sha256}`, signer) };
}

let latest: unknown;
let downloads: number;
let content: string;
let isCut = false;
const server = createServer((request, response) => {
  if (request.url === '/linux/latest.json') response.end(JSON.stringify(latest));
  else {
    downloads += 1;
    response.writeHead(200, { 'content-length': content.length });
    if (isCut) response.write('#', () => response.destroy());
    else response.end(content);
  }
});

let folder: string;
let program: string;
let notices: UpdateNotice[];
const tell = vi.fn();
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)));
afterAll(() => {
  server.close();
  server.closeAllConnections();
});
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-release-'));
  program = join(folder, 'Dolva');
  writeFileSync(program, 'old');
  notices = [];
  tell.mockClear();
  downloads = 0;
  content = '#!/bin/sh\necho "$0 runs" > "$0.note"\n';
});
afterEach(() => rmSync(folder, { recursive: true, maxRetries: 10 }));

function open(quit = () => {}, failed?: string) {
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/linux/`;
  const updates = new SingleFileUpdates({
    version: '1.9.0',
    program,
    quit,
    tell,
    failed,
    feed: { address, publicKey: key },
  });
  updates.onNotice.on((notice) => notices.push(notice));
  return updates;
}
const kinds = () => notices.map(({ kind }) => kind);

posixTest('a signed release replaces the program when the app quits, and is started on request', async () => {
  latest = releaseOf('1.10.0', content);
  const updates = open(() => updates.install());
  await Promise.all([updates.check(false), updates.check(false)]);
  await vi.waitFor(() => expect(notices.at(-1)).toEqual({ kind: 'downloaded', version: '1.10.0' }));
  expect(notices.slice(0, 2)).toEqual([{ kind: 'checking' }, { kind: 'available', version: '1.10.0' }]);
  expect(notices.at(-2)).toEqual({ kind: 'progress', percent: 100 });
  expect(downloads).toBe(1);
  expect(readFileSync(program, 'utf8')).toBe('old');
  updates.quitAndInstall();
  await vi.waitFor(() => expect(readFileSync(`${program}.note`, 'utf8')).toBe(`${program} runs\n`));
});

test('a release that is identical to the running program isn’t installed, whatever its version', async () => {
  latest = releaseOf('2.0.0', 'old');
  await open().check(false);
  expect(kinds()).toEqual(['checking', 'none']);
});

posixTest('a release that can’t replace the program is reported, and not tried again', async () => {
  latest = releaseOf('2.0.0', content);
  writeFileSync(program, '#!/bin/sh\necho "$DOLVA_UPDATE_FAILED" > "$0.note"\n');
  chmodSync(program, 0o755);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const updates = open(() => updates.install());
  await updates.check(false);
  await vi.waitFor(() => expect(kinds().at(-1)).toBe('downloaded'));
  vi.spyOn(fs, 'renameSync').mockImplementationOnce(() => {
    throw new Error('EPERM');
  });
  updates.quitAndInstall();
  const failed = () => readFileSync(`${program}.note`, 'utf8').trim();
  await vi.waitFor(() => expect(failed()).toBe(digestOf(content)));

  notices = [];
  await open(undefined, failed()).check(false);
  expect(kinds()).toEqual(['checking', 'none']);
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(program));
});

/** Replacements for the macOS programs that updates use. */
const MAC_PROGRAMS = {
  ditto: 'mkdir -p "$4/Dolva.app/Contents/MacOS" && cp -p "$3" "$4/Dolva.app/Contents/MacOS/Dolva"',
  codesign: 'test -e "$3/Contents/MacOS/Dolva" && ! grep -q unsigned "$3/Contents/MacOS/Dolva"',
  open: '"$2/Contents/MacOS/Dolva"',
};

posixTest.each([
  ['replaces the whole app', 'echo new > "$0.note"', 'downloaded', 'new'],
  ['without a valid signature is rejected', 'echo unsigned', 'error', 'old'],
  ['that is identical to the running program is skipped', 'echo old > "$0.note"', 'none', 'old'],
])('on macOS, a release %s', async (_case, script, kind, note) => {
  for (const [name, line] of Object.entries(MAC_PROGRAMS)) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${line}\n`, { mode: 0o755 });
  }
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  program = join(folder, 'My Dolva.app/Contents/MacOS/Dolva');
  mkdirSync(dirname(program), { recursive: true });
  writeFileSync(program, '#!/bin/sh\necho old > "$0.note"\n', { mode: 0o755 });
  content = `#!/bin/sh\n${script}\n`;
  latest = releaseOf('2.0.0', content);
  const updates = open(() => updates.install());
  await updates.check(false);
  await vi.waitFor(() => expect(kinds().at(-1)).toBe(kind));
  if (kind === 'downloaded') updates.quitAndInstall();
  else execFileSync(program);
  await vi.waitFor(() => expect(readFileSync(`${program}.note`, 'utf8').trim()).toBe(note));
  expect(readdirSync(folder).filter((name) => /\.(?:old|new|update)$/.test(name))).toEqual([]);
});

posixTest('an app that macOS runs from a temporary copy must be moved first', async () => {
  program = join(folder, 'AppTranslocation/1/d/Dolva.app/Contents/MacOS/Dolva');
  mkdirSync(dirname(program), { recursive: true });
  writeFileSync(program, 'old');
  latest = releaseOf('2.0.0', content);
  await open().check(false);
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('into the Applications folder'));
  expect(downloads).toBe(0);
});

test('a folder without write permission is reported once, and nothing is downloaded', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const refusal = new Error('EACCES');
  vi.mocked(mkdtemp).mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal);
  latest = releaseOf('2.0.0', content);
  const updates = open();
  for (let times = 0; times < 2; times += 1) {
    await updates.check(false);
    vi.setSystemTime(Date.now() + 11 * 60_000);
  }
  expect(kinds()).toEqual(['checking', 'error', 'checking', 'error']);
  expect(tell).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(folder));
  expect(downloads).toBe(0);
});

test('an interrupted download is reported, and retried when the user asks', async () => {
  latest = releaseOf('2.0.0', content);
  const updates = open();
  isCut = true;
  await updates.check(false);
  await vi.waitFor(() =>
    expect(notices.at(-1)).toEqual({ kind: 'error', message: 'The download was interrupted.' }),
  );
  await updates.check(false);
  expect(notices.at(-1)?.kind).toBe('error');
  isCut = false;
  await updates.check(true);
  await vi.waitFor(() => expect(notices.at(-1)).toEqual({ kind: 'downloaded', version: '2.0.0' }));
});

const stranger = generateKeyPairSync('ed25519').privateKey;
const genuine = releaseOf('2.0.0', 'genuine');
test.each([
  ['the running version', releaseOf('1.9.0', 'same'), 'none', undefined],
  ['an older version', releaseOf('1.8.9', 'older'), 'none', undefined],
  ['an invalid release', { version: 3 }, 'error', 'The release feed is invalid.'],
  [
    'a release signed by someone else',
    releaseOf('2.0.0', 'x', stranger),
    'error',
    /not signed by its publisher/,
  ],
  ['an old release with a new version number', { ...genuine, version: '3.0.0' }, 'error', /not signed/],
  ['a file that doesn’t match its signature', genuine, 'error', 'The downloaded update is damaged.'],
])('%s is not installed', async (_, told, kind, message) => {
  latest = told;
  const updates = open();
  await updates.check(false);
  await vi.waitFor(() => expect(kinds().at(-1)).toBe(kind));
  if (message) expect(notices.at(-1)).toMatchObject({ message: expect.stringMatching(message) });
  // A broken release is not downloaded repeatedly.
  await updates.check(false);
  expect(downloads).toBeLessThanOrEqual(1);
  updates.install();
  expect(readFileSync(program, 'utf8')).toBe('old');
  expect(existsSync(`${program}.update`)).toBe(false);
});
