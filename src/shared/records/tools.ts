import type { LookingTool } from './lookingTools';

export type ToolKind = 'shell_call' | 'apply_patch_call' | 'computer_action' | 'function';

/** The core's functions that the local service's agent calls as well. */
export type AgentFunction = LookingTool | 'save_table' | 'model_search' | 'index_models';

/** What sort of work a step of the agent is: the chat has an icon and a few words for each. */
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

/** What a function works on, as its phrase names it: a whole path, a file by its name, a text, a program. */
export type ToolSubject = 'path' | 'file' | 'quotedFile' | 'search' | 'program';

/** How the chat tells of a function that the agent calls. */
export interface ToolWords {
  readonly category: ToolCategory;
  /** While it works, and afterwards. */
  readonly phrase: readonly [running: string, finished: string];
  /** What follows the phrase, and what stands there when it isn't known. Without that the call's label is shown. */
  readonly about?: readonly [subject: ToolSubject, otherwise?: string];
  /** The app's own upkeep, of which the chat shows only what the service tells of it. */
  readonly upkeep?: true;
}

/** Who asks for a tool call, and where it may work. */
export interface ToolExecContext {
  /** Null for a chat without a project, which switches off the home folder as a fallback. */
  readonly project_id: string | null;
  readonly roots: readonly string[];
  readonly run_id: string;
  readonly chat_id: string;
  readonly subagent_id?: string;
}

export interface ToolExecRequest {
  readonly call_id: string;
  readonly kind: ToolKind;
  /** As the service sent it; its form depends on the kind. */
  readonly payload: Readonly<Record<string, unknown>>;
  readonly ctx: ToolExecContext;
}

export interface ToolFailure {
  readonly code: string;
  readonly message: string;
}

export type ToolExecResult =
  { readonly ok: true; readonly result: unknown } | { readonly ok: false; readonly error: ToolFailure };

export interface TerminalChunk {
  readonly call_id: string;
  readonly run_id: string;
  readonly stream: 'system' | 'stdout' | 'stderr';
  /** Line breaks are CR LF. */
  readonly data: string;
  /** Only on the chunk that announces a command. */
  readonly command?: string;
}

export interface ShellCallPayload {
  readonly commands: readonly string[];
  readonly working_directory?: string;
  readonly timeout_ms?: number;
  readonly max_output_length?: number;
  readonly env?: Readonly<Record<string, string>>;
}

export interface ShellCommandRecord {
  readonly stdout: string;
  readonly stderr: string;
  readonly outcome: { readonly type: 'exit'; readonly exit_code: number } | { readonly type: 'timeout' };
}

export interface ShellCallResult {
  readonly output: readonly ShellCommandRecord[];
  readonly max_output_length: number;
}

/** The folders of one chat below `~/Dolva/chats/`. */
export interface ChatWorkspace {
  readonly root: string;
  readonly outputs: string;
  readonly intermediate: string;
  readonly subagents: string;
}

/** The folders of a chat as the agent is told them with a message. */
export interface RunWorkspace extends ChatWorkspace {
  /** The local folder of the chat's project. */
  readonly project?: string;
}

export interface ProjectListingRequest {
  readonly sources: readonly { readonly path: string; readonly kind: string }[];
  readonly max_entries?: number;
  readonly max_bytes?: number;
}

export interface ProjectListingEntry {
  readonly path: string;
  readonly kind: string;
  readonly size: number;
  readonly ext: string;
  readonly preview?: string;
}

export interface ProjectListing {
  readonly generated_at: string;
  readonly entries: readonly ProjectListingEntry[];
  readonly truncated: boolean;
  readonly skipped: number;
}

export interface SyncTrackRequest {
  readonly chat_id: string;
  readonly project_id?: string | null;
  readonly workspace: RunWorkspace;
}

export const PERMISSION_KINDS = ['accessibility', 'screen', 'elevation'] as const;
export type PermissionKind = (typeof PERMISSION_KINDS)[number];

/** A consent that the core itself asks for; the service's own approvals travel over the chat socket. */
export interface LocalApprovalRequest {
  readonly id: string;
  readonly kind: `os_permission_${PermissionKind}`;
  readonly detail: string;
  readonly call_id: string;
  readonly run_id: string;
}

export interface PermissionStatus {
  readonly platform: string;
  readonly accessibility: boolean;
  /** The system's own word, such as "granted" or "denied"; "n/a" where there is no such permission. */
  readonly screen: string;
  readonly input_driver_available: boolean;
  readonly input_driver_error: string | null;
  /** The rest only on Windows. */
  readonly helper?: boolean;
  readonly uia?: boolean;
  readonly elevated?: boolean;
  readonly detail?: string | null;
}

export interface ComputerState {
  readonly active: boolean;
  readonly kill_switch_armed: boolean;
  readonly target_app: string | null;
  /** The latest refused computer action; absent until there was one. */
  readonly last_action?: string;
}

export interface TerminalOptions {
  readonly cols: number;
  readonly rows: number;
  readonly cwd?: string;
}

export type TerminalOpenAnswer = { readonly id: string } | { readonly error: string };
