import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { answerScripts } from '../testing/scriptAnswers';
import { darwinWindows } from './darwinWindows';

interface MacProcess {
  readonly unixId: number;
  readonly name: string;
  readonly visible?: boolean;
  readonly frontmost?: boolean;
  /** Null if the process doesn't allow access to its windows. */
  readonly windows:
    | readonly (readonly [title: string | null, x: number, y: number, w: number, h: number])[]
    | null;
}

/** Simulates the part of System Events that the script uses. */
function systemEvents(all: readonly MacProcess[]) {
  const valuesOf = <Item extends object>(items: readonly Item[], names: readonly (keyof Item)[]) =>
    Object.fromEntries(names.map((name) => [name, () => items.map((item) => item[name])]));
  const windowsOf = ({ windows }: MacProcess) => {
    if (!windows) throw new Error('Not allowed.');
    const known = windows.map(([name, x, y, ...size]) => ({ name, position: [x, y], size }));
    return valuesOf(known, ['name', 'position', 'size']);
  };
  const whose = (filter: Readonly<Record<string, unknown>>): object => {
    const rules = (filter._and as (typeof filter)[] | undefined) ?? [filter];
    const found = all.filter((process) =>
      rules.every((rule) =>
        Object.entries(rule).every(
          ([key, value]) => ({ visible: true, ...process })[key as 'name'] === value,
        ),
      ),
    );
    const items = found.map((process) => ({
      get windows() {
        return windowsOf(process);
      },
    }));
    return { ...items, ...valuesOf(found, ['unixId', 'name', 'frontmost']) };
  };
  return { processes: { whose } };
}

const desk = systemEvents([
  { unixId: 7, name: 'Finder', visible: false, windows: [['Hidden', 0, 0, 9, 9]] },
  { unixId: 8, name: 'Vault', windows: null },
  {
    unixId: 9,
    name: 'Plans',
    frontmost: true,
    windows: [
      ['Roof – 2', -3.4, 25, 800, 600.5],
      [null, 1, 2, 3, 4],
    ],
  },
  { unixId: 10, name: 'Notes', windows: [['List', 5, 6, 7, 8]] },
]);
const allowed = async () => {};

test('lists the windows of visible programs, except those that deny access', async () => {
  const { runProcess, runs } = answerScripts((script) =>
    runInNewContext(script, { Application: () => desk }),
  );
  const system = darwinWindows(runProcess, allowed);
  const plans = [
    {
      id: '9:0',
      app: 'Plans',
      title: 'Roof – 2',
      bounds: { x: -3, y: 25, width: 800, height: 601 },
      focused: true,
    },
    { id: '9:1', app: 'Plans', title: '', bounds: { x: 1, y: 2, width: 3, height: 4 }, focused: false },
  ];
  expect(await system.list(9)).toEqual(plans);
  expect(await system.list(null)).toEqual([
    ...plans,
    expect.objectContaining({ id: '10:0', focused: false }),
  ]);
  expect(runs[0]).toMatchObject({ file: 'osascript', args: ['-l', 'JavaScript', '-'], timeoutMs: 10_000 });
});

test('brings a window to the front by its index', async () => {
  const { runProcess, runs } = answerScripts({ stdout: 'Plans\n' });
  const system = darwinWindows(runProcess, allowed);
  expect(await system.focus(' 9:1 ')).toEqual({ ok: true, app: 'Plans' });
  expect(runs[0]).toMatchObject({ file: 'osascript', args: ['-'] });
  expect(runs[0]?.stdin).toMatch(/unix id is 9\s[\s\S]*"AXRaise" of window 2 /);
  await expect(system.focus('9')).rejects.toThrow(
    'focus_window: invalid window id "9" (expected "<pid>:<index>")',
  );
  expect(await darwinWindows(answerScripts({}).runProcess, allowed).focus('9:1')).toEqual({ ok: true });
});

test.each([
  [{ exit_code: 124, timed_out: true }, 'exec_failed', 'list_windows timed out after 10000 ms'],
  [
    { exit_code: 1, stderr: 'Not authorized to send Apple events. (-1743)\n' },
    'permission_denied',
    'list_windows needs permission to control "System Events". Allow Dolva in System Settings → Privacy & Security → Automation (and Accessibility). Not authorized to send Apple events. (-1743)',
  ],
  [{ exit_code: 2, stdout: 'odd' }, 'exec_failed', 'list_windows failed (exit 2): odd'],
  [{ exit_code: 1 }, 'exec_failed', 'list_windows failed (exit 1): no output'],
  [{ stdout: 'odd' }, 'exec_failed', 'list_windows returned unparsable output: odd'],
])('a script that ends with %j fails as %s', async (result, code, message) => {
  const listing = darwinWindows(answerScripts(result).runProcess, allowed).list(null);
  await expect(listing).rejects.toMatchObject({ code, message });
});
