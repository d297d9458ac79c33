import { ArrowUp, Square } from 'lucide-react';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { type ComposerProps, canSend, hasContent } from './composerProps';
import { PrimaryIconButton } from './PrimaryIconButton';

/** Stops the run while the message is empty. Otherwise sends the message, or queues it during a run. */
export function SendButton(props: ComposerProps) {
  if (props.running && !hasContent(props)) {
    return (
      <PrimaryIconButton
        aria-label="Stop run"
        title="Stop"
        // The second click of a double-click on "Send" must not stop the run that the first one has started.
        onClick={({ detail }) => detail < 2 && props.onCancel()}
      >
        <Square className="size-3 fill-current" />
      </PrimaryIconButton>
    );
  }
  return (
    <PrimaryIconButton
      aria-label="Send"
      title={props.running && !props.answering ? 'Queue (Enter)' : 'Send (Enter)'}
      disabled={!canSend(props)}
      onClick={props.onSubmit}
    >
      <ArrowUp className="size-4 [grid-area:1/1]" />
      {props.sending && (
        // Appears late, because only messages with attachments take long to send.
        <span className="grid animate-fade-in [animation-delay:400ms] [animation-fill-mode:backwards] [grid-area:1/1]">
          <BusyRing className="size-6" />
        </span>
      )}
    </PrimaryIconButton>
  );
}
