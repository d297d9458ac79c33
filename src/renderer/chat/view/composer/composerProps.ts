import type { ToolSwitches } from '../../../../shared/protocol/frames';
import type { PickedFile } from '../../../../shared/records/files';
import type { ComposerAttachment } from '../../client/sessionTypes';
import type { WorkingAgent } from '../model/liveActivity';

export interface QueueEntry {
  readonly id: string;
  readonly message: string;
  readonly attachmentCount: number;
}

/** Props of the composer, which stores nothing itself: it shows these values and reports every change. */
export interface ComposerProps {
  /** The text of the message, as `serializeComposer` returns it. */
  readonly draft: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly tools: ToolSwitches;
  /** Ids of the commands in the text. */
  readonly commands: readonly string[];
  /** Model stored with the chat, or the id of a mode if the service offers modes. */
  readonly model: string | null;
  readonly effort: string | null;
  /** Whether a message is being sent. */
  readonly sending: boolean;
  /** Whether the chat has an active run. New messages are then queued, unless they answer a question. */
  readonly running: boolean;
  /** Whether the message answers the agent's question. */
  readonly answering?: boolean;
  readonly disabled?: boolean;
  readonly placeholder?: string;
  readonly autoFocus?: boolean;
  /** Whether the slash menu opens below the box. */
  readonly menuBelow?: boolean;
  readonly workers?: readonly WorkingAgent[];
  /** Ids of the commands that apply to the rest of the chat. */
  readonly activeCommands?: readonly string[];
  readonly queue?: readonly QueueEntry[];

  readonly onDraftChange: (text: string) => void;
  /** Called with what the user has said, perhaps after this box was removed. Adds it to the end of the draft. */
  readonly onTranscript: (text: string) => void;
  readonly onAddPaths: (files: readonly PickedFile[]) => void;
  /** Called with the id of the attachment, or with its path if it has no id. */
  readonly onRemoveAttachment: (idOrPath: string) => void;
  readonly onToolsChange: (tools: ToolSwitches) => void;
  readonly onModelChange: (model: string, effort: string) => void;
  readonly onCommandsChange: (commands: readonly string[]) => void;
  readonly onRemoveActiveCommand?: (command: string) => void;
  readonly onSubmit: () => void;
  readonly onCancel: () => void;
  readonly onRemoveQueued?: (id: string) => void;
  readonly onEditQueued?: (id: string) => void;
  readonly onSteerQueued?: (id: string) => void;
}

export function hasContent({ draft, attachments }: Pick<ComposerProps, 'draft' | 'attachments'>): boolean {
  return draft.trim() !== '' || attachments.length > 0;
}

export function canSend(props: ComposerProps): boolean {
  return !props.disabled && !props.sending && hasContent(props);
}
