import type { ShellCommandRecord } from '../../../../shared/records/tools';
import { powerShellRun } from '../../../../shell/powerShell';
import { ToolError } from '../../../os/toolError';
import type { TerminalProgram } from '../../shell/terminalProgram';
import type { FunctionTool } from '../tool';
import { intArg, requiredStringArg } from '../toolArguments';

interface ScriptRunner {
  readonly tool: string;
  readonly platform: NodeJS.Platform;
  readonly label: string;
  program(script: string, env: NodeJS.ProcessEnv): Omit<TerminalProgram, 'title'>;
}

const TIME_LIMIT_MS = { fallback: 60_000, min: 1000, max: 600_000 };
const OUTPUT_LIMIT = 65_536;

export const runAppleScript = scriptTool({
  tool: 'run_applescript',
  platform: 'darwin',
  label: 'osascript',
  program: (script) => ({ file: 'osascript', args: ['-'], stdin: `${script.replace(/\n$/, '')}\n` }),
});

export const runPowerShell = scriptTool({
  tool: 'run_powershell',
  platform: 'win32',
  label: 'powershell',
  program: powerShellRun,
});

function scriptTool({ tool, platform, label, program }: ScriptRunner): FunctionTool {
  return async (args, call, services) => {
    if (services.platform !== platform) {
      throw new ToolError(
        'exec_failed',
        `not_supported: ${tool} is only available on ${platform} (this machine is ${services.platform})`,
      );
    }
    const script = requiredStringArg(args, 'script');
    const timeoutMs = intArg(args, 'timeout_ms', TIME_LIMIT_MS);
    const end = await services.shells.runProgram(
      { ...program(script, services.env), title: `${label} ${titleOf(script)}` },
      { cwd: await services.paths.firstFolderRoot(call.context.roots), timeoutMs, outputLimit: OUTPUT_LIMIT },
      call,
    );
    return { output: scriptToolOutput(end, timeoutMs) };
  };
}

/** Returns the first line that isn't empty, with the number of further lines. */
function titleOf(script: string): string {
  const lines = script.split('\n');
  const first = lines.find((line) => line.trim() !== '')?.trim() ?? '';
  return lines.length > 1 ? `${first} … (+${lines.length - 1} lines)` : first;
}

export function scriptToolOutput({ stdout, stderr, outcome }: ShellCommandRecord, timeoutMs: number) {
  const timed_out = outcome.type === 'timeout';
  const complaint = timed_out
    ? `${stderr}${stderr === '' ? '' : '\n'}Timed out after ${timeoutMs} ms`
    : stderr;
  return {
    stdout,
    stderr: complaint,
    exit_code: timed_out ? 124 : outcome.exit_code,
    timed_out,
  };
}
