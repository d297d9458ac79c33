import type { ToolSwitches } from '../../../../shared/protocol/frames';
import type { PickedFile } from '../../../../shared/records/files';
import type { ComposerAttachment } from '../../client/sessionTypes';
import type { WorkingAgent } from '../model/liveActivity';

export interface QueueEntry {
  readonly id: string;
  readonly message: string;
  readonly attachmentCount: number;
}

/** The composer keeps nothing of a chat itself: it shows these and reports every change. */
export interface ComposerProps {
  /** The text of the message, as `serializeComposer` reads it from the region. */
  readonly draft: string;
  readonly attachments: readonly ComposerAttachment[];
  readonly tools: ToolSwitches;
  /** Those that stand in the text. */
  readonly commands: readonly string[];
  /** As stored with the chat: the id of a mode where the service offers modes. */
  readonly model: string | null;
  readonly effort: string | null;
  /** A send is on its way. */
  readonly sending: boolean;
  /** The chat has an active run; a message then waits in the queue. */
  readonly running: boolean;
  readonly disabled?: boolean;
  readonly placeholder?: string;
  readonly autoFocus?: boolean;
  /** The slash menu opens under the box. */
  readonly menuBelow?: boolean;
  readonly workers?: readonly WorkingAgent[];
  /** Commands that are on for the rest of the chat. */
  readonly activeCommands?: readonly string[];
  readonly queue?: readonly QueueEntry[];

  readonly onDraftChange: (text: string) => void;
  readonly onAddPaths: (files: readonly PickedFile[]) => void;
  /** By the attachment's id, or by its path where it has none. */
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
