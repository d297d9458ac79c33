import { currentToolContext, runWithToolContext } from '../../os/toolContext';
import { ToolError } from '../../os/toolError';
import { fetchSkillFilesTool, syncSkillFilesTool } from '../skills/skillTools';
import { listUserCommandsTool, saveUserCommandTool } from '../userCommands/userCommandTools';
import { underKillSwitch } from './apps/appCalls';
import { appBatch, appRelease, appScreenshot, requestAccess } from './apps/appTools';
import { openInAppTool } from './desktop/openInApp';
import { runAppleScript, runPowerShell } from './desktop/runScript';
import { focusWindowTool, listWindowsTool, screenshotWindowTool } from './desktop/windowTools';
import { listDirTool } from './files/listDirTool';
import { readFileTool } from './files/readFileTool';
import { searchFilesTool } from './files/search/searchFilesTool';
import { saveGeneratedImageTool } from './images/saveGeneratedImageTool';
import { viewImageTool } from './images/viewImageTool';
import { modelIndexStatus, modelQuery, modelSearch } from './modelIndex/indexTools';
import { modelGet } from './modelIndex/modelGet';
import { lookAtModelTool } from './modelLook/lookAtModelTool';
import { nativeTestTool } from './nativeTest/nativeTestTool';
import { installPluginTool, pluginStatusTool } from './plugins/pluginTools';
import type { FunctionTool, ToolWorker } from './tool';
import { parseToolArguments } from './toolArguments';

/** The functions that the agent calls by name. */
const FUNCTION_TOOLS: Readonly<Record<string, FunctionTool>> = {
  list_dir: listDirTool,
  read_file: readFileTool,
  search_files: searchFilesTool,
  view_image: viewImageTool,
  save_generated_image: saveGeneratedImageTool,
  list_user_commands: listUserCommandsTool,
  save_user_command: saveUserCommandTool,
  native_test: (...given) => nativeTestTool(...given, lookAtModelTool),
  look_at_model: lookAtModelTool,
  model_index_status: modelIndexStatus,
  model_query: modelQuery,
  model_get: modelGet,
  model_search: modelSearch,
  open_in_app: openInAppTool,
  open_app: openInAppTool,
  list_windows: listWindowsTool,
  focus_window: focusWindowTool,
  screenshot_window: screenshotWindowTool,
  request_access: underKillSwitch(requestAccess),
  app_screenshot: underKillSwitch(appScreenshot),
  app_batch: underKillSwitch(appBatch),
  app_release: underKillSwitch(appRelease),
  run_applescript: runAppleScript,
  run_powershell: runPowerShell,
  plugin_status: pluginStatusTool,
  install_plugin: installPluginTool,
  fetch_skill_files: fetchSkillFilesTool,
  sync_skill_files: syncSkillFilesTool,
};

function toolNamed(name: string): FunctionTool {
  const tool = Object.hasOwn(FUNCTION_TOOLS, name) ? FUNCTION_TOOLS[name] : undefined;
  if (!tool) throw new ToolError('unsupported_kind', `Unknown function ${name || '<empty>'}`);
  return tool;
}

export const runFunctionTool: ToolWorker = (payload, call, services) => {
  const run = async () => {
    const name = typeof payload.name === 'string' ? payload.name.trim() : '';
    return toolNamed(name)(parseToolArguments(payload.arguments, name), call, services);
  };
  if (currentToolContext()) return run();
  return runWithToolContext({ win: call.window, callId: call.id, runId: call.context.run_id }, run);
};
