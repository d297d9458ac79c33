import type { FileResult } from '../../../../shared/records/files';
import { coreErrorMessage } from '../../backend/coreErrorMessage';

/** Converts a rejected request into a failed result, so that callers handle both in the same way. */
export async function explorerAnswer<Answer>(
  request: Promise<FileResult<Answer>>,
): Promise<FileResult<Answer>> {
  try {
    return await request;
  } catch (error) {
    return { ok: false, code: 'unknown', message: coreErrorMessage(error) };
  }
}
