import { fieldsOf, textOr } from '../../../../shared/read';
import { reasonOf } from '../../../../shared/reasonOf';
import type { PatchResult } from '../../../../shared/records/fileTools';
import { ToolError } from '../../../os/toolError';
import { createTaskQueue } from '../../../taskQueue';
import { requireRoot } from '../newFiles';
import { logLine, type ToolWorker } from '../tool';
import { toolPath } from '../toolArguments';
import { PatchFailure } from './envelope';
import { createFileOp, deleteFileOp, type PatchTarget, updateFileOp } from './fileOps';

type PatchOp = (
  file: PatchTarget,
  diff: string | null,
  targetOf: (path: string) => PatchTarget,
) => Promise<string>;

const OPS: ReadonlyMap<unknown, PatchOp> = new Map([
  ['create_file', createFileOp],
  ['update_file', updateFileOp],
  ['delete_file', deleteFileOp],
]);

/**
 * Runs patches one after another, because of two simultaneous patches to the same file, one would be lost.
 */
const inTurn = createTaskQueue();

/**
 * Creates, changes or deletes a text file. A patch that can't be applied is returned as a result, so that the
 * agent can correct it.
 */
export const runApplyPatch: ToolWorker = async ({ operation }, call, services) => {
  const { type, path, diff } = fieldsOf(operation);
  if (typeof path !== 'string' || path.trim() === '') {
    throw new ToolError('exec_failed', 'apply_patch operation without a path');
  }
  const targetOf = (named: string): PatchTarget => {
    const resolved = requireRoot(toolPath(named.trim(), call, services), call, services);
    return { path: resolved, label: services.paths.displayPath(resolved, call.context.roots) };
  };
  const file = targetOf(path);
  const op = OPS.get(type);
  if (!op) throw new ToolError('exec_failed', `Unknown apply_patch operation type: ${type}`);

  const answer = (status: PatchResult['status'], output: string): PatchResult => {
    logLine(`${status === 'completed' ? '✎' : '✖'} ${output}`, call, services);
    return { status, output };
  };
  try {
    return answer('completed', await inTurn(() => op(file, textOr(diff, null), targetOf)));
  } catch (error) {
    if (error instanceof ToolError) throw error;
    if (error instanceof PatchFailure) return answer('failed', error.message);
    const reason = reasonOf(error);
    return answer('failed', `${type} ${file.label} failed: ${reason}`);
  }
};
