import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { ArchicadBridgeError } from '../../bridge';
import { type EditedArchicad, hasEffect, NOTHING_DONE, type OpResult } from '../kinds/operationKind';
import { archicadOpTouchedIds, runArchicadOp } from '../sequence';
import { deletedThings } from './deletedThings';
import { withIds } from './undoSteps';

const DELETED = 'what it changed was deleted';

/**
 * Runs an operation of an undo or redo. Elements that were deleted since the edit are left out: Archicad
 * would refuse them every time, and the steps before this one could never be reached. An operation that is
 * refused as a whole doesn't end the step, because another attempt would repeat the operations before it.
 * `mayHaveWritten` returns whether the operation may have changed anything yet.
 */
export async function runStepOperation(
  edited: EditedArchicad,
  op: ArchicadOp,
  mayHaveWritten: () => boolean,
): Promise<OpResult> {
  const archicad = { ...edited, isStep: true };
  const result = await runArchicadOp(archicad, op).catch((error: unknown): OpResult => {
    const isRefused = error instanceof ArchicadBridgeError && error.code === 'command_failed';
    if (!isRefused || mayHaveWritten()) throw error;
    const ids = archicadOpTouchedIds(op);
    const failed = (ids.length > 0 ? ids : ['project']).map((id) => ({ id, message: error.reason }));
    return { ...NOTHING_DONE, failed };
  });
  if (result.failed.length === 0 || result.lapsed !== null) return result;
  const deleted = await deletedThings(archicad, op);
  if (deleted.length === 0) return result;
  if (hasEffect(result)) {
    return { ...result, failed: result.failed.filter(({ id }) => !deleted.includes(id)) };
  }
  const { operation, isBroken } = withIds(op, new Map(deleted.map((id) => [id, null])));
  return isBroken ? { ...NOTHING_DONE, lapsed: DELETED } : runArchicadOp(archicad, operation);
}
