import type { SubagentStep, ToolStep } from '../../client/runTypes';

export type ToolCategory =
  | 'command'
  | 'web'
  | 'files'
  | 'image'
  | 'model'
  | 'edit'
  | 'computer'
  | 'agent'
  | 'skill'
  | 'question'
  | 'test'
  | 'tool';

const KIND_CATEGORIES: ReadonlyMap<string, ToolCategory> = new Map([
  ['shell_call', 'command'],
  ['code_interpreter', 'command'],
  ['web_search', 'web'],
  ['file_search', 'files'],
  ['apply_patch_call', 'edit'],
  ['computer_call', 'computer'],
  ['view_image', 'image'],
  ['look_at_model', 'model'],
  ['native_test', 'test'],
  ['spawn_subagents', 'agent'],
  ['wait_subagents', 'agent'],
  ['message_subagent', 'agent'],
  ['message_peer', 'agent'],
  ['wait_for_peer', 'agent'],
  ['read_skill', 'skill'],
  ['get_scripts', 'skill'],
  ['tool_search', 'skill'],
  ['ask_user', 'question'],
]);

const FUNCTION_TOOL_CATEGORIES: ReadonlyMap<string, ToolCategory> = new Map([
  ['list_dir', 'files'],
  ['read_file', 'files'],
  ['search_files', 'files'],
  ['view_image', 'image'],
  ['look_at_model', 'model'],
  ['native_test', 'test'],
  ['open_in_app', 'computer'],
  ['list_windows', 'computer'],
  ['focus_window', 'computer'],
  ['screenshot_window', 'computer'],
  ['request_access', 'computer'],
  ['app_screenshot', 'computer'],
  ['app_batch', 'computer'],
  ['app_release', 'computer'],
  ['run_applescript', 'command'],
  ['run_powershell', 'command'],
]);

export function toolCategory(step: ToolStep | SubagentStep): ToolCategory {
  if (step.type === 'subagent') return 'agent';
  if (step.kind !== 'function') return KIND_CATEGORIES.get(step.kind) ?? 'tool';
  return FUNCTION_TOOL_CATEGORIES.get(execName(step) ?? '') ?? 'tool';
}

/** The function that a tool step calls, where it can be told. */
export function execName(step: ToolStep): string | null {
  if (step.exec_name) return step.exec_name;
  const called = /^Calling\s+([\w.-]+)/.exec(step.label)?.[1];
  if (called) return called;
  return step.exec_kind === 'function' && /^[\w.-]+$/.test(step.label) ? step.label : null;
}

function isStepOf(step: ToolStep, tool: string): boolean {
  return step.kind === tool || (step.kind === 'function' && execName(step) === tool);
}

export const isLookAtModelStep = (step: ToolStep): boolean => isStepOf(step, 'look_at_model');
export const isViewImageStep = (step: ToolStep): boolean => isStepOf(step, 'view_image');
export const isNativeTestStep = (step: ToolStep): boolean => isStepOf(step, 'native_test');
