import type { PrepareOptions, PrepareResult } from '../../../shared/records/models';
import { isHttpUrl, pathExtension } from '../../app/tabs/tabKinds';
import { loaderForPath } from './loaderForPath';

/**
 * Asks the core for a file that one of the loaders can read. Files on the web are used as they are if a
 * loader can read them.
 */
export async function prepareModel(path: string, options?: PrepareOptions): Promise<PrepareResult> {
  if (isHttpUrl(path) && loaderForPath(pathExtension(path))) {
    return { status: 'ready', app: 'none', path, source: 'original' };
  }
  return dolva.models.prepare(path, options);
}
