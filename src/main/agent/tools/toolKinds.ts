import type { ToolKind } from '../../../shared/records/tools';
import { computerAction } from './computerAction';
import { runFunctionTool } from './functionTools';
import type { ToolWorker } from './toolCall';

/** Null stands for a kind that this version can't do yet. */
export const TOOL_KINDS: Readonly<Record<ToolKind, ToolWorker | null>> = {
  shell_call: (payload, call, hands) => hands.runShellCall(payload, call.context, call.window, call.id),
  apply_patch_call: null,
  computer_action: computerAction,
  function: runFunctionTool,
};
