import { spawn } from 'node:child_process';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Owner } from '../../../../shared/lifecycle';
import { createWindowHost } from './windowHost';

/** Uses the same protocol as the PowerShell script, but behaves as each request tells it to. */
const PROGRAM = `
  const say = (line) => process.stdout.write(JSON.stringify(line) + '\\n');
  const held = [];
  let text = '';
  process.stdin.on('data', (piece) => {
    const lines = (text + piece).split('\\n');
    text = lines.pop();
    for (const line of lines) {
      const { id, op, act } = JSON.parse(line);
      if (act === 'die') process.exit();
      if (act === 'fail') say({ id, ok: false, error: 'unknown op ' + op });
      if (act === 'hold') held.push(id);
      if (act !== 'answer') continue;
      say({ id, ok: true, result: process.pid });
      for (const late of held.splice(0)) say({ id: late, ok: true, result: 'Roof\\u2028plan' });
    }
  });
  process.stdout.write('a greeting\\n{"rea');
  setTimeout(() => process.stdout.write('dy":true}\\r\\n'), 20);`;

let owner: Owner;
beforeEach(() => {
  owner = new Owner('test');
});
afterEach(() => {
  owner.end();
  vi.useRealTimers();
});

function openHost(program = PROGRAM, platform: NodeJS.Platform = 'win32') {
  const host = createWindowHost(platform, owner, () => spawn(process.execPath, ['-e', program]));
  return (act: string, timeoutMs = 10_000) => host.windowHostCall('list', { act }, timeoutMs);
}

test('one program handles all requests, in any order', async () => {
  const call = openHost();
  const [late, first] = await Promise.all([call('hold'), call('answer')]);
  expect(late).toEqual({ ok: true, result: 'Roof\u2028plan' });
  expect(await call('fail')).toEqual({ ok: false, error: 'unknown op list' });
  expect(await call('answer')).toEqual(first);
});

test('a failure rejects all pending requests, and a new program starts only after a pause', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const call = openHost();
  const first = await call('answer');
  expect(await Promise.all([call('hold'), call('die')])).toEqual([
    { ok: false, error: 'host exited' },
    { ok: false, error: 'host exited' },
  ]);
  vi.setSystemTime(Date.now() + 29_999);
  expect(await call('answer')).toEqual({ ok: false, error: 'host cooling down' });
  vi.setSystemTime(Date.now() + 1);
  const second = await call('answer');
  expect(second.ok).toBe(true);
  expect(second).not.toEqual(first);
});

test('a request that times out ends the program for all requests', async () => {
  const call = openHost();
  expect(await Promise.all([call('hold'), call('hold', 50)])).toEqual([
    { ok: false, error: 'request timed out' },
    { ok: false, error: 'host request timed out after 50 ms' },
  ]);
  expect(await call('answer')).toEqual({ ok: false, error: 'host cooling down' });
});

test('a program that doesn’t become ready is stopped after 15 seconds', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const answer = openHost('process.stdin.resume()')('answer');
  await vi.advanceTimersByTimeAsync(14_999);
  expect(await Promise.race([answer, 'waiting'])).toBe('waiting');
  await vi.advanceTimersByTimeAsync(1);
  expect(await answer).toEqual({ ok: false, error: 'host unavailable' });
});

test('calls fail immediately without the program or on other platforms', async () => {
  const { windowHostCall } = createWindowHost('win32', owner, () => spawn('/no/such/program'));
  expect(await windowHostCall('list', {}, 10)).toEqual({ ok: false, error: 'host unavailable' });
  expect(await windowHostCall('list', {}, 10)).toEqual({ ok: false, error: 'host cooling down' });
  expect(await openHost(PROGRAM, 'darwin')('answer')).toEqual({ ok: false, error: 'not windows' });
});
