import { isRecord } from '../../../shared/isRecord';
import type {
  ToolExecContext,
  ToolExecRequest,
  ToolExecResult,
  ToolKind,
} from '../../../shared/records/tools';
import type { ShellWindow } from '../../../shell/shell';
import { answersWithin } from '../../files/answering';
import { ToolError, toToolError } from '../../os/toolError';
import type { CallJournal } from './CallJournal';
import { computerAction } from './computerAction';
import { runFunctionTool } from './functionTools';
import { runApplyPatch } from './patch/runApplyPatch';
import type { ToolServices, ToolWorker } from './tool';
import { ToolResultCache } from './toolResultCache';

export interface ToolCalls {
  /** Runs a tool call. Never rejects, because the service waits for a response to every call. */
  execToolCall(request: ToolExecRequest, window: ShellWindow): Promise<ToolExecResult>;
  /** Runs a tool call and returns its plain result, or throws its error. */
  runToolKind(request: ToolExecRequest, window: ShellWindow): Promise<unknown>;
  withProjectRoots(context: ToolExecContext): ToolExecContext;
}

const SERVER_MS = 5000;

const TOOL_KINDS: Readonly<Record<ToolKind, ToolWorker>> = {
  shell_call: (payload, call, services) =>
    services.shells.runShellCall(payload, call.context, call.window, call.id),
  apply_patch_call: runApplyPatch,
  computer_action: computerAction,
  function: runFunctionTool,
};

export function createToolCalls(
  services: ToolServices,
  journal: CallJournal,
): ToolCalls & { forgetResults(): void } {
  const cache = new ToolResultCache();
  const kinds: ReadonlyMap<string, ToolWorker> = new Map(Object.entries(TOOL_KINDS));

  const withProjectRoots = (context: ToolExecContext): ToolExecContext => {
    // The context comes from a page, so the roots may be missing despite the type.
    if (Array.isArray(context.roots) && context.roots.length > 0) return context;
    return { ...context, roots: services.projectRoots.get(context.project_id) };
  };

  const runToolKind = async (request: ToolExecRequest, window: ShellWindow): Promise<unknown> => {
    const context = withProjectRoots(request.ctx);
    const worker = kinds.get(request.kind);
    if (!worker) {
      throw new ToolError('unsupported_kind', `Unsupported tool kind: ${request.kind}`);
    }
    if (!isRecord(request.payload)) throw new ToolError('exec_failed', 'The tool call has no payload.');
    for (const root of context.roots) {
      // Tools access paths synchronously, so an unresponsive server would block the whole app.
      if (await answersWithin(root, SERVER_MS)) continue;
      throw new ToolError('exec_failed', `${root} doesn’t respond. Its server or disk can’t be reached.`);
    }
    services.refuseWhenStopped(context.run_id);
    return worker(request.payload, { id: request.call_id, context, window }, services);
  };

  return {
    withProjectRoots,
    runToolKind,
    execToolCall(request, window) {
      services.skills.noteActivity();
      const run = async (): Promise<ToolExecResult> => {
        try {
          return { ok: true, result: await runToolKind(request, window) };
        } catch (error) {
          const { code, message } = toToolError(error);
          return { ok: false, error: { code, message } };
        }
      };
      return cache.resultOf(request, () => journal.once(request, run));
    },
    forgetResults: () => cache.clear(),
  };
}
