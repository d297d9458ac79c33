import { mkdir } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { Stop } from '../../../shared/lifecycle';
import { fieldsOf } from '../../../shared/read';
import type {
  BackgroundJob,
  ShellCallResult,
  ShellCommandRecord,
  ToolExecContext,
} from '../../../shared/records/tools';
import { kindAt } from '../../../shell/kindAt';
import type { ShellWindow } from '../../../shell/shell';
import { isWithinPath } from '../../files/paths';
import { BackgroundProcesses, newCommandMark } from '../../os/BackgroundProcesses';
import type { Permissions } from '../../os/permissions/permissions';
import { runWithToolContext } from '../../os/toolContext';
import { ToolError } from '../../os/toolError';
import type { PathPolicy } from '../paths/pathPolicy';
import type { RunRegistry } from '../runRegistry';
import type { TerminalStream } from '../terminalStream';
import type { ToolCall, ToolPayload } from '../tools/toolCall';
import type { Workspaces } from '../workspace';
import { pythonVariables } from './projectCode';
import { createReplacedFiles, replacedNote } from './replacedFiles';
import { type ShellFacts, shellEnvironment, shellInvocation } from './shellEnvironment';
import { cutOutput } from './shellOutput';
import {
  runInTerminal,
  type TerminalProgram,
  type TerminalProgramOptions,
  type TerminalRun,
} from './terminalProgram';
import { createUserPath } from './userPath';

export interface ShellCalls {
  /** Runs the commands one after another. A failed command doesn't stop the next one. */
  runShellCall(
    payload: ToolPayload,
    context: ToolExecContext,
    window: ShellWindow,
    callId: string,
  ): Promise<ShellCallResult>;
  /**
   * Runs a program for a tool, in the same way as shell commands. The output limit applies to each stream.
   */
  runProgram(
    program: TerminalProgram,
    options: Pick<TerminalProgramOptions, 'cwd' | 'timeoutMs' | 'outputLimit'>,
    call: ToolCall,
  ): Promise<ShellCommandRecord>;
  hasRunningShells(): boolean;
  /**
   * Returns the commands that still run although their run has ended, and those that have left processes
   * running. All of them end with the app.
   */
  jobs(): readonly BackgroundJob[];
}

const DEFAULT_TIMEOUT_MS = 120_000;
const DEFAULT_OUTPUT_LIMIT = 16_384;
/** Maximum number of characters an agent can request. The output is kept in memory. */
const MAX_OUTPUT_LIMIT = 16 * 1024 * 1024;

/** Commands that capture the screen, by platform. Only these platforms require a permission for it. */
const CAPTURE_COMMANDS: Partial<Record<NodeJS.Platform, RegExp>> = {
  darwin: /screencapture|dolva-capture-window|dolva-ax/,
  win32: /dolva-capture-window|dolva-ax|DOLVA_CAPTURE_WINDOW|DOLVA_AX/,
};

interface RunningCall {
  readonly runId: string;
  stopped: boolean;
  command: (TerminalRun & Pick<TerminalProgram, 'title'>) | null;
}

export interface ShellCallNeeds {
  readonly home: string;
  readonly userData: string;
  readonly facts: ShellFacts;
  readonly paths: Pick<PathPolicy, 'expandUserPath' | 'firstFolderRoot' | 'resolveSubagentPath'>;
  readonly workspaces: Pick<Workspaces, 'chatWorkspacePaths'>;
  readonly terminal: TerminalStream;
  readonly permissions: Pick<Permissions, 'ensurePermissions'>;
  readonly runs: Pick<RunRegistry, 'windowShowing'>;
  readonly hasEnded: (runId: string) => boolean;
  readonly refuseWhenStopped: (runId: string) => void;
  /** Called when the jobs may have changed. */
  readonly onJobs: () => void;
}

