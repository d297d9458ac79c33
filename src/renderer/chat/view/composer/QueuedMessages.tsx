import { CornerDownRight, Pencil, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import type { ComposerProps, QueueEntry } from './composerProps';

type QueuedMessagesProps = Pick<
  ComposerProps,
  'queue' | 'running' | 'onRemoveQueued' | 'onEditQueued' | 'onSteerQueued'
>;

function entryText({ message, attachmentCount }: QueueEntry): string {
  return message || `${attachmentCount} ${attachmentCount === 1 ? 'attachment' : 'attachments'}`;
}

/**
 * Shows the messages that are sent after the active run. The user can also send one immediately. After a run
 * that failed or was stopped, that is the only way.
 */
export function QueuedMessages({
  queue = [],
  running,
  onRemoveQueued,
  onEditQueued,
  onSteerQueued,
}: QueuedMessagesProps) {
  if (queue.length === 0) return null;
  return (
    <ul
      aria-label="Queued messages"
      className="max-h-45 overflow-y-auto rounded-xl border border-line bg-surface p-1"
      // After the first click of a double-click, another message has moved under the pointer.
      onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
    >
      {queue.map((entry) => (
        <li key={entry.id} className="flex items-center gap-0.5 rounded-md pl-2 hover:bg-hover">
          <CornerDownRight aria-hidden="true" className="mr-1.5 size-3.5 shrink-0 text-ink-3" />
          <span
            {...contentLanguage}
            className="min-w-0 flex-1 truncate text-base text-ink-2"
            title={entry.message || undefined}
          >
            {entryText(entry)}
          </span>
          <GlassButton
            variant="ghost"
            size="xs"
            title={running ? 'Stop the current run and send this now' : 'Send this now'}
            onClick={() => onSteerQueued?.(entry.id)}
          >
            {running ? 'Steer' : 'Send now'}
          </GlassButton>
          <EntryButton label="Edit" onClick={() => onEditQueued?.(entry.id)}>
            <Pencil />
          </EntryButton>
          <EntryButton label="Remove" onClick={() => onRemoveQueued?.(entry.id)}>
            <X />
          </EntryButton>
        </li>
      ))}
    </ul>
  );
}

interface EntryButtonProps {
  readonly label: string;
  readonly onClick: () => void;
  readonly children: ReactNode;
}

function EntryButton({ label, onClick, children }: EntryButtonProps) {
  return (
    <button
      type="button"
      aria-label={`${label} queued message`}
      title={label}
      className="grid size-7 shrink-0 place-items-center rounded-md text-ink-3 hover:text-ink [&_svg]:size-3.5"
      onClick={onClick}
    >
      {children}
    </button>
  );
}
