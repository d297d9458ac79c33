import { isRecord } from '../../../shared/isRecord';
import type { LookingTool, ToldArgument } from '../../../shared/records/lookingTools';
import type { AgentFunction, ToolExecRequest, ToolWords } from '../../../shared/records/tools';
import { currentToolContext, runWithToolContext } from '../../os/toolContext';
import { ToolError } from '../../os/toolError';
import { fetchSkillFilesTool, syncSkillFilesTool } from '../skills/skillTools';
import { listUserCommandsTool, saveUserCommandTool } from '../userCommands/userCommandTools';
import { withKillSwitch } from './apps/appCalls';
import { appBatch, appRelease, appScreenshot, requestAccess } from './apps/appTools';
import { openInAppTool } from './desktop/openInApp';
import { runAppleScript, runPowerShell } from './desktop/runScript';
import { focusWindowTool, listWindowsTool, screenshotWindowTool } from './desktop/windowTools';
import { listDirTool } from './files/listDirTool';
import { readFileTool } from './files/readFileTool';
import { saveTableTool } from './files/saveTableTool';
import { searchFilesTool } from './files/search/searchFilesTool';
import { saveGeneratedImageTool } from './images/saveGeneratedImageTool';
import { viewImageTool } from './images/viewImageTool';
import { indexModelsTool } from './modelIndex/indexModelsTool';
import { modelIndexStatus, modelQuery, modelSearch } from './modelIndex/indexTools';
import { modelGet } from './modelIndex/modelGet';
import { lookAtModelTool } from './modelLook/lookAtModelTool';
import { nativeTestTool } from './nativeTest/nativeTestTool';
import { installPluginTool, pluginStatusTool } from './plugins/pluginTools';
import type { AgentTool, FunctionTool, ToolWorker } from './tool';
import { ArgumentError, parseToolArguments } from './toolArguments';

// biome-ignore format: a table is easier to read with one row per line.
/** The functions that the agent calls by name, with the texts that the chat shows for them. */
const ROWS = {
  list_dir: { run: listDirTool, category: 'files', phrase: ['Listing', 'Listed'], about: ['path', 'folder'], repeatable: true },
  read_file: { run: readFileTool, category: 'files', phrase: ['Read', 'Read'], about: ['file', 'file'], repeatable: true, pictures: true },
  search_files: { run: searchFilesTool, category: 'files', phrase: ['Searching files', 'Searched files'], about: ['search', ''], repeatable: true },
  save_table: { run: saveTableTool, category: 'edit', phrase: ['Writing', 'Wrote'], about: ['file', 'a table'] },
  view_image: { run: viewImageTool, category: 'image', phrase: ['Viewing', 'Viewed'], about: ['quotedFile'], repeatable: true, pictures: true },
  save_generated_image: { run: saveGeneratedImageTool, category: 'edit', phrase: ['Saving a picture', 'Saved a picture'] },
  list_user_commands: { run: listUserCommandsTool, category: 'skill', phrase: ['Looking up your commands', 'Looked up your commands'], repeatable: true },
  save_user_command: { run: saveUserCommandTool, category: 'tool', phrase: ['Saving a command', 'Saved a command'] },
  native_test: { run: (...given) => nativeTestTool(...given, lookAtModelTool), category: 'test', phrase: ['Running in the app:', 'Ran in the app:'], about: ['program', 'Rhino'] },
  look_at_model: { run: lookAtModelTool, category: 'model', phrase: ['Looking at', 'Looked at'], about: ['quotedFile', 'the model'], repeatable: true, pictures: true },
  model_index_status: { run: modelIndexStatus, category: 'model', phrase: ['Checking what is known of the model', 'Checked what is known of the model'], repeatable: true },
  model_query: { run: modelQuery, category: 'model', phrase: ['Looking through', 'Looked through'], about: ['model', 'the model'], repeatable: true },
  model_get: { run: modelGet, category: 'model', phrase: ['Reading elements of', 'Read elements of'], about: ['model', 'the model'], repeatable: true },
  model_search: { run: modelSearch, category: 'model', phrase: ['Searching the model', 'Searched the model'], repeatable: true },
  index_models: { run: indexModelsTool, category: 'model', phrase: ['Indexing the models', 'Indexed the models'] },
  open_in_app: { run: openInAppTool, category: 'computer', phrase: ['Opening in app', 'Opened in app'] },
  open_app: { run: openInAppTool, category: 'computer', phrase: ['Opening in app', 'Opened in app'] },
  list_windows: { run: listWindowsTool, category: 'computer', phrase: ['Looking for open windows', 'Looked for open windows'], repeatable: true },
  focus_window: { run: withKillSwitch(focusWindowTool), category: 'computer', phrase: ['Bringing a window to the front', 'Brought a window to the front'] },
  screenshot_window: { run: screenshotWindowTool, category: 'computer', phrase: ['Looking at a window', 'Looked at a window'], repeatable: true, pictures: true },
  request_access: { run: withKillSwitch(requestAccess), category: 'computer', phrase: ['Connecting to an app', 'Connected to an app'], repeatable: true },
  app_screenshot: { run: withKillSwitch(appScreenshot), category: 'computer', phrase: ['Looking at an app', 'Looked at an app'], repeatable: true, pictures: true },
  app_batch: { run: withKillSwitch(appBatch), category: 'computer', phrase: ['Working in an app', 'Worked in an app'] },
  app_release: { run: withKillSwitch(appRelease), category: 'computer', phrase: ['Letting go of an app', 'Let go of an app'], repeatable: true },
  run_applescript: { run: withKillSwitch(runAppleScript), category: 'command', phrase: ['Running script', 'Ran script'] },
  run_powershell: { run: withKillSwitch(runPowerShell), category: 'command', phrase: ['Running script', 'Ran script'] },
  plugin_status: { run: pluginStatusTool, category: 'tool', phrase: ['Checking the plugins', 'Checked the plugins'], upkeep: true, repeatable: true },
  install_plugin: { run: installPluginTool, category: 'tool', phrase: ['Installing a plugin', 'Installed a plugin'], upkeep: true },
  fetch_skill_files: { run: fetchSkillFilesTool, category: 'skill', phrase: ['Fetching scripts', 'Fetched scripts'], upkeep: true, repeatable: true },
  sync_skill_files: { run: syncSkillFilesTool, category: 'skill', phrase: ['Updating scripts', 'Updated scripts'], upkeep: true, repeatable: true },
} satisfies Readonly<Record<string, AgentTool> & Record<AgentFunction, AgentTool>>;

