import { currentToolContext, runWithToolContext } from '../../os/toolContext';
import { ToolError } from '../../os/toolError';
import { listUserCommandsTool } from '../userCommands/listUserCommandsTool';
import { saveUserCommandTool } from '../userCommands/saveUserCommandTool';
import { notAvailableYet } from './notAvailableYet';
import { parseToolArguments } from './toolArguments';
import type { FunctionTool, ToolWorker } from './toolCall';

/** The functions that the agent calls by name. Null stands for one that this version can't do yet. */
const FUNCTION_TOOLS: Readonly<Record<string, FunctionTool | null>> = {
  list_dir: null,
  read_file: null,
  search_files: null,
  view_image: null,
  save_generated_image: null,
  list_user_commands: listUserCommandsTool,
  save_user_command: saveUserCommandTool,
  native_test: null,
  look_at_model: null,
  model_index_status: null,
  model_query: null,
  model_get: null,
  model_search: null,
  open_in_app: null,
  open_app: null,
  list_windows: null,
  focus_window: null,
  screenshot_window: null,
  request_access: null,
  app_screenshot: null,
  app_batch: null,
  app_release: null,
  run_applescript: null,
  run_powershell: null,
  plugin_status: null,
  install_plugin: null,
  fetch_skill_files: null,
  sync_skill_files: null,
};

export const runFunctionTool: ToolWorker = (payload, call, hands) => {
  const run = async () => {
    const name = typeof payload.name === 'string' ? payload.name.trim() : '';
    const tool = Object.hasOwn(FUNCTION_TOOLS, name) ? FUNCTION_TOOLS[name] : undefined;
    if (tool === undefined) throw new ToolError('unsupported_kind', `Unknown function ${name || '<empty>'}`);
    if (tool === null) throw notAvailableYet(name);
    return tool(parseToolArguments(payload.arguments, name), call, hands);
  };
  if (currentToolContext()) return run();
  return runWithToolContext({ win: call.window, callId: call.id, runId: call.context.run_id }, run);
};
