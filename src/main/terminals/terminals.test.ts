import { mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import { ScriptedShell, type ScriptedWindow } from '../../shell/scripted/ScriptedShell';
import { isRunning } from '../os/testing/isRunning';
import { createTerminals, type TerminalFacts } from './terminals';

let home: string;
let shell: ScriptedShell;
let window: ScriptedWindow;
let owner: Owner;
beforeAll(() => {
  home = realpathSync(mkdtempSync(join(tmpdir(), 'dolva-terminals-')));
});
afterAll(() => rmSync(home, { recursive: true, maxRetries: 10 }));
beforeEach(() => {
  shell = new ScriptedShell();
  window = shell.windows.createMain();
  owner = new Owner('terminals');
});
afterEach(() => owner.end());

const terminalsWith = (facts: Partial<TerminalFacts> = {}) =>
  createTerminals({
    platform: process.platform,
    home,
    owner,
    // The shell must not read the start files of the user who runs the tests.
    env: { PATH: process.env.PATH, HOME: home, SHELL: '/bin/sh', PS1: '$ ' },
    ...facts,
  });

async function open(terminals = terminalsWith(), from = window, size = { cols: 80, rows: 24 }) {
  const answer = await terminals.open(size, from);
  if ('error' in answer) throw new Error(answer.error);
  return answer.id;
}

const pushedTo = ({ page }: ScriptedWindow, id: string) => page.pushed.filter(([, to]) => to === id);
const textOf = (id: string) =>
  pushedTo(window, id)
    .filter(([channel]) => channel === 'PTY_DATA')
    .map(([, , text]) => text)
    .join('');

const WAIT = { timeout: 15_000 };
const pidIn = (name: string) =>
  vi.waitFor(() => {
    const pid = Number(readFileSync(join(home, name), 'utf8'));
    expect(pid).toBeGreaterThan(0);
    return pid;
  }, WAIT);

test('without its module, every terminal reports the reason', async () => {
  const loadPty = async () => ({ ok: false, error: 'built for another system' }) as const;
  const terminals = terminalsWith({ loadPty });
  expect(await terminals.open({ cols: 80, rows: 24 }, window)).toEqual({
    error: 'node-pty unavailable: built for another system',
  });
  terminals.stop();
});

// The tests type commands of a POSIX shell, which Windows doesn't have.
describe.skipIf(process.platform === 'win32')('a terminal', () => {
  test('starts in the home folder with at least two cells, and can be resized', async () => {
    const terminals = terminalsWith();
    const id = await open(terminals, window, { cols: 0, rows: 0 });
    terminals.write(id, 'stty size; pwd\r');
    await vi.waitFor(() => expect(textOf(id)).toContain(`2 2\r\n${home}\r\n`), WAIT);
    terminals.resize(id, 1, 500);
    terminals.resize(id, Number.NaN, 500);
    terminals.write(id, 'stty size\r');
    await vi.waitFor(() => expect(textOf(id)).toContain('500 2\r\n'), WAIT);
    terminals.close(id);
    terminals.write(id, 'exit\r');
  });

  test('reports a missing shell or folder', async () => {
    const size = { cols: 80, rows: 24 };
    const gone = join(home, 'gone');
    const missing = { error: expect.stringContaining(gone) };
    expect(await terminalsWith().open({ ...size, cwd: gone }, window)).toEqual(missing);
    expect(await terminalsWith({ env: { SHELL: gone } }).open(size, window)).toEqual(missing);
  });

  test('sends complete characters, and all output before the exit', async () => {
    const terminals = terminalsWith();
    const id = await open(terminals);
    terminals.write(id, "printf '\\342\\202'; sleep 0.1; printf '\\254'; seq 9999; exit 3\r");
    await vi.waitFor(() => expect(window.page.pushed.at(-1)).toEqual(['PTY_EXIT', id, 3]), WAIT);
    expect(textOf(id)).toContain('€1\r\n');
    expect(textOf(id)).toMatch(/\n9999\r\n$/);
  });

  test('waits for a slow page, which still gets everything', async () => {
    const terminals = terminalsWith();
    const id = await open(terminals);
    const start = performance.now();
    window.page.backlog = 100_000_000;
    terminals.write(id, 'seq 999999; exit\r');
    await new Promise((wait) => setTimeout(wait, 300));
    expect(textOf(id).length).toBeLessThan(200_000);
    window.page.backlog = 0;
    await vi.waitFor(() => expect(window.page.pushed.at(-1)?.[0]).toBe('PTY_EXIT'), WAIT);
    expect(textOf(id)).toMatch(/\n999999\r\n$/);
    // Messages are large, or are sent every 16 ms.
    const frames = (performance.now() - start) / 16;
    expect(pushedTo(window, id).length).toBeLessThan(150 + frames);
  });

  test('loses no output if it exits while its page is slow', async () => {
    const terminals = terminalsWith();
    const id = await open(terminals);
    window.page.backlog = 100_000_000;
    terminals.write(id, 'sleep 0.1; seq 500; exit\r');
    await vi.waitFor(() => expect(window.page.pushed.at(-1)?.[0]).toBe('PTY_EXIT'), WAIT);
    expect(textOf(id)).toMatch(/\n500\r\n$/);
  });

  test('ends with its window and all of its processes, without affecting others', async () => {
    const terminals = terminalsWith();
    const id = await open(terminals);
    const other = await open(terminals, shell.windows.createMain());
    const stubborn = "nohup sh -c 'echo $$ > stubborn; sleep 60' &";
    terminals.write(id, `${stubborn} sh -c 'echo $$ > front; sleep 60'\r`);
    terminals.write(other, 'echo $$ > other\r');
    const pids = await Promise.all(['stubborn', 'front', 'other'].map(pidIn));
    window.destroy();
    await vi.waitFor(() => expect(pids.map(isRunning)).toEqual([false, false, true]), WAIT);
    terminals.stop();
    await vi.waitFor(() => expect(pids.map(isRunning)).toEqual([false, false, false]), WAIT);
  });
});
