import { existsSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import type { FoundLines } from '../../../../../shared/records/fileTools';
import { ToolError } from '../../../../os/toolError';
import type { AgentHands } from '../../../agent';
import { logLine } from '../../logLine';
import { intArg, optionalStringArg, requiredStringArg } from '../../toolArguments';
import type { FunctionTool, ToolCall } from '../../toolCall';
import { pathArg } from '../../toolPath';
import type { FileSearch } from './searchFiles';

const TIME_MS = 30_000;
/** A search ends by itself between two lines. Some patterns never come to the end of one. */
const STUCK_MS = TIME_MS + 5_000;
const LOOK_EVERY_MS = 100;

/** The build lays the thread's program beside the core's. */
const startThread = (search: FileSearch) =>
  new Worker(new URL('./searchThread.js', import.meta.url), { workerData: search });

export function createSearchFilesTool(start = startThread, stuckMs = STUCK_MS): FunctionTool {
  return async (args, call, hands) => {
    const root = pathArg(args, 'root', 'search_files', call, hands);
    const pattern = requiredStringArg(args, 'pattern', 'search_files');
    const glob = optionalStringArg(args, 'glob') ?? null;
    const maxResults = intArg(args, 'max_results', { otherwise: 200, least: 1, most: 2000 }, 'search_files');
    const only = glob === null ? '' : ` (${glob})`;
    logLine(`ƒ search_files ${JSON.stringify(pattern)} in ${root}${only}`, call, hands);
    if (!existsSync(root)) throw new ToolError('exec_failed', `search_files: root does not exist: ${root}`);

    const thread = start({ root, pattern, glob, maxResults, timeMs: TIME_MS });
    return { output: await resultOf(thread, stuckMs, call, hands) };
  };
}

export const searchFilesTool = createSearchFilesTool();

/** The thread ends with the search, and the search with its run. */
function resultOf(
  thread: Worker,
  stuckMs: number,
  { context }: ToolCall,
  hands: AgentHands,
): Promise<FoundLines> {
  const latest = performance.now() + stuckMs;
  let watch: NodeJS.Timeout | undefined;
  return new Promise<FoundLines>((resolve, reject) => {
    thread.on('message', resolve);
    thread.on('error', reject);
    watch = setInterval(() => {
      try {
        hands.refuseWhenStopped(context.run_id);
        if (performance.now() > latest) {
          throw new ToolError('exec_failed', 'search_files: this pattern takes too long. Use a simpler one.');
        }
      } catch (reason) {
        reject(reason);
      }
    }, LOOK_EVERY_MS);
  }).finally(() => {
    clearInterval(watch);
    return thread.terminate();
  });
}
