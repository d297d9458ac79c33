import type {
  AttachmentKind,
  ChatMessage,
  ElementsAttachment,
  ExcerptAttachment,
  ToolSwitches,
} from '../../../shared/protocol/frames';
import type { PickedFile } from '../../../shared/records/files';
import type { ChatWorkspace, LocalApprovalRequest, ProjectListingEntry } from '../../../shared/records/tools';
import type { AgentRun } from './runTypes';

export type ChatSocketStatus = 'idle' | 'connecting' | 'reconnecting' | 'open' | 'rejected' | 'closed';

export interface ChatSocketInfo {
  readonly code?: number;
  readonly reason?: string;
}

export interface ComposerAttachment {
  readonly id: string;
  readonly name: string;
  readonly local_path: string;
  readonly kind: AttachmentKind;
  readonly size: number | null;
  readonly mime: string | null;
  readonly ext: string;
  readonly status: 'pending' | 'uploading' | 'ready' | 'error';
  /** Object address of an image's preview. */
  readonly preview?: string;
  readonly error?: string;
  readonly file_id?: string;
  readonly entries?: readonly ProjectListingEntry[];
  readonly elements?: ElementsAttachment;
  readonly excerpt?: ExcerptAttachment;
}

export interface QueuedMessage {
  readonly id: string;
  readonly message: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly commands: readonly string[];
  readonly tools: ToolSwitches;
  /** The user asked to send it in place of the running work. */
  readonly steer?: boolean;
}

/** What stands in the composer. */
export type ComposerContent = Pick<ChatSession, 'draft' | 'attachments' | 'commands' | 'tools'>;

export interface OutputFile {
  readonly path: string;
  readonly name: string;
}

export interface ChatSession {
  readonly chatId: string;
  readonly projectId: string | null;
  readonly messages: readonly ChatMessage[];
  readonly messagesLoaded: boolean;
  readonly loading: boolean;
  /** User wording of the last failure to load the history. */
  readonly error: string | null;
  readonly runs: Readonly<Record<string, AgentRun>>;
  /** Run ids by start, earliest first. */
  readonly runOrder: readonly string[];
  readonly activeRunId: string | null;
  /** The `client_run_id` of a start that the service has not confirmed. */
  readonly pendingClientRunId: string | null;
  readonly socketStatus: ChatSocketStatus;
  readonly socketInfo: ChatSocketInfo | null;
  readonly draft: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly tools: ToolSwitches;
  readonly commands: readonly string[];
  readonly sending: boolean;
  readonly queue: readonly QueuedMessage[];
  readonly workspace: ChatWorkspace | null;
  /** The cut-off run whose banner the user closed. */
  readonly cutOffClosedRun: string | null;
}

export interface SendOptions {
  readonly message?: string;
  readonly attachments?: readonly ComposerAttachment[];
  readonly commands?: readonly string[];
  readonly tools?: ToolSwitches;
}

/** The chat session store: its state and everything that views and other stores call on it. */
export interface ChatSessions {
  readonly sessions: Readonly<Record<string, ChatSession>>;

  openChat(chatId: string, projectId: string | null): Promise<void>;
  /** Nobody looks at the chat any more: its connection ends some time later, once nothing goes on there. */
  leaveChat(chatId: string): void;
  /** Ends the chat's connection, and no run: a colleague may have started it. What the page knows of the chat stays. */
  closeChat(chatId: string): void;
  closeAll(): void;
  ensureWorkspace(chatId: string): Promise<ChatWorkspace | null>;
  reloadHistory(chatId: string): Promise<void>;
  loadEarlier(chatId: string, runId: string): Promise<void>;
  reconnectChat(chatId: string): void;
  reconnectAll(): void;
  flushFrames(): void;
  activeRun(chatId: string): AgentRun | null;

  setDraft(chatId: string, text: string): void;
  setTools(chatId: string, tools: Partial<ToolSwitches>): void;
  setCommands(chatId: string, commands: readonly string[]): void;
  addAttachments(chatId: string, files: readonly PickedFile[]): Promise<void>;
  /** Answers how many of them the message names now: it has room for some hundred of a model. */
  addElementsAttachment(chatId: string, elements: ElementsAttachment): number;
  addExcerptAttachment(chatId: string, path: string, excerpt: ExcerptAttachment): boolean;
  appendToComposer(
    chatId: string,
    content: { readonly text: string; readonly attachments: readonly ComposerAttachment[] },
  ): boolean;
  removeAttachment(chatId: string, attachmentId: string): void;
  setAnnotationNote(chatId: string, attachmentId: string, note: string): void;

  sendMessage(chatId: string, options?: SendOptions): Promise<void>;
  removeQueued(chatId: string, queuedId: string): void;
  editQueued(chatId: string, queuedId: string): void;
  steerQueued(chatId: string, queuedId: string): void;
  cancelRun(chatId: string): void;
  continueRun(chatId: string): Promise<void>;
  closeCutOff(chatId: string, runId: string): void;

  respondApproval(
    chatId: string,
    runId: string,
    callId: string,
    approved: boolean,
    source: 'backend' | 'local',
    options?: { readonly auto?: boolean },
  ): void;
  approvePendingApprovals(): void;
  /** Shows a consent that the core asks for. False when no chat here has its run. */
  showLocalApproval(request: LocalApprovalRequest): boolean;
  /** The core has decided by itself. False when no chat here shows the request. */
  settleLocalApproval(id: string, approved: boolean): boolean;
  respondSafetyCheck(chatId: string, runId: string, callId: string, approved: boolean): void;
  answerQuestion(
    chatId: string,
    runId: string,
    callId: string,
    answers: string | readonly string[],
    selections?: readonly (readonly string[] | null)[],
  ): void;
  holdQuestion(chatId: string, runId: string, callId: string): void;
  /** Shows what was answered in another window; the id names run and call. */
  takeAnswer(id: string, answer: unknown): void;

  setChatModel(chatId: string, model: string, reasoningEffort: string): Promise<void>;
  setChatCommands(chatId: string, commands: readonly string[]): Promise<void>;
}
