import type { PrepareResult } from '../../shared/records/models';
import type { PrepareProgressListener } from '../services/modelPreparation';

export interface PrepareRequest {
  readonly path: string;
  readonly progress: PrepareProgressListener;
  readonly signal: AbortSignal;
  /** Whether to make the file anew though an earlier one would do. */
  readonly force: boolean;
}

export const cancelledResult = (path: string, app: string): PrepareResult => ({
  status: 'failed',
  app,
  message: 'Cancelled.',
  path,
});
