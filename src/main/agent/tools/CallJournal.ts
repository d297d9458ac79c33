import { createHash } from 'node:crypto';
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import type { ToolExecRequest, ToolExecResult } from '../../../shared/records/tools';
import { replaceFile } from '../../files/replaceFile';
import { calledFunction } from './functionTools';

/** No run waits so long for an answer. */
const KEPT_MS = 7 * 24 * 60 * 60_000;

const INTERRUPTED: ToolExecResult = {
  ok: false,
  error: {
    code: 'exec_failed',
    message: 'Dolva ended while this ran, so it may be done in part. Look before you run it again.',
  },
};

/**
 * What was begun and what came of it, on the disk. The service may ask again for an old call, also after this
 * process has crashed, and a command must not run twice.
 */
export class CallJournal {
  readonly #folder: string;

  constructor(userDataFolder: string) {
    this.#folder = join(userDataFolder, 'tool-calls');
  }

  /** Carries a call out unless it was begun before; then it answers what came of it. */
  async once(request: ToolExecRequest, run: () => Promise<ToolExecResult>): Promise<ToolExecResult> {
    if (calledFunction(request)?.repeatable) return run();
    const path = join(this.#folder, nameOf(request.ctx?.run_id), nameOf(request.call_id));
    const before = begin(path);
    if (before) return before;
    const result = await run();
    await replaceFile(path, Buffer.from(JSON.stringify(result))).catch(reportFailure);
    return result;
  }

  async removeOld(): Promise<void> {
    const runs = await readdir(this.#folder).catch(() => []);
    for (const run of runs) {
      const path = join(this.#folder, run);
      const { mtimeMs } = await stat(path);
      if (Date.now() - mtimeMs > KEPT_MS) await rm(path, { recursive: true, force: true });
    }
  }
}

/** Null for a call that is new here. It does not let go of the thread: calls begin in the order in which they came. */
function begin(path: string): ToolExecResult | null {
  try {
    // Nobody else on this computer has any business with what commands print.
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    const file = openSync(path, 'wx', 0o600);
    try {
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    return null;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return resultIn(readFileSync(path, 'utf8'));
    reportFailure(error);
    return null;
  }
}

function resultIn(text: string): ToolExecResult {
  try {
    const stored: unknown = JSON.parse(text);
    // Written by this class, in one piece.
    if (isRecord(stored) && typeof stored.ok === 'boolean') return stored as unknown as ToolExecResult;
  } catch {
    // Still as empty as it was when the call began.
  }
  return INTERRUPTED;
}

/** Ids come from outside, and could be anything but a good file name. */
function nameOf(id: unknown): string {
  return createHash('sha256').update(String(id)).digest('hex').slice(0, 32);
}

/** A full disk must not keep the agent from making room on it. */
function reportFailure(error: unknown): void {
  console.warn('[tools] a tool call could not be noted on the disk:', error);
}
