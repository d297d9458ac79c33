import type { ToolKind } from '../../../shared/records/tools';
import { computerAction } from './computerAction';
import { runFunctionTool } from './functionTools';
import { runApplyPatch } from './patch/runApplyPatch';
import type { ToolWorker } from './tool';

export const TOOL_KINDS: Readonly<Record<ToolKind, ToolWorker>> = {
  shell_call: (payload, call, services) =>
    services.shells.runShellCall(payload, call.context, call.window, call.id),
  apply_patch_call: runApplyPatch,
  computer_action: computerAction,
  function: runFunctionTool,
};
