import type { LookingTool } from './lookingTools';

export type ToolKind = 'shell_call' | 'apply_patch_call' | 'computer_action' | 'function';

/** Functions of the core that the agent of the local service can call as well. */
export type AgentFunction = LookingTool | 'save_table' | 'index_models';

/** Category of a step of the agent. The chat has an icon and a short text for each. */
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

/**
 * What the description of a function call mentions after the verb: a path, a file name (plain or in quotes),
 * the text that is searched for, a program, or a model.
 */
export type ToolSubject = 'path' | 'file' | 'quotedFile' | 'search' | 'program' | 'model';

/** How the chat describes a function call of the agent. */
export interface ToolWords {
  readonly category: ToolCategory;
  /** Phrases for the time while the function runs and for afterwards. */
  readonly phrase: readonly [running: string, finished: string];
  /**
   * What follows the phrase, and a fallback if that isn't known. Without a fallback, the label of the call is
   * shown.
   */
  readonly about?: readonly [subject: ToolSubject, otherwise?: string];
  /**
   * Whether the function is part of the app's own upkeep. The chat then shows only what the service reports
   * about it.
   */
  readonly upkeep?: true;
}

/** The run that requests a tool call, and the folders in which it may work. */
export interface ToolExecContext {
  /** Null for a chat without a project. The home folder is then no fallback. */
  readonly project_id: string | null;
  readonly roots: readonly string[];
  readonly run_id: string;
  readonly chat_id: string;
  readonly subagent_id?: string;
}

export interface ToolExecRequest {
  readonly call_id: string;
  readonly kind: ToolKind;
  /** Payload as the service sent it. Its shape depends on the kind. */
  readonly payload: Readonly<Record<string, unknown>>;
  readonly ctx: ToolExecContext;
}

export interface ToolFailure {
  readonly code: string;
  readonly message: string;
}

export type ToolExecResult =
  { readonly ok: true; readonly result: unknown } | { readonly ok: false; readonly error: ToolFailure };

/** A command of the agent that no run waits for, such as a server, or an export whose run has ended. */
export interface BackgroundJob {
  readonly run_id: string;
  readonly command: string;
}

export interface TerminalChunk {
  readonly call_id: string;
  readonly run_id: string;
  readonly stream: 'system' | 'stdout' | 'stderr';
  /** Output with CR LF line breaks. */
  readonly data: string;
  /** Command that starts. Only the chunk that announces it has this field. */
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

/** What is left on this computer of chats that were deleted. */
export interface DeletedChats {
  readonly chatIds: readonly string[];
  readonly runIds: readonly string[];
  /** Project of the chats if it was deleted with them; otherwise null. */
  readonly projectId: string | null;
  /** Paths of pictures that were pasted into the chats. */
  readonly pictures: readonly string[];
}

/** Folders of one chat, below `~/Dolva/chats/`. */
export interface ChatWorkspace {
  readonly root: string;
  readonly outputs: string;
  readonly intermediate: string;
  readonly subagents: string;
}

/** Folders of a chat that the agent receives with each message. */
export interface RunWorkspace extends ChatWorkspace {
  /** Local folder of the chat's project. */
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

/** Consent that the core itself asks for. Approvals of the service use the chat socket instead. */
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
  /**
   * Status as the system names it, such as "granted" or "denied"; "n/a" on systems without this permission.
   */
  readonly screen: string;
  readonly input_driver_available: boolean;
  readonly input_driver_error: string | null;
  /** Whether the native program that controls other apps is installed. Missing on Linux. */
  readonly helper?: boolean;
  /** This field and the following ones exist on Windows only. */
  readonly uia?: boolean;
  readonly elevated?: boolean;
  readonly detail?: string | null;
}

export interface ComputerState {
  readonly active: boolean;
  readonly kill_switch_armed: boolean;
  readonly target_app: string | null;
  /** Most recent computer action that was refused; missing if there was none. */
  readonly last_action?: string;
}

export interface TerminalOptions {
  readonly cols: number;
  readonly rows: number;
  readonly cwd?: string;
}

export type TerminalOpenAnswer = { readonly id: string } | { readonly error: string };
