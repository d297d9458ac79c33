import { binaryKindOf } from '../../../shared/binaryFiles';
import { isRecord } from '../../../shared/isRecord';
import type {
  ToolExecContext,
  ToolExecRequest,
  ToolExecResult,
  ToolKind,
} from '../../../shared/records/tools';
import { answersWithin } from '../../../shell/answering';
import { kindAt } from '../../../shell/kindAt';
import type { ShellWindow } from '../../../shell/shell';
import { extensionOf } from '../../files/paths';
import { ToolError, toToolError } from '../../os/toolError';
import { TEXT_EXTENSIONS } from '../listing/fileRules';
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

/**
 * Returns the folders of a chat that respond, because a tool would wait for the others for minutes. Throws if the
 * call needs one of them.
 */
async function respondingRoots(roots: readonly string[], payload: unknown): Promise<readonly string[]> {
  const responses = await Promise.all(roots.map((root) => answersWithin(root, SERVER_MS)));
  // Relative paths start from the first folder. Without a response, only the name tells files from folders.
  const areFiles = await Promise.all(
    roots.map(async (root, index) =>
      responses[index] ? (await kindAt(root)) === 'file' : hasFileName(root),
    ),
  );
  const first = areFiles.indexOf(false);
  // At least one root must be left, because a project without roots may use the whole home folder.
  const needed = Math.max(first, 0);
  const missing = roots.find(
    (root, index) => !responses[index] && (index === needed || isNamed(root, payload)),
  );
  if (missing !== undefined) {
    throw new ToolError('exec_failed', `${missing} doesn’t respond. Its server or disk can’t be reached.`);
  }
  return roots.filter((_, index) => responses[index]);
}

const hasFileName = (path: string): boolean =>
  binaryKindOf(path) !== null || TEXT_EXTENSIONS.has(extensionOf(path));

/** Whether a path occurs in the arguments of a call, also within a command. */
function isNamed(path: string, payload: unknown): boolean {
  // Arguments may be JSON within JSON, which doubles each backslash more than once.
  const plain = (text: string) =>
    text
      .normalize('NFC')
      .replace(/[\\/]+/g, '/')
      .toLowerCase();
  const [, ...rests] = plain(JSON.stringify(payload)).split(plain(path).replace(/\/$/, ''));
  return rests.some((rest) => !/^[\p{L}\p{N}_-]/u.test(rest));
}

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
    const roots = await respondingRoots(context.roots, request.payload);
    services.refuseWhenStopped(context.run_id);
    const call = { id: request.call_id, context: { ...context, roots }, window };
    return worker(request.payload, call, services);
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
