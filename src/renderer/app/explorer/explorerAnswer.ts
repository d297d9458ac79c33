import type { FileResult } from '../../../shared/records/files';
import { coreErrorMessage } from '../backend/coreErrorMessage';

/** A channel that fails is one more way for the core to say no. */
export async function explorerAnswer<Answer>(
  request: Promise<FileResult<Answer>>,
): Promise<FileResult<Answer>> {
  try {
    return await request;
  } catch (error) {
    return { ok: false, code: 'unknown', message: coreErrorMessage(error) };
  }
}
