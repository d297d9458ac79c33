import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, readFileSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sha256Of } from '../../../node/sha256';
import { isRecord } from '../../../shared/isRecord';
import type { ToolExecRequest, ToolExecResult } from '../../../shared/records/tools';
import { replaceFile } from '../../files/replaceFile';
import { callIdentity } from './callIdentity';
import { calledFunction } from './functionTools';

/** Time in ms after which a result is removed. No run waits that long for it. */
const KEPT_MS = 7 * 24 * 60 * 60_000;

const INTERRUPTED: ToolExecResult = {
  ok: false,
  error: {
    code: 'exec_failed',
    message:
      'Dolva ended while this ran, so it may be partly done. Check the result before you run it again.',
  },
};

/**
 * Records started tool calls and their results on disk. The service may send an old call again, even after a
 * crash of this process, and a command must not run twice.
 */
export class CallJournal {
  readonly #folder: string;

  constructor(userDataFolder: string) {
    this.#folder = join(userDataFolder, 'tool-calls');
  }

  /** Runs a call, unless it was started before. In that case, returns the recorded result. */
  async once(request: ToolExecRequest, run: () => Promise<ToolExecResult>): Promise<ToolExecResult> {
    if (calledFunction(request)?.repeatable) return run();
    const folder = join(this.#folder, nameOf(request.ctx?.run_id));
    // Earlier versions named the files only after the id of the call.
    const older = join(folder, nameOf(request.call_id));
    if (existsSync(older)) return resultIn(readFileSync(older, 'utf8'));
    const path = join(folder, nameOf(callIdentity(request)));
    const before = begin(path);
    if (before) return before;
    const result = await run();
    await replaceFile(path, Buffer.from(JSON.stringify(withoutImages(result)))).catch(reportFailure);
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

/** Leaves out the images of a result, which may show the user's programs, and notes that for the agent. */
function withoutImages(stored: ToolExecResult): ToolExecResult {
  if (!stored.ok || !isRecord(stored.result) || !Array.isArray(stored.result.images)) return stored;
  const { images, output, ...rest } = stored.result;
  if (images.length === 0) return stored;
  const images_note =
    'The images of this call are no longer available. Take a new screenshot instead of running it again.';
  return { ok: true, result: { ...rest, output: isRecord(output) ? { ...output, images_note } : output } };
}

/**
 * Records the start of a call. Returns null for a new call, or the recorded result. Synchronous, so that
 * calls start in the order in which they arrived.
 */
function begin(path: string): ToolExecResult | null {
  try {
    // Other users of the computer must not read the output of commands.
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
    // Written as a whole by this class.
    if (isRecord(stored) && typeof stored.ok === 'boolean') return stored as unknown as ToolExecResult;
  } catch {
    // The file is still empty if the call was interrupted.
  }
  return INTERRUPTED;
}

/** Returns a file name for an id from outside, which may contain any characters. */
function nameOf(id: unknown): string {
  return sha256Of(String(id)).slice(0, 32);
}

/** Only logs the failure: on a full disk, the agent must still be able to free space. */
function reportFailure(error: unknown): void {
  console.warn('[tools] a tool call could not be noted on the disk:', error);
}
