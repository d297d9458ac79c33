import { expect, test } from 'vitest';
import { answerScripts } from '../testing/scriptAnswers';
import { win32Windows } from './win32Windows';
import type { HostAnswer } from './windowHost';

const RESTING: HostAnswer = { ok: false, error: 'host cooling down' };
const REFUSED = 'SetForegroundWindow refused (another app holds foreground focus)';

function system(host: HostAnswer, script: Parameters<typeof answerScripts>[0] = { exit_code: 1 }) {
  const { runProcess, runs } = answerScripts(script);
  return { runs, ...win32Windows(runProcess, { windowHostCall: async () => host }) };
}

test('lists windows through the host, or else a separate script', async () => {
  const raw = { id: 131, app: 'Plans', title: null, bounds: { x: '-7.6', y: 'far', width: 800 }, focused: 1 };
  const window = {
    id: '131',
    app: 'Plans',
    title: '',
    bounds: { x: -8, y: 0, width: 800, height: 0 },
    focused: false,
  };
  const answer = [raw, { app: 'No id' }, null];
  expect(await system({ ok: true, result: answer }).list(null)).toEqual([window]);

  const { list, runs } = system(RESTING, { stdout: `${JSON.stringify(answer)}\r\n` });
  expect(await list(42)).toEqual([window]);
  expect(runs[0]).toMatchObject({ file: 'powershell.exe', timeoutMs: 10_000 });
  // PowerShell runs its input line by line.
  expect(runs[0]?.stdin).toMatch(/^try .* pid = 42; .*\n$/);
  expect(await system(RESTING, { stdout: '' }).list(null)).toEqual([]);
});

test.each<[name: string, host: HostAnswer, stdout: string, result: object]>([
  ['the host', { ok: true, result: { ok: true, app: 'Plans' } }, '', { ok: true, app: 'Plans' }],
  ['the host, refused', { ok: true, result: { ok: false, app: '' } }, '', { ok: false, error: REFUSED }],
  ['a script', RESTING, 'Plans\r\nok\r\n', { ok: true, app: 'Plans' }],
  ['a script, nameless', RESTING, '\r\nok\r\n', { ok: true }],
  ['a script, refused', RESTING, 'Plans\r\nfailed\r\n', { ok: false, app: 'Plans', error: REFUSED }],
])('focuses a window through %s', async (_name, host, stdout, result) => {
  expect(await system(host, { stdout }).focus(' 131 ')).toEqual(result);
});

test('reports invalid ids and failed scripts', async () => {
  const { focus, list } = system(RESTING, { exit_code: 1, stderr: 'Cannot add type.\r\n' });
  await expect(focus('9:1')).rejects.toThrow('focus_window: invalid window handle "9:1"');
  await expect(focus('9')).rejects.toThrow('focus_window failed (exit 1): Cannot add type.');
  await expect(list(null)).rejects.toThrow('list_windows failed (exit 1): Cannot add type.');
});
