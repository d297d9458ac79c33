import { ArrowUp, Square, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { ToolbarIconButton } from '../../../kit/controls/toolbar';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { PrimaryIconButton } from '../composer/PrimaryIconButton';
import type { VoiceInput } from './VoiceInput';
import { VoiceLevels } from './VoiceLevels';

export interface VoiceRecordingBarProps {
  readonly voice: Pick<VoiceInput, 'state' | 'levels' | 'finish' | 'cancel' | 'leave'>;
  readonly canSend: boolean;
}

const CHECK_MS = 200;

/** Whether the user can see an element. Chats in the background and a hidden chat pane stay in the page. */
function isShown(element: HTMLElement | null): boolean {
  return element?.checkVisibility({ visibilityProperty: true }) === true;
}

/** Replaces the text field while the user speaks and until the transcript has arrived. */
export function VoiceRecordingBar({ voice, canSend }: VoiceRecordingBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const recording = voice.state === 'recording';

  useEffect(() => {
    if (!recording) return;
    // No event reports that the bar was hidden, which happens in several ways.
    const timer = setInterval(() => {
      if (!isShown(bar.current)) voice.leave();
    }, CHECK_MS);
    return () => clearInterval(timer);
  }, [recording, voice]);

  useEffect(() => {
    const pressed = (event: KeyboardEvent) => {
      if (!isShown(bar.current)) return;
      const target = event.target instanceof Element ? event.target : document.body;
      const control = target.closest('button, input, textarea, [contenteditable]');
      // The user is typing somewhere else.
      if (control && !bar.current?.contains(control)) return;
      if (event.key === 'Escape') voice.cancel();
      else if (event.key === 'Enter' && !event.shiftKey && !control) void voice.finish(false);
      else return;
      event.preventDefault();
      event.stopPropagation();
    };
    window.addEventListener('keydown', pressed, { capture: true });
    return () => window.removeEventListener('keydown', pressed, { capture: true });
  }, [voice]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset groups form fields, and there are none here.
    <div ref={bar} role="group" aria-label="Voice recording" className="flex items-center gap-1.5 p-2">
      <ToolbarIconButton aria-label="Cancel recording" title="Cancel (Esc)" onClick={() => voice.cancel()}>
        <X />
      </ToolbarIconButton>
      <VoiceLevels levels={voice.levels} live={recording} />
      {recording ? (
        <>
          <ToolbarIconButton
            aria-label="Stop recording"
            title="Stop and put the text in the message (Enter)"
            onClick={() => void voice.finish(false)}
          >
            <Square className="size-3 fill-current" />
          </ToolbarIconButton>
          <PrimaryIconButton
            aria-label="Send voice message"
            title="Stop and send"
            disabled={!canSend}
            onClick={() => void voice.finish(true)}
          >
            <ArrowUp className="size-4" />
          </PrimaryIconButton>
        </>
      ) : (
        <span role="status" className="flex h-7 items-center gap-2 px-1 text-ink-2 text-sm">
          <BusyRing className="size-3.5 border-[1.5px]" />
          <span className="@max-[397px]:sr-only">Transcribing…</span>
        </span>
      )}
    </div>
  );
}
