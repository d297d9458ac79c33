import type { LiveState } from '../../shared/records/cad';

/** A document that no program holds, as far as we know: its viewer shows the saved file. */
export function offlineState(path: string, message: string): LiveState {
  return { path, state: 'offline', message, revision: null, agentBusy: false, port: null };
}
