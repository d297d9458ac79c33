import { useEffect, useRef } from 'react';
import { toast, useSonner } from 'sonner';
import { useStore } from 'zustand';
import { FeedbackStore } from '../app/feedback/FeedbackStore';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { AppToaster } from '../kit/notices/Toaster';

export function PageToasts() {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  useNotedFailures();
  useUniqueToasts();
  useReadingTime();
  return <AppToaster theme={theme} />;
}

/**
 * Keeps only the latest of several toasts with the same message. Toasts with a button stay, because each
 * button repeats another action.
 */
function useUniqueToasts(): void {
  const { toasts } = useSonner();
  useEffect(() => {
    const shown = new Set<string>();
    for (const { id, type, title, action } of toasts) {
      if (typeof title !== 'string' || action) continue;
      const text = `${type}: ${title}`;
      if (shown.has(text)) toast.dismiss(id);
      shown.add(text);
    }
  }, [toasts]);
}

/** Reading time in ms for each character, and the minimum time for which a toast is shown. */
const CHARACTER_MS = 70;
const SHORTEST_MS = 4000;

/** Shows each toast long enough to read its text, unless its caller has set a duration. */
function useReadingTime(): void {
  const { toasts } = useSonner();
  const given = useRef(new Map<string | number, number>());
  useEffect(() => {
    for (const { id, type = 'default', title, description, duration } of toasts) {
      // An update may bring a longer text, and keeps the duration of the text before.
      if (type === 'loading' || (duration !== undefined && duration !== given.current.get(id))) continue;
      const length = [title, description].filter((text) => typeof text === 'string').join(' ').length;
      const needed = Math.max(SHORTEST_MS, length * CHARACTER_MS);
      if (needed === duration) continue;
      given.current.set(id, needed);
      const update =
        type === 'default' || type === 'normal' || type === 'action' ? toast.message : toast[type];
      update(title, { id, duration: needed });
    }
  }, [toasts]);
}

function useNotedFailures(): void {
  const { toasts } = useSonner();
  const last = useRef<string | number | undefined>(undefined);
  const failure = toasts.find(({ type }) => type === 'error')?.id;
  useEffect(() => {
    if (failure !== undefined && failure !== last.current) FeedbackStore.getState().noteFailure();
    last.current = failure;
  }, [failure]);
}
