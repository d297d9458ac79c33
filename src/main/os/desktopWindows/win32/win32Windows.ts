import { isRecord } from '../../../../shared/isRecord';
import { textOr } from '../../../../shared/read';
import { errorOutputOf, type RunProcess } from '../../process';
import { ToolError } from '../../toolError';
import { parseScriptJson, SCRIPT_MS } from '../scriptResults';
import { type FocusResult, normalizeWindows, type WindowSystem } from '../windowInfo';
import { focusScript, listScript } from './scripts';
import type { WindowHost } from './windowHost';

const ONE_SHOT = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', '-'];

/**
 * Controls windows through the running host. While the host isn't available, each call starts a PowerShell of
 * its own.
 */
export function win32Windows(runProcess: RunProcess, { windowHostCall }: WindowHost): WindowSystem {
  const runPowerShellOnce = async (tool: string, stdin: string) => {
    const result = await runProcess({
      file: 'powershell.exe',
      args: ONE_SHOT,
      stdin,
      timeoutMs: SCRIPT_MS,
    });
    if (result.exit_code === 0) return result;
    throw new ToolError('exec_failed', `${tool} failed (exit ${result.exit_code}): ${errorOutputOf(result)}`);
  };
  return {
    async list(pid) {
      const answer = await windowHostCall('list', { pid }, SCRIPT_MS);
      if (answer.ok) return normalizeWindows(answer.result);
      const result = await runPowerShellOnce('list_windows', listScript(pid));
      return normalizeWindows(parseScriptJson('list_windows', result));
    },
    async focus(id) {
      const hwnd = id.trim();
      if (!/^\d+$/.test(hwnd)) {
        throw new ToolError('exec_failed', `focus_window: invalid window handle "${id}"`);
      }
      const answer = await windowHostCall('focus', { hwnd }, SCRIPT_MS);
      if (answer.ok && isRecord(answer.result)) {
        const { ok, app } = answer.result;
        return focusResult(ok === true, textOr(app, ''));
      }
      const { stdout } = await runPowerShellOnce('focus_window', focusScript(hwnd));
      const lines = stdout.trim().split('\n');
      return focusResult(lines.at(-1)?.trim() === 'ok', lines.at(-2)?.trim() ?? '');
    },
  };
}

function focusResult(ok: boolean, app: string): FocusResult {
  return {
    ok,
    ...(app && { app }),
    ...(!ok && { error: 'SetForegroundWindow refused (another app holds foreground focus)' }),
  };
}
