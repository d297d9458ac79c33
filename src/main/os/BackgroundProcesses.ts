import { randomUUID } from 'node:crypto';
import { Notice } from '../../shared/lifecycle';
import type { BackgroundJob } from '../../shared/records/tools';
import { powerShellRun } from '../../shell/powerShell';
import { groupsStartedWith } from './groupsStartedWith';
import { guardGroup, leaveGroup } from './orphanGuard';
import { type RunProcess, runProcess } from './process';
import { killProcessTree, signal } from './processTree';

const LOOK_EVERY_MS = 1000;
const TIME_TO_SAVE_MS = 2000;
const ASK_MS = 10_000;

const MARK = 'DOLVA_COMMAND';

/**
 * An environment variable that identifies a command. It is used to find processes that have left the
 * command's process group.
 */
export type CommandMark = Readonly<Record<typeof MARK, string>>;

export const newCommandMark = (): CommandMark => ({ [MARK]: randomUUID() });

/** A command of the agent that has ended. */
interface EndedCommand {
  /** Id of the command's own process. */
  readonly pid: number | null;
  readonly runId: string;
  readonly command: string;
  readonly mark: CommandMark;
  readonly startedAt: number;
}

interface LeftProcess {
  readonly runId: string;
  readonly command: string;
  /** Name of the program, on Windows. */
  readonly name?: string;
}

/**
 * Returns a script that prints the id and name of each process that the command's shell has started. Programs
 * with windows are left out, because the user may want to keep them: only such programs support
 * `WaitForInputIdle`.
 */
const startedBy = (shell: number, sinceMs: number) => `
  $since = [DateTimeOffset]::FromUnixTimeMilliseconds(${sinceMs}).LocalDateTime;
  Get-CimInstance Win32_Process -Filter 'ParentProcessId = ${shell}' |
    Where-Object { $_.CreationDate -ge $since -and $_.Name -ne 'conhost.exe' } |
    ForEach-Object {
      $started = $_;
      try { [void](Get-Process -Id $started.ProcessId).WaitForInputIdle(100) }
      catch { '{0} {1}' -f $started.ProcessId, $started.Name }
    }`;

/**
 * Tracks processes that continue to run after their command has ended, such as a server started with "&" or
 * "setsid". They are found by their process group, or on Windows by the shell that started them.
 */
export class BackgroundProcesses {
  /** Keyed by the id of the process group, or on Windows of the process. */
  readonly #processes = new Map<number, LeftProcess>();
  #queries: Promise<unknown> = Promise.resolve();
  #timer: NodeJS.Timeout | undefined;
  /** Called when a process was found or has ended. */
  readonly onChanged = new Notice();

  constructor(
    readonly platform: NodeJS.Platform,
    private readonly run: RunProcess = runProcess,
  ) {}

  /** Tracks the processes that a command has left running. */
  follow({ pid, runId, command, mark, startedAt }: EndedCommand): void {
    if (pid === null) return;
    if (this.platform === 'win32') {
      const following = this.#followOnWindows(pid, { runId, command }, startedAt);
      this.#queries = Promise.all([this.#queries, following]);
      return;
    }
    for (const group of groupsStartedWith(`${MARK}=${mark[MARK]}`).add(pid)) {
      if (!signal(-group, 0)) continue;
      guardGroup(group);
      this.#keep(group, { runId, command });
    }
  }

  async #followOnWindows(shell: number, left: LeftProcess, startedAt: number): Promise<void> {
    const program = powerShellRun(startedBy(shell, startedAt), process.env);
    const { stdout } = await this.run({ ...program, timeoutMs: ASK_MS });
    for (const [, pid, name] of stdout.matchAll(/^(\d+) (.+?)\r?$/gm)) {
      if (name !== undefined) this.#keep(Number(pid), { ...left, name });
    }
  }

  /** Returns the commands whose processes still run. */
  jobs(): readonly BackgroundJob[] {
    this.#forgetEnded();
    return [...this.#processes.values()].map(({ runId, command }) => ({ run_id: runId, command }));
  }

  #keep(id: number, left: LeftProcess): void {
    this.#processes.set(id, left);
    this.#timer ??= setInterval(() => this.#forgetEnded(), LOOK_EVERY_MS).unref();
    this.onChanged.emit();
  }

  /**
   * Ends the processes left by a run, or by all runs if no run id is given. Where the system supports it,
   * they are first asked to end, so that they can save their data. If this process ends in the meantime, the
   * orphan guard kills them.
   */
  end(runId?: string): void {
    if (this.platform === 'win32') {
      this.#endOnWindows(runId);
      void this.#queries.then(() => this.#endOnWindows(runId));
      return;
    }
    const asked = this.#processesOf(runId);
    for (const [group] of asked) signal(-group, 'SIGTERM');
    setTimeout(() => {
      this.#forgetEnded();
      for (const [group] of asked) if (this.#processes.has(group)) signal(-group, 'SIGKILL');
    }, TIME_TO_SAVE_MS).unref();
  }

  #endOnWindows(runId?: string): void {
    const ending = this.#processesOf(runId);
    for (const [pid, { name = '' }] of ending) {
      killProcessTree({ pid, name }, this.platform);
      this.#processes.delete(pid);
    }
    if (ending.length > 0) this.onChanged.emit();
  }

  #processesOf(runId?: string): readonly (readonly [id: number, left: LeftProcess])[] {
    return [...this.#processes].filter(([, left]) => !runId || left.runId === runId);
  }

  /** Removes groups that are empty, because the system may reuse their ids for other processes. */
  #forgetEnded(): void {
    const before = this.#processes.size;
    for (const id of this.#processes.keys()) {
      if (signal(this.platform === 'win32' ? id : -id, 0)) continue;
      this.#processes.delete(id);
      leaveGroup(id);
    }
    if (this.#processes.size === 0) {
      clearInterval(this.#timer);
      this.#timer = undefined;
    }
    if (this.#processes.size < before) this.onChanged.emit();
  }
}
