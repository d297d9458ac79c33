import { ArrowUp, Square } from 'lucide-react';
import { type ComposerProps, canSend, hasContent } from './composerProps';

const LOOK =
  'grid size-7 shrink-0 place-items-center rounded-lg bg-strong text-on-strong transition-colors hover:bg-strong-hover disabled:bg-hover disabled:text-ink-3';

/** Stops the run while there is nothing to send; then sends, or queues while the run goes on. */
export function SendButton(props: ComposerProps) {
  if (props.running && !hasContent(props)) {
    return (
      <button type="button" aria-label="Stop run" title="Stop" className={LOOK} onClick={props.onCancel}>
        <Square className="size-3 fill-current" />
      </button>
    );
  }
  return (
    <button
      type="button"
      aria-label="Send"
      title={props.running ? 'Queue (Enter)' : 'Send (Enter)'}
      disabled={!canSend(props)}
      className={LOOK}
      onClick={props.onSubmit}
    >
      <ArrowUp className="size-4" />
    </button>
  );
}
