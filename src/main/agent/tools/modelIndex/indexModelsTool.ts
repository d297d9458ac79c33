import { setTimeout as wait } from 'node:timers/promises';
import { ToolError } from '../../../os/toolError';
import type { FunctionTool } from '../tool';

const CHECK_MS = 300;

/**
 * Indexes the project's models, as the command in the project menu does. Returns when the chat no longer has
 * to wait.
 */
export const indexModelsTool: FunctionTool = async (_args, { context }, services) => {
  const { modelIndex, projectRoots } = services;
  const projectId = context.project_id ?? '';
  const roots = projectRoots.get(projectId);
  if (roots.length === 0) throw new ToolError('exec_failed', 'This project has no folder on this computer.');
  let status = await modelIndex.index(projectId, roots);
  while (status.blocking) {
    await wait(CHECK_MS);
    services.refuseWhenStopped(context.run_id);
    status = await modelIndex.status(projectId);
  }
  const not_usable = status.models
    .filter(({ usable }) => !usable)
    .map(({ path, state, error }) => ({ model: path, state, error }));
  return { output: { models: status.models.length, ...(not_usable.length > 0 && { not_usable }) } };
};
