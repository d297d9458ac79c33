import { macProgram } from '../../../../shell/macProgram';
import { errorOutputOf, type ProcessResult, type RunProcess } from '../../process';
import { ToolError } from '../../toolError';
import { parseScriptJson, SCRIPT_MS } from '../scriptResults';
import { normalizeWindows, parseMacWindowId, type WindowSystem } from '../windowInfo';
import { focusScript, listScript } from './scripts';

const REFUSALS = /assistive access|not authorized|not allowed|-1743|-1719|-25211|-10004/i;

/** Controls windows through System Events, which requires the user's permission. */
export function darwinWindows(
  runProcess: RunProcess,
  ensureAccessibility: () => Promise<void>,
): WindowSystem {
  const runOsascript = async (tool: string, args: readonly string[], stdin: string) => {
    const result = await runProcess({ file: 'osascript', args, stdin, timeoutMs: SCRIPT_MS });
    if (result.exit_code !== 0) throw osascriptFailure(tool, result);
    return result;
  };
  return {
    async list(pid) {
      await ensureAccessibility();
      const result = await runOsascript('list_windows', ['-l', 'JavaScript', '-'], listScript(pid));
      return normalizeWindows(parseScriptJson('list_windows', result));
    },
    async focus(id) {
      await ensureAccessibility();
      const window = parseMacWindowId(id);
      if (!window) {
        throw new ToolError(
          'exec_failed',
          `focus_window: invalid window id "${id}" (expected "<pid>:<index>")`,
        );
      }
      const { stdout } = await runOsascript('focus_window', ['-'], focusScript(window.pid, window.index));
      const app = stdout.trim();
      return app ? { ok: true, app } : { ok: true };
    },
  };
}

function osascriptFailure(tool: string, result: ProcessResult): ToolError {
  if (result.timed_out) return new ToolError('exec_failed', `${tool} timed out after ${SCRIPT_MS} ms`);
  const complaint = errorOutputOf(result);
  if (REFUSALS.test(complaint)) {
    return new ToolError(
      'permission_denied',
      `${tool} needs permission to control "System Events". Allow ${macProgram()} in System Settings → Privacy & Security → Automation (and Accessibility). ${complaint}`,
    );
  }
  return new ToolError(
    'exec_failed',
    `${tool} failed (exit ${result.exit_code}): ${complaint || 'no output'}`,
  );
}
