import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { AuthStore } from '../../../app/auth/AuthStore';
import { type ComposerProps, canSend } from '../composer/composerProps';
import { VoiceInput } from './VoiceInput';

/** Returns the draft with a transcript at its end. */
export function withTranscript(draft: string, text: string): string {
  return draft === '' || /\s$/.test(draft) ? draft + text : `${draft} ${text}`;
}

/** Provides voice input that adds its transcript to the end of the draft. */
export function useDictation(props: ComposerProps): VoiceInput {
  const latest = useRef(props);
  latest.current = props;
  const sendNext = useRef(false);
  const isMounted = useRef(true);
  const [voice] = useState(
    () =>
      new VoiceInput((text, send) => {
        const { draft, onDraftChange, onLateTranscript } = latest.current;
        if (!isMounted.current) {
          onLateTranscript?.(text);
          return;
        }
        sendNext.current = send;
        onDraftChange(withTranscript(draft, text));
      }),
  );
  useSyncExternalStore(voice.changed.on, () => voice.state);

  const { draft, disabled } = props;
  // biome-ignore lint/correctness/useExhaustiveDependencies: sends once the draft contains the transcript.
  useEffect(() => {
    if (!sendNext.current) return;
    sendNext.current = false;
    if (canSend(latest.current)) latest.current.onSubmit();
  }, [draft]);
  useEffect(() => {
    if (disabled) voice.cancel();
  }, [disabled, voice]);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
      // Nothing that a user has said may be sent after signing out.
      if (AuthStore.getState().user) voice.leave();
      else voice.cancel();
    };
  }, [voice]);
  return voice;
}
