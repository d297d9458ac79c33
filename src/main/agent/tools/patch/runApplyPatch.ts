import { reasonOf } from '../../../../node/reasonOf';
import { fieldsOf, textOr } from '../../../../shared/read';
import type { PatchResult } from '../../../../shared/records/fileTools';
import { ToolError } from '../../../os/toolError';
import { createTaskQueue } from '../../../taskQueue';
import { requireRoot } from '../newFiles';
import { logLine, type ToolWorker } from '../tool';
import { toolPath } from '../toolArguments';
import { PatchFailure } from './envelope';
import {
  type AppliedPatch,
  createFileOp,
  deleteFileOp,
  type PatchRequest,
  type PatchTarget,
  updateFileOp,
} from './fileOps';
import { keepFormerFile } from './formerFiles';

type PatchOp = (request: PatchRequest) => Promise<AppliedPatch>;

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
export const runApplyPatch: ToolWorker = (...given) => inTurn(() => applyPatch(...given));

const applyPatch: ToolWorker = async ({ operation }, call, services) => {
  const { type, path, diff, version } = fieldsOf(operation);
  if (typeof path !== 'string' || path.trim() === '') {
    throw new ToolError('exec_failed', 'apply_patch operation without a path');
  }
  const targetOf = async (named: string): Promise<PatchTarget> => {
    const resolved = await requireRoot(await toolPath(named, call, services), call, services);
    return { path: resolved, label: await services.paths.displayPath(resolved, call.context.roots) };
  };
  const file = await targetOf(path);
  const op = OPS.get(type);
  if (!op) throw new ToolError('exec_failed', `Unknown apply_patch operation type: ${type}`);

  const answer = (result: PatchResult): PatchResult => {
    logLine(`${result.status === 'completed' ? '✎' : '✖'} ${result.output}`, call, services);
    return result;
  };
  const { seenFiles } = services;
  const { chat_id: chat, run_id: run } = call.context;
  const seen = seenFiles.versionOf(chat, file.path);
  const request: PatchRequest = {
    file,
    diff: textOr(diff, null),
    // The hosted agent names no version. Its other operations can't remove lines that it hasn't seen.
    version: textOr(version, type === 'create_file' ? seen : null),
    targetOf,
    keepFormer: (former) => keepFormerFile(services.home, former),
    refuseWhenStopped: () => services.refuseWhenStopped(run),
  };
  try {
    const { before, ...applied } = await op(request);
    // After a change of a part, the agent only knows the rest if it had seen the version before.
    if (applied.version && (type === 'create_file' || before === seen)) {
      seenFiles.note(chat, file.path, applied.version);
    }
    return answer({ status: 'completed', ...applied });
  } catch (error) {
    if (error instanceof ToolError) throw error;
    if (error instanceof PatchFailure) return answer({ status: 'failed', output: error.message });
    return answer({ status: 'failed', output: `${type} ${file.label} failed: ${reasonOf(error)}` });
  }
};