export function createShellCalls({
  home,
  userData,
  facts,
  paths,
  workspaces,
  terminal,
  permissions,
  runs,
  hasEnded,
  refuseWhenStopped,
  onJobs,
}: ShellCallNeeds): ShellCalls & { stopShells(runId?: string): void } {
  const calls = new Set<RunningCall>();
  const background = new BackgroundProcesses(facts.platform);
  background.onChanged.on(onJobs);
  const userPath = createUserPath(facts.platform);
  const keepReplacedFiles = createReplacedFiles(facts.platform, home, userData);

  const stop = (call: RunningCall): void => {
    call.stopped = true;
    call.command?.kill();
  };

  /**
   * Runs the work of a call. Its command is killed when the run stops, the app quits or the last window that
   * shows the run closes.
   */
  const follow = async <Result>(
    runId: string,
    window: ShellWindow,
    work: (call: RunningCall) => Promise<Result>,
  ): Promise<Result> => {
    // The run may have stopped while the working folder was checked, which takes seconds on a slow server.
    refuseWhenStopped(runId);
    const call: RunningCall = { runId, stopped: false, command: null };
    calls.add(call);
    let unfollow: Stop = () => {};
    const followWindow = (shownIn: ShellWindow) => {
      unfollow = shownIn.onClosed.once(() => {
        const next = runs.windowShowing(runId);
        // Without a window, nothing can receive the result.
        if (next) followWindow(next);
        else stop(call);
      });
    };
    followWindow(window);
    try {
      return await work(call);
    } finally {
      unfollow();
      calls.delete(call);
    }
  };

  const run = async (call: RunningCall, program: TerminalProgram, options: TerminalProgramOptions) => {
    const mark = newCommandMark();
    const startedAt = Date.now();
    // If the folder is reached through a link, the shell would otherwise report the target's path, which file
    // tools refuse.
    const env = { ...options.env, ...mark, PWD: options.cwd };
    const { title } = program;
    call.command = { ...runInTerminal(program, { ...options, env }, terminal, facts.platform), title };
    const end = await call.command.ended;
    call.command = null;
    background.follow({ pid: end.pid, runId: call.runId, command: title, mark, startedAt });
    // Processes that the command has started in separate sessions are only found now.
    if (call.stopped) background.end(call.runId);
    if (hasEnded(call.runId)) onJobs();
    return end;
  };

  const shellWorkingDirectory = async (payload: ToolPayload, context: ToolExecContext): Promise<string> => {
    const workspace = workspaces.chatWorkspacePaths(context.chat_id).root;
    const folders = [...context.roots, workspace];
    const kinds = await Promise.all(folders.map(kindAt));
    const base = folders[kinds.indexOf('folder')] ?? home;
    if (typeof payload.working_directory !== 'string') return base;
    const named = await paths.resolveSubagentPath(payload.working_directory, context.roots);
    const wanted = resolve(base, paths.expandUserPath(named.trim()));
    const kind = await kindAt(wanted);
    if (kind === 'folder') return wanted;
    if (kind === null && isWithinPath(wanted, workspace)) {
      // A subagent is given the path of its folder before the folder exists.
      await mkdir(wanted, { recursive: true });
      return wanted;
    }
    // There is no fallback to another folder, because commands might delete or overwrite the wrong files
    // there.
    throw new ToolError('exec_failed', `The working directory does not exist: ${wanted}`);
  };

  /** Returns a notice if the usual working folder no longer exists, or null. */
  const lostFolder = async ({ roots }: ToolExecContext, cwd: string): Promise<string | null> => {
    const usual = await paths.firstFolderRoot(roots);
    if (isWithinPath(cwd, usual) || (await kindAt(usual)) !== null) return null;
    return `${usual} does not exist any more, so this runs in ${cwd}.`;
  };

  return {
    async runShellCall(payload, context, window, callId) {
      const commands = Array.isArray(payload.commands) ? payload.commands.map(String) : [];
      if (commands.length === 0) throw new ToolError('exec_failed', 'shell_call without commands');
      const runId = context.run_id;
      const wantedOutput = positive(payload.max_output_length) ?? DEFAULT_OUTPUT_LIMIT;
      const outputLimit = Math.min(wantedOutput, MAX_OUTPUT_LIMIT);
      const cwd = await shellWorkingDirectory(payload, context);
      const options = {
        cwd,
        env: shellEnvironment(fieldsOf(payload.env), facts),
        timeoutMs: positive(payload.timeout_ms) ?? DEFAULT_TIMEOUT_MS,
        outputLimit,
        window,
        callId,
        runId,
      };

      const notice = typeof payload.working_directory === 'string' ? null : await lostFolder(context, cwd);
      if (notice !== null) terminal.logToolLine(window, callId, runId, notice);

      const output: ShellCommandRecord[] = [];
      await follow(runId, window, async (call) => {
        const searchPath = await userPath();
        for (const command of commands) {
          if (!call.stopped && CAPTURE_COMMANDS[facts.platform]?.test(command)) {
            const who = { win: window, callId, runId };
            await runWithToolContext(who, () => permissions.ensurePermissions({ screen: true }));
          }
          const { programs, variables } = await keepReplacedFiles(command);
          if (call.stopped) break;
          const program = { ...shellInvocation(command, facts, searchPath, programs), title: command };
          const env = { ...options.env, ...pythonVariables(command), ...variables };
          const { outcome, ...printed } = await run(call, program, { ...options, env });
          const { stdout, stderr } = cutOutput(printed, outputLimit);
          const notes = [output.length === 0 && notice, await replacedNote(variables)];
          output.push({ stdout, stderr: [...notes.filter(Boolean), stderr].join('\n'), outcome });
        }
      });
      return { output, max_output_length: outputLimit };
    },

    runProgram(program, options, { id, context, window }) {
      const env = shellEnvironment({}, facts);
      const runId = context.run_id;
      return follow(runId, window, async (call) => {
        const end = await run(call, program, { ...options, env, window, callId: id, runId });
        return { stdout: end.stdout.cut(), stderr: end.stderr.cut(), outcome: end.outcome };
      });
    },

    hasRunningShells: () => [...calls].some((call) => call.command !== null),
    jobs: () => [
      ...[...calls].flatMap(({ runId, command }) =>
        command && hasEnded(runId) ? { run_id: runId, command: command.title } : [],
      ),
      ...background.jobs(),
    ],

    stopShells(runId) {
      for (const call of calls) {
        if (!runId || call.runId === runId) stop(call);
      }
      background.end(runId);
    },
  };
}

function positive(value: unknown): number | undefined {
  return typeof value === 'number' && value > 0 ? value : undefined;
}
