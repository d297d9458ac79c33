import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';

/** Asks the core for a file that one of the loaders can read. */
export function prepareModel(path: string, options?: PrepareOptions): Promise<PrepareResult> {
  return dolva.models.prepare(path, options);
}
