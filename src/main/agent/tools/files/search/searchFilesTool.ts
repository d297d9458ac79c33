import { kindAt } from '../../../../../shell/kindAt';
import { ToolError, toToolError } from '../../../../os/toolError';
import { WorkerClient, WorkerTimeout } from '../../../../workers/WorkerClient';
import { startThread, workerProgram } from '../../../../workers/workers';
import { type FunctionTool, logLine } from '../../tool';
import { intArg, optionalStringArg, pathArg, requiredStringArg } from '../../toolArguments';
import type { SearchCalls } from './searchThread';

const TIME_MS = 30_000;
/**
 * A search checks its time limit between files, but some patterns take forever on a single line. Then its
 * thread is killed after this time in ms.
 */
const STUCK_MS = TIME_MS + 5_000;
const LOOK_EVERY_MS = 100;

export function createSearchFilesTool(
  program = workerProgram('searchThread'),
  stuckMs = STUCK_MS,
): FunctionTool<'root' | 'pattern' | 'glob' | 'max_results'> {
  return async (args, call, services) => {
    const root = await pathArg(args, 'root', call, services);
    const pattern = requiredStringArg(args, 'pattern');
    const glob = optionalStringArg(args, 'glob') ?? null;
    const maxResults = intArg(args, 'max_results', { fallback: 200, min: 1, max: 2000 });
    const only = glob === null ? '' : ` (${glob})`;
    logLine(`ƒ search_files ${JSON.stringify(pattern)} in ${root}${only}`, call, services);
    if ((await kindAt(root)) === null)
      throw new ToolError('exec_failed', `search_files: root does not exist: ${root}`);

    // Each search has its own thread, so that it can be killed with its run without affecting other searches.
    const thread = new WorkerClient<SearchCalls>({ name: 'search_files', start: () => startThread(program) });
    const watch = setInterval(() => {
      try {
        services.refuseWhenStopped(call.context.run_id);
      } catch (reason) {
        thread.kill(toToolError(reason));
      }
    }, LOOK_EVERY_MS);
    try {
      const search = { root, pattern, glob, maxResults, timeMs: TIME_MS };
      return { output: await thread.request('search', [search], stuckMs) };
    } catch (error) {
      if (!(error instanceof WorkerTimeout)) throw error;
      throw new ToolError('exec_failed', 'search_files: this pattern takes too long. Use a simpler one.');
    } finally {
      clearInterval(watch);
      thread.kill();
    }
  };
}

export const searchFilesTool = createSearchFilesTool();
