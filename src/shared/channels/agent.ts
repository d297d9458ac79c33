import type { UserCommandInput, UserCommandSaveAnswer, UserCommandsState } from '../records/commands';
import type { ItemFailure } from '../records/files';
import type { OverlayEvent } from '../records/overlay';
import type {
  BackgroundJob,
  ChatWorkspace,
  ComputerState,
  DeletedChats,
  LocalApprovalRequest,
  PermissionKind,
  PermissionStatus,
  ProjectListing,
  ProjectListingRequest,
  SyncTrackRequest,
  TerminalChunk,
  TerminalOpenAnswer,
  TerminalOptions,
  ToolExecRequest,
  ToolExecResult,
  ToolWords,
} from '../records/tools';
import { of, push, request, send } from './table';

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const agentChannels = {
  WORKSPACE_ENSURE: request('dolva:workspace:ensure', 'workspace', 'ensure', of<(chatId: string) => ChatWorkspace>()),
  WORKSPACE_ENSURE_SUBAGENT: request('dolva:workspace:ensure-subagent', 'workspace', 'ensureSubagent', of<(base: string, subagentId: string, folder?: string) => string>()),
  WORKSPACE_DISCARD: request('dolva:workspace:discard', 'workspace', 'discard', of<(deleted: DeletedChats) => readonly ItemFailure[]>()),
  PROJECT_INDEX: request('dolva:project:index', 'projects', 'index', of<(request: ProjectListingRequest) => ProjectListing>()),
  PROJECT_SET_ROOTS: request('dolva:project:set-roots', 'projects', 'setRoots', of<(projectId: string, roots: readonly string[]) => readonly string[]>()),
  PROJECT_CHOOSE_ROOT: request('dolva:project:choose-root', 'projects', 'chooseRoot', of<(projectId: string, root: string) => void>()),
  TOOL_WORDS: request('dolva:tool:words', 'tools', 'words', of<() => Readonly<Record<string, ToolWords>>>()),
  TOOL_EXEC: request('dolva:tool:exec', 'tools', 'exec', of<(request: ToolExecRequest) => ToolExecResult>()),
  TOOL_CANCEL_ALL: request('dolva:tool:cancel-all', 'tools', 'cancelAll', of<(runId: string) => void>()),
  TOOL_RUN_ENDED: request('dolva:tool:run-ended', 'tools', 'runEnded', of<(runId: string) => void>()),
  TOOL_JOBS: request('dolva:tool:jobs', 'tools', 'jobs', of<() => readonly BackgroundJob[]>()),
  TOOL_JOBS_CHANGED: push('dolva:tool:jobs-changed', 'tools', 'onJobs', of<(jobs: readonly BackgroundJob[]) => void>()),
  TOOL_TERMINAL_DATA: push('dolva:tool:terminal-data', 'tools', 'onTerminalData', of<(chunk: TerminalChunk) => void>()),
  USER_COMMANDS_GET: request('dolva:user-commands:get', 'userCommands', 'get', of<() => UserCommandsState>()),
  USER_COMMANDS_SAVE: request('dolva:user-commands:save', 'userCommands', 'save', of<(command: UserCommandInput, options?: { replace?: boolean }) => UserCommandSaveAnswer>()),
  USER_COMMANDS_DELETE: request('dolva:user-commands:delete', 'userCommands', 'delete', of<(id: string) => UserCommandsState>()),
  USER_COMMANDS_SET_ACTIVE: request('dolva:user-commands:set-active', 'userCommands', 'setActive', of<(scope: string, ids: readonly string[]) => UserCommandsState>()),
  USER_COMMANDS_CHANGED: push('dolva:user-commands:changed', 'userCommands', 'onChanged', of<(library: UserCommandsState) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const runsChannels = {
  RUNS_ACTIVE: send('dolva:runs:active', 'runs', 'reportActive', of<(count: number, isGateOpen?: boolean, runIds?: readonly string[]) => void>()),
  RUNS_STOP_ALL: push('dolva:runs:stop-all', 'runs', 'onStopAll', of<(requestId: number, keptRunIds: readonly string[]) => void>()),
  RUNS_STOPPED: send('dolva:runs:stopped', 'runs', 'stopped', of<(requestId: number) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const syncChannels = {
  SYNC_SET_TOKEN: send('dolva:sync:set-token', 'sync', 'setAccessToken', of<(token: string | null) => void>()),
  SYNC_TOKEN_REFUSED: push('dolva:sync:token-refused', 'sync', 'onTokenRefused', of<(token: string) => void>()),
  SYNC_TRACK: send('dolva:sync:track', 'sync', 'track', of<(request: SyncTrackRequest) => void>()),
  SYNC_RUN_ENDED: send('dolva:sync:run-ended', 'sync', 'runEnded', of<(chatId: string) => void, (request: { chat_id: string }) => void>(), { pass: (chatId) => [{ chat_id: chatId }] }),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const desktopChannels = {
  APPROVAL_REQUEST: push('dolva:approval:request', 'approvals', 'onRequest', of<(request: LocalApprovalRequest) => void>()),
  APPROVAL_RESPOND: send('dolva:approval:respond', 'approvals', 'respond', of<(id: string, approved: boolean) => void>()),
  APPROVAL_SETTLED: push('dolva:approval:settled', 'approvals', 'onSettled', of<(notice: { id: string; approved: boolean }) => void>()),
  COMPUTER_STATE: push('dolva:computer:state', 'computer', 'onState', of<(state: ComputerState) => void>()),
  COMPUTER_SET_ACTIVE: request('dolva:computer:set-active', 'computer', 'setActive', of<(active: boolean) => void>()),
  COMPUTER_KILL_SWITCH: push('dolva:computer:kill-switch', 'computer', 'onKillSwitch', of<() => void>()),
  COMPUTER_RESET_KILL_SWITCH: request('dolva:computer:reset-kill-switch', 'computer', 'resetKillSwitch', of<() => void>()),
  COMPUTER_OWN_PRESS: push('dolva:computer:own-press', 'computer', 'onOwnPress', of<(id: number, phase: 'begin' | 'end') => void>()),
  COMPUTER_OWN_PRESS_READY: send('dolva:computer:own-press-ready', 'computer', 'readyForOwnPress', of<(id: number) => void>()),
  COMPUTER_OWN_PRESS_IGNORED: send('dolva:computer:own-press-ignored', 'computer', 'ignoredOwnPress', of<(id: number) => void>()),
  OVERLAY_EVENT: push('dolva:overlay:event', null, null, of<(event: OverlayEvent) => void>()),
  PERM_CHECK: request('dolva:perm:check', 'permissions', 'check', of<() => PermissionStatus>()),
  PERM_REQUEST_ACCESSIBILITY: request('dolva:perm:request-accessibility', 'permissions', 'requestAccessibility', of<() => boolean>()),
  PERM_OPEN_SETTINGS: request('dolva:perm:open-settings', 'permissions', 'openSettings', of<(kind: PermissionKind) => void>()),
  PERM_PROMPT: request('dolva:perm:prompt', 'permissions', 'prompt', of<(kind: PermissionKind) => void>()),
} as const;

// biome-ignore format: each row stays on one line, so that the list reads as a table.
export const terminalsChannels = {
  PTY_OPEN: request('dolva:pty:open', 'pty', 'open', of<(options: TerminalOptions) => TerminalOpenAnswer>()),
  PTY_WRITE: send('dolva:pty:write', 'pty', 'write', of<(id: string, data: string) => void>()),
  PTY_RESIZE: send('dolva:pty:resize', 'pty', 'resize', of<(id: string, cols: number, rows: number) => void>()),
  PTY_CLOSE: send('dolva:pty:close', 'pty', 'close', of<(id: string) => void>()),
  PTY_DATA: push('dolva:pty:data', 'pty', 'onData', of<(id: string, data: string) => void>()),
  PTY_EXIT: push('dolva:pty:exit', 'pty', 'onExit', of<(id: string, exitCode: number) => void>()),
} as const;
