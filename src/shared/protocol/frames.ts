import type { AppDisplay } from '../records/app';
import type { CommandFile } from '../records/commands';
import type { ProjectListingEntry, RunWorkspace, ToolFailure, ToolKind } from '../records/tools';
import type { RunError, RunUsage } from './rest';

/** Frames of the chat socket: one JSON object in each text frame, distinguished by `type`. */

/**
 * Close codes after which the client doesn't reconnect by itself. After 4401 it reconnects once it has a new
 * token.
 */
export const FINAL_CLOSE_CODES: readonly number[] = [4400, 4401, 4403, 4404];

export interface ToolSwitches {
  readonly web_search: boolean;
  readonly computer_use: boolean;
  readonly image_generation: boolean;
}

export interface ElementsAttachment {
  readonly model_path: string;
  readonly model_name: string;
  readonly view: 'plan' | '3d';
  readonly items: readonly {
    readonly id: string;
    readonly name: string | null;
    readonly [field: string]: unknown;
  }[];
  /** The user's note, which makes the attachment an annotation. */
  readonly note?: string;
}

export interface ExcerptAttachment {
  readonly source_name: string;
  readonly locator: string | null;
  readonly text: string;
}

export type AttachmentKind = 'file' | 'folder' | 'image' | 'elements' | 'excerpt';

export interface MessageAttachment {
  readonly name: string;
  readonly local_path: string;
  readonly kind: AttachmentKind;
  readonly file_id: string | null;
  readonly mime: string | null;
  readonly size: number | null;
  /** Contents of an attached folder; null for all other attachments. */
  readonly entries: readonly ProjectListingEntry[] | null;
  readonly elements?: ElementsAttachment;
  readonly excerpt?: ExcerptAttachment;
  /** Machine that `local_path` belongs to. Only stored messages have it. */
  readonly machine_id?: string;
}

export interface ChatMessage {
  readonly id: string;
  readonly chat_id: string;
  /** Null for messages of the assistant. */
  readonly user_id: string | null;
  readonly role: 'user' | 'assistant';
  readonly content: string;
  readonly attachments: readonly MessageAttachment[];
  readonly run_id: string | null;
  readonly created_at: string;
}

export interface CommandNote {
  readonly text: string;
  readonly files: readonly CommandFile[];
}

export interface UserCommandPayload {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly icon: string;
  readonly text: string;
  readonly files: readonly CommandFile[];
}

export interface RunStartFrame {
  readonly type: 'run.start';
  /** The service begins only one run for each id, because the page may send a message again. */
  readonly client_run_id: string;
  /**
   * Id of the latest run that the user had seen in the chat. The service refuses the message if another run has
   * begun since.
   */
  readonly last_run_id?: string;
  readonly message: string;
  readonly attachments: readonly MessageAttachment[];
  readonly model?: string;
  readonly reasoning_effort?: string;
  readonly tools: {
    readonly web_search: boolean;
    readonly computer_use: boolean;
    readonly subagents: boolean;
  };
  readonly required_tools: ToolSwitches;
  readonly commands: readonly string[];
  readonly command_notes?: Readonly<Record<string, CommandNote>>;
  readonly user_commands?: readonly UserCommandPayload[];
  readonly capabilities: readonly string[];
  readonly display?: AppDisplay;
  readonly workspace: RunWorkspace;
  /** Files that the user has open, the active one first. Sent to the local service only. */
  readonly open_files?: readonly string[];
}

export type ClientFrame =
  | { readonly type: 'ping' }
  | RunStartFrame
  | { readonly type: 'run.cancel'; readonly run_id: string }
  | { readonly type: 'run.resume'; readonly run_id: string; readonly response_id?: string }
  | { readonly type: 'approval.response'; readonly call_id: string; readonly approved: boolean }
  | { readonly type: 'computer.safety_check_response'; readonly call_id: string; readonly approved: boolean }
  | {
      readonly type: 'user.answer';
      readonly call_id: string;
      readonly answer: string;
      readonly answers: readonly string[];
      readonly selections?: readonly (readonly string[] | null)[];
    }
  | { readonly type: 'user.question_hold'; readonly call_id: string }
  | {
      readonly type: 'tool.exec_result';
      readonly call_id: string;
      readonly ok: true;
      readonly result: unknown;
    }
  | {
      readonly type: 'tool.exec_result';
      readonly call_id: string;
      readonly ok: false;
      readonly error: ToolFailure;
    };

/** Frames from the service that don't belong to a run. */
export type ChatFrame =
  | { readonly type: 'pong' }
  | {
      readonly type: 'error';
      readonly code: string;
      readonly message: string;
      readonly client_run_id?: string;
    }
  | {
      readonly type: 'chat.updated';
      readonly chat_id: string;
      readonly name: string;
      readonly updated_at: string;
    }
  | {
      readonly type: 'project.changed';
      readonly project_id: string;
      readonly change: 'members' | 'deleted';
      readonly user_id?: string;
    };

