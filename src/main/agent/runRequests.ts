import type { Notice } from '../../shared/lifecycle';
import type { Backend } from '../backend';
import { ToolError } from '../os/toolError';

export interface RunReply {
  readonly ok: boolean;
  readonly status: number;
  readonly content: Buffer;
}

/**
 * Sends a request to the hosted service on behalf of a run. The request is aborted when the run stops or the
 * service stops responding. Returns null if the user isn't signed in.
 */
export type AskForRun = (runId: string, path: string, request?: RequestInit) => Promise<RunReply | null>;

interface RunRequestNeeds {
  readonly backend: Pick<Backend, 'askBackend'>;
  /** Emits the id of a stopped run, or nothing when all runs were stopped. */
  readonly onRunStopped: Notice<[runId?: string]>;
  readonly refuseWhenStopped: (runId: string) => void;
}

/** Time in ms without received data after which a request is aborted. */
const SILENCE_MS = 30_000;

export function createRunRequests({ backend, onRunStopped, refuseWhenStopped }: RunRequestNeeds): AskForRun {
  return async (runId, path, request) => {
    refuseWhenStopped(runId);
    const end = new AbortController();
    const silence = setTimeout(() => {
      end.abort(new ToolError('exec_failed', 'The service did not answer. Try again.'));
    }, SILENCE_MS);
    const unfollow = onRunStopped.on((stopped = runId) => {
      if (stopped === runId) end.abort(new ToolError('cancelled', 'The run was stopped.'));
    });
    try {
      const response = await backend.askBackend(path, { ...request, signal: end.signal });
      if (!response) return null;
      const pieces: Uint8Array[] = [];
      for await (const piece of response.body ?? []) {
        silence.refresh();
        pieces.push(piece);
      }
      return { ok: response.ok, status: response.status, content: Buffer.concat(pieces) };
    } finally {
      clearTimeout(silence);
      unfollow();
    }
  };
}