type ArgumentsOf<Name extends LookingTool> = Required<Parameters<(typeof ROWS)[Name]['run']>[0]>;

/**
 * Checks the tools that the local agent's model may call without approval: each must be repeatable and accept
 * the arguments that the model is told about.
 */
type Looking = {
  readonly [Name in LookingTool]: {
    readonly repeatable: true;
    readonly run: ArgumentsOf<Name> extends Record<ToldArgument<Name>, unknown>
      ? FunctionTool
      : 'Its FunctionTool<…> must name each argument that LOOKING_TOOLS tells of.';
  };
};

const FUNCTION_TOOLS: Readonly<Record<string, AgentTool>> = ROWS satisfies Looking;

export const TOOL_WORDS: Readonly<Record<string, ToolWords>> = Object.fromEntries(
  Object.entries(FUNCTION_TOOLS).map(([name, { category, phrase, about, upkeep }]) => [
    name,
    { category, phrase, about, upkeep },
  ]),
);

function toolNamed(name: string): AgentTool | undefined {
  return Object.hasOwn(FUNCTION_TOOLS, name) ? FUNCTION_TOOLS[name] : undefined;
}

/** Returns the name of the called function. The payload comes from the service and may contain anything. */
function nameIn(payload: unknown): string {
  return isRecord(payload) && typeof payload.name === 'string' ? payload.name.trim() : '';
}

/**
 * Returns the tool that a request calls. Returns undefined for unknown functions and other kinds of calls.
 */
export function calledFunction({ kind, payload }: ToolExecRequest): AgentTool | undefined {
  return kind === 'function' ? toolNamed(nameIn(payload)) : undefined;
}

export const runFunctionTool: ToolWorker = (payload, call, services) => {
  const run = async () => {
    const name = nameIn(payload);
    const tool = toolNamed(name);
    if (!tool) throw new ToolError('unsupported_kind', `Unknown function ${name || '<empty>'}`);
    try {
      return await tool.run(parseToolArguments(payload.arguments), call, services);
    } catch (error) {
      throw error instanceof ArgumentError ? new ToolError(error.code, `${name}: ${error.message}`) : error;
    }
  };
  if (currentToolContext()) return run();
  return runWithToolContext({ win: call.window, callId: call.id, runId: call.context.run_id }, run);
};
