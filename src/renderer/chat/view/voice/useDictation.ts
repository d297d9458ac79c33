import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { type ComposerProps, canSend } from '../composer/composerProps';
import { VoiceInput } from './VoiceInput';

/** Provides voice input that adds its transcript to the end of the draft. */
export function useDictation(props: ComposerProps): VoiceInput {
  const latest = useRef(props);
  latest.current = props;
  const sendNext = useRef(false);
  const [voice] = useState(
    () =>
      new VoiceInput((text, send) => {
        const { draft, onDraftChange } = latest.current;
        sendNext.current = send;
        onDraftChange(draft === '' || /\s$/.test(draft) ? draft + text : `${draft} ${text}`);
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
  useEffect(() => () => voice.cancel(), [voice]);
  return voice;
}
