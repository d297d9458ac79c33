import { expect, test } from 'vitest';
import type { ProcessResult } from '../../os/process';
import { ended, recordPrograms } from '../../os/testing/recordPrograms';
import { createShapely } from './shapely';

const python = { pythonCommand: async (args: readonly string[]) => ({ file: 'python', args }) };
const found = (shapely: string | null, isolated = false) =>
  ended(`Welcome!\n${JSON.stringify({ shapely, isolated })}\n`);
const NO_PIP = ended('', '/usr/bin/python3: No module named pip', 1);
const MANAGED = ended('', 'error: externally-managed-environment', 1);

/** Simulates a Python that gives these responses to the probes and to pip, and records the options of pip. */
function shapely(probes: readonly ProcessResult[], pips: readonly ProcessResult[] = []) {
  const left = { probes: [...probes], pips: [...pips] };
  const { calls, runProcess } = recordPrograms((line) =>
    (line.includes(' -m pip ') ? left.pips : left.probes).shift(),
  );
  const pipOptions = () => calls.flatMap((line) => /--upgrade (.*)shapely>=2$/.exec(line)?.[1]?.trim() ?? []);
  return { calls, pipOptions, status: createShapely(runProcess, python) };
}

const OLD = found('1.8.5');
const GOOD = found('2.0.6');
const MISSING = 'Shapely was not installed: Python 3 was not found (install Python 3, or set DOLVA_PYTHON).';
const FAILED = 'Could not install Shapely (shapely>=2): ';

test.each<
  readonly [ProcessResult[], ProcessResult[], version: string | null, error: string | null, pip: string[]]
>([
  [[GOOD], [], '2.0.6', null, []],
  [[OLD, GOOD], [ended()], '2.0.6', null, ['--user']],
  [[found('abc', true), GOOD], [ended()], '2.0.6', null, ['']],
  [[found(null), GOOD], [MANAGED, ended()], '2.0.6', null, ['--user', '--user --break-system-packages']],
  [[found(null, true)], [MANAGED], null, `${FAILED}error: externally-managed-environment`, ['']],
  [[OLD], [ended('', 'a\nb\nc\nd', 1)], '1.8.5', `${FAILED}b c d`, ['--user']],
  [[OLD], [{ ...ended('', '', 124), timed_out: true }], '1.8.5', `${FAILED}pip timed out`, ['--user']],
  [[found(null)], [NO_PIP], null, `${FAILED}pip is not installed for this Python`, ['--user']],
  [[OLD, OLD], [], '1.8.5', 'pip finished, but this Python still does not import Shapely 2.', ['--user']],
  [[ended('', 'python3: command not found', 127)], [], null, MISSING, []],
  [[ended('', '', 3)], [], null, 'Shapely was not installed: Python 3 did not run (exit 3).', []],
])(
  '%#: installs Shapely 2 for the scripts’ Python, or reports why that failed',
  async (probes, pips, version, error, pip) => {
    const { status, pipOptions } = shapely(probes, pips);
    expect(await status()).toEqual({ version, error });
    expect(pipOptions()).toEqual(pip);
  },
);

test('concurrent calls share one result, and the next call checks again', async () => {
  const { calls, status } = shapely([OLD, GOOD, GOOD]);
  const [first, second] = await Promise.all([status(), status()]);
  expect([first, calls.length]).toEqual([second, 3]);
  await status();
  expect(calls).toHaveLength(4);
});