export interface RunEnvelope {
  readonly run_id: string;
  /** Increases within a run. Events are ordered by this number, and repeated ones are recognised by it. */
  readonly seq?: number;
  readonly created_at?: string;
  readonly subagent_id?: string;
  /** Installation that must act on the event. Without it, every installation may. */
  readonly machine_id?: string;
}

export interface SafetyCheck {
  readonly id: string;
  readonly code: string;
  readonly message: string;
}

export interface AgentQuestion {
  readonly question: string;
  readonly options: readonly string[] | null;
  readonly multi_select?: boolean;
}

export interface CostLine {
  readonly name: string;
  readonly model?: string | null;
  readonly cost_usd?: number | null;
}

type CallFrame<Type extends string> = { readonly type: Type; readonly call_id: string };
type SubagentFrame<Type extends string> = { readonly type: Type; readonly subagent_id: string };

/** Events of a run, without the envelope that each of them is sent with. */
export type RunEvent =
  | {
      readonly type: 'run.started';
      readonly client_run_id: string;
      readonly user_message_id: string;
      readonly model: string;
      readonly reasoning_effort: string;
      readonly started_at: string;
      readonly message?: ChatMessage;
    }
  | { readonly type: 'run.response'; readonly response_id: string }
  | { readonly type: 'run.resume_failed'; readonly error?: { readonly message?: string } }
  | { readonly type: 'reasoning.delta'; readonly delta: string }
  | { readonly type: 'reasoning.step'; readonly text: string }
  | { readonly type: 'message.delta'; readonly delta: string }
  | { readonly type: 'message.segment'; readonly text: string }
  | { readonly type: 'message.completed'; readonly message_id: string; readonly content: string }
  | (CallFrame<'tool.call'> & {
      readonly kind: string;
      readonly label: string;
      readonly detail?: unknown;
      readonly resume_subagent_id?: string;
      readonly open_path?: string;
    })
  | (CallFrame<'tool.exec_request'> & {
      readonly kind: ToolKind;
      readonly payload: Readonly<Record<string, unknown>>;
    })
  | (CallFrame<'tool.result'> & {
      readonly ok: boolean;
      readonly summary: string;
      readonly image?: { readonly path?: string; readonly width?: number; readonly height?: number };
      readonly images?: readonly { readonly path?: string }[];
    })
  | (CallFrame<'tool.continued'> & { readonly waited_s: number })
  | (CallFrame<'computer.safety_check'> & { readonly checks: readonly SafetyCheck[] })
  | (CallFrame<'approval.request'> & {
      readonly kind: string;
      readonly detail: string;
      /** What a command does, in the words of the agent's model. */
      readonly purpose?: string;
    })
  | (CallFrame<'user.question'> & {
      readonly question?: string;
      readonly options?: readonly string[] | null;
      readonly questions?: readonly AgentQuestion[];
      readonly window_s?: number;
      readonly pauses_clock?: boolean;
    })
  | CallFrame<'user.question_held'>
  | (CallFrame<'user.answered'> & {
      readonly answer?: string;
      readonly answers?: readonly string[];
      readonly selections?: readonly (readonly string[] | null)[] | null;
      readonly timed_out?: boolean;
    })
  | (SubagentFrame<'subagent.started'> & {
      readonly title: string;
      readonly kind: string;
      readonly folder?: string;
      readonly from_run_id?: string;
    })
  | (SubagentFrame<'subagent.progress'> & { readonly text: string })
  | (SubagentFrame<'subagent.completed'> & { readonly status: string; readonly summary?: string })
  | (SubagentFrame<'subagent.resumed'> & { readonly folder?: string; readonly message?: string })
  | (SubagentFrame<'subagent.message'> & {
      readonly from_subagent_id?: string;
      readonly from_title?: string;
      readonly text: string;
      readonly delivered?: boolean;
    })
  | {
      readonly type: 'run.metrics';
      readonly usage?: RunUsage;
      readonly cost_usd?: number | null;
      readonly lines?: readonly CostLine[];
    }
  | {
      readonly type: 'run.completed';
      readonly usage?: RunUsage;
      readonly cost_usd?: number | null;
      readonly duration_ms: number;
      readonly langfuse_trace_id?: string | null;
      /** False if the agent only answered that it doesn't understand the message. */
      readonly understood?: boolean;
    }
  | { readonly type: 'run.failed'; readonly error: RunError; readonly duration_ms?: number }
  | {
      readonly type: 'run.cancelled';
      /** Another user than the one who began the run. Hosted services may not name that user. */
      readonly stopped_by?: string;
    };

export type RunFrame = RunEvent & RunEnvelope;

export type ServiceFrame = ChatFrame | RunFrame;

/** One page of a run's stored events, each in the form in which it was streamed. */
export interface RunEventsPage {
  readonly items: readonly RunFrame[];
  readonly last_seq: number;
  readonly has_more: boolean;
  readonly oldest_seq: number | null;
}
