import { useCallback, useEffect, useRef, useState } from 'react';
import { UiSettingsStore } from '../../settings/UiSettingsStore';

const SAVE_DELAY_MS = 500;

export interface NoteText {
  readonly text: string;
  edit(text: string): void;
  /** Saves immediately instead of waiting for a pause in typing. */
  save(): void;
}

/** Manages the text of a note while it is edited. Unsaved text is saved when the field is unmounted. */
export function useNoteText(commandId: string, stored: string): NoteText {
  const [text, setText] = useState(stored);
  const waiting = useRef<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const save = useCallback(() => {
    clearTimeout(timer.current);
    if (waiting.current === null) return;
    UiSettingsStore.getState().setCommandText(commandId, waiting.current);
    waiting.current = null;
  }, [commandId]);

  useEffect(() => save, [save]);
  useEffect(() => {
    if (waiting.current === null) setText(stored);
  }, [stored]);

  return {
    text,
    save,
    edit(next) {
      setText(next);
      waiting.current = next;
      clearTimeout(timer.current);
      timer.current = setTimeout(save, SAVE_DELAY_MS);
    },
  };
}
