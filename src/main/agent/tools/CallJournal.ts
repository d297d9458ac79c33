import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { errorCodeOf } from '../../../node/errorCodeOf';
import { sha256Of } from '../../../node/sha256';
import type { ToolExecRequest, ToolExecResult } from '../../../shared/records/tools';
import { removeOldItems } from '../../files/removeOldItems';
import { callIdentity } from './callIdentity';
import { calledFunction } from './functionTools';

/** Time in ms after which a call is forgotten. No run waits that long for its result. */
const KEPT_MS = 7 * 24 * 60 * 60_000;

const RESULT_LOST: ToolExecResult = {
  ok: false,
  error: {
    code: 'exec_failed',
    message: 'The result got lost, so this may be done or partly done. Check that before you run it again.',
  },
};

/**
 * Records on disk which tool calls have started, as hashes. The service may send an old call again, even after a crash
 * of this process, and a command must not run twice.
 */
export class CallJournal {
  readonly #folder: string;

  constructor(userDataFolder: string) {
    this.#folder = join(userDataFolder, 'tool-calls');
  }

  /** Runs a call, or returns an error if it was started before. */
  async once(request: ToolExecRequest, run: () => Promise<ToolExecResult>): Promise<ToolExecResult> {
    if (calledFunction(request)?.repeatable) return run();
    try {
      // Synchronous, so that calls start in the order in which they arrived.
      mkdirSync(this.#folder, { recursive: true });
      writeFileSync(join(this.#folder, sha256Of(callIdentity(request))), '', { flag: 'wx' });
    } catch (error) {
      if (errorCodeOf(error) === 'EEXIST') return RESULT_LOST;
      // On a full disk, the agent must still be able to free space.
      console.warn('[tools] a tool call could not be noted on the disk:', error);
    }
    return run();
  }

  removeOld(): Promise<void> {
    return removeOldItems(this.#folder, KEPT_MS);
  }
}
