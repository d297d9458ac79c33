import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { AuthStore } from '../../../app/auth/AuthStore';
import { type ComposerProps, canSend } from '../composer/composerProps';
import { VoiceInput } from './VoiceInput';

/** Provides voice input for a message. */
export function useDictation(props: ComposerProps): VoiceInput {
  const latest = useRef(props);
  latest.current = props;
  const sendNext = useRef(false);
  const [voice] = useState(
    () =>
      new VoiceInput((text, send) => {
        sendNext.current = send;
        latest.current.onTranscript(text);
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
  useEffect(
    () => () => {
      // Nothing that a user has said may be sent after signing out.
      if (AuthStore.getState().user) voice.leave();
      else voice.cancel();
    },
    [voice],
  );
  return voice;
}
