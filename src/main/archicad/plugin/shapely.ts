import { isRecord } from '../../../shared/isRecord';
import { filledOr } from '../../../shared/read';
import { errorOutputOf, type ProcessResult, type RunProcess } from '../../os/process';
import { type Python, pythonMissing } from '../../os/python';

export interface ShapelyStatus {
  /** Version of Shapely that the scripts' Python imports, or null. */
  readonly version: string | null;
  readonly error: string | null;
}

type Probe = { readonly shapely: string | null; readonly isolated: boolean } | { readonly error: string };

const REQUIREMENT = 'shapely>=2';
const PROBE_MS = 60_000;
const PIP_MS = 300_000;

/**
 * Prints the version of Shapely, and whether Python runs in an isolated environment, which takes packages
 * only for itself.
 */
const PROBE = `
import json, os, sys
try:
    import shapely
    version = shapely.__version__
except Exception:
    version = None
isolated = sys.prefix != sys.base_prefix or os.path.isdir(os.path.join(sys.prefix, "conda-meta"))
print()
print(json.dumps({"shapely": version, "isolated": isolated}))
`;

/**
 * Installs the package that the agent's scripts for Archicad need into the scripts' Python. The returned
 * function never rejects, and concurrent calls share one result.
 */
export function createShapely(runProcess: RunProcess, python: Python): () => Promise<ShapelyStatus> {
  let current: Promise<ShapelyStatus> | null = null;

  const runPython = async (args: readonly string[], timeoutMs: number): Promise<ProcessResult | null> => {
    const command = await python.pythonCommand(args);
    return command && runProcess({ ...command, timeoutMs });
  };

  const probeShapely = async (): Promise<Probe> => {
    const result = await runPython(['-c', PROBE], PROBE_MS);
    if (!result || pythonMissing(result)) {
      return {
        error: 'Shapely was not installed: Python 3 was not found (install Python 3, or set DOLVA_PYTHON).',
      };
    }
    const answer = lastLineOf(result.stdout);
    if (!answer) {
      const reason = tailOf(result) || `exit ${result.exit_code}`;
      return { error: `Shapely was not installed: Python 3 did not run (${reason}).` };
    }
    return { shapely: filledOr(answer.shapely, null), isolated: answer.isolated === true };
  };

  const install = async (isolated: boolean): Promise<string | null> => {
    const pip = (...options: readonly string[]) =>
      runPython(
        [
          '-m',
          'pip',
          'install',
          '--disable-pip-version-check',
          '--no-input',
          '--upgrade',
          ...options,
          REQUIREMENT,
        ],
        PIP_MS,
      );
    let result = await (isolated ? pip() : pip('--user'));
    const isManaged = /externally-managed-environment/i.test(result?.stderr ?? '');
    if (result?.exit_code !== 0 && !isolated && isManaged) {
      result = await pip('--user', '--break-system-packages');
    }
    if (!result || result.exit_code === 0) return null;
    if (result.timed_out) return 'pip timed out';
    if (/No module named pip/i.test(result.stderr)) return 'pip is not installed for this Python';
    return tailOf(result);
  };

  const check = async (): Promise<ShapelyStatus> => {
    const before = await probeShapely();
    if ('error' in before) return { version: null, error: before.error };
    if (isGood(before.shapely)) return { version: before.shapely, error: null };
    const failure = await install(before.isolated);
    if (failure !== null) {
      return { version: before.shapely, error: `Could not install Shapely (${REQUIREMENT}): ${failure}` };
    }
    const after = await probeShapely();
    if ('error' in after) return { version: null, error: after.error };
    return {
      version: after.shapely,
      error: isGood(after.shapely) ? null : 'pip finished, but this Python still does not import Shapely 2.',
    };
  };

  return () => {
    current ??= check()
      .catch((error: unknown) => ({
        version: null,
        error: `Could not install Shapely. ${error instanceof Error ? error.message : error}`,
      }))
      .finally(() => {
        current = null;
      });
    return current;
  };
}

const isGood = (version: string | null) => Number(version?.split('.')[0]) >= 2;

/** Parses only the last line, because a login shell may have printed something before it. */
function lastLineOf(output: string): Readonly<Record<string, unknown>> | null {
  try {
    const answer: unknown = JSON.parse(output.trim().split('\n').at(-1) ?? '');
    return isRecord(answer) ? answer : null;
  } catch {
    return null;
  }
}

function tailOf(result: ProcessResult): string {
  return errorOutputOf(result).split('\n').slice(-3).join(' ').slice(0, 400);
}
