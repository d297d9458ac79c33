import type { Core } from '../core';
import type { HandlerGroup } from './handler';

/** What the agent's runs need of this machine. */
export function agentHandlers(core: Core) {
  return {
    TOOL_EXEC: ({ window }, request) => core.services.execToolCall(request, window),
    TOOL_CANCEL_ALL: (_caller, runId) => core.services.cancelRunChildren(runId),
    TOOL_RUN_ENDED: (_caller, runId) => {
      if (typeof runId === 'string' && runId !== '') core.services.releaseRunLeases(runId);
    },

    WORKSPACE_ENSURE: (_caller, chatId) => core.services.ensureChatWorkspace(chatId),
    WORKSPACE_ENSURE_SUBAGENT: (_caller, base, subagentId, folder) =>
      core.services.ensureSubagentFolder(base, subagentId, typeof folder === 'string' ? folder : undefined),
    PROJECT_INDEX: (_caller, request) => core.services.indexProjectSources(request),
    PROJECT_SET_ROOTS: (_caller, projectId, roots) => core.services.setProjectRoots(projectId, roots),

    SYNC_SET_TOKEN: (_caller, token) => core.services.setAccessToken(token),
    SYNC_TRACK: (_caller, request) => core.services.trackSyncChat(request),
    SYNC_RUN_ENDED: (_caller, request) => core.services.syncRunEnded(request),

    MODEL_LOOK_RESPOND: (_caller, result) => core.services.answerModelLook(result),

    COMPUTER_SET_ACTIVE: ({ window }, active) => core.services.setComputerActive(active === true, window),
    COMPUTER_RESET_KILL_SWITCH: ({ window }) => core.services.resetKillSwitch(window),
  } satisfies HandlerGroup;
}
