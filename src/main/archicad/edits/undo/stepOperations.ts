import type { ArchicadOp } from '../../../../shared/cad/archicad/operations';
import { ArchicadBridgeError } from '../../bridge';
import { type EditedArchicad, NOTHING_DONE, type OpResult } from '../kinds/operationKind';
import { archicadOpTouchedIds, runArchicadOp } from '../sequence';

/**
 * Runs an operation of an undo or redo. An operation that is refused as a whole doesn't end the step, because
 * another attempt would repeat the operations before it. `mayHaveWritten` returns whether the operation may
 * have changed anything yet.
 */
export const runStepOperation = (
  archicad: EditedArchicad,
  op: ArchicadOp,
  mayHaveWritten: () => boolean,
): Promise<OpResult> =>
  runArchicadOp({ ...archicad, isStep: true }, op).catch((error: unknown) => {
    const isRefused = error instanceof ArchicadBridgeError && error.code === 'command_failed';
    if (!isRefused || mayHaveWritten()) throw error;
    const ids = archicadOpTouchedIds(op);
    const failed = (ids.length > 0 ? ids : ['project']).map((id) => ({ id, message: error.reason }));
    return { ...NOTHING_DONE, failed };
  });
