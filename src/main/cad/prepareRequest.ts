import type { PrepareResult } from '../../shared/records/models';

export type PrepareProgressListener = (message: string, hint?: string) => void;

export interface PrepareRequest {
  readonly path: string;
  readonly progress: PrepareProgressListener;
  readonly signal: AbortSignal;
  /** Whether to create the file again even if the existing one is current. */
  readonly force: boolean;
  /** See `PrepareOptions`. */
  readonly ofAgent?: boolean;
}

export const cancelledResult = (path: string, app: string): PrepareResult => ({
  status: 'failed',
  app,
  message: 'Cancelled.',
  path,
});
