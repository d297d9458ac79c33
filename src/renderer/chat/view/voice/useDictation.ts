import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { type ComposerProps, canSend } from '../composer/composerProps';
import { VoiceInput } from './VoiceInput';

/** Voice input that puts its words behind what is written already. */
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is sent is the draft that the words made.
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
