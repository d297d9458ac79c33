import { useEffect } from 'react';
import { type StoreApi, useStore } from 'zustand';
import { FeedbackStore } from '../../app/feedback/FeedbackStore';

/** Time in ms without a tool or a selection after which the user counts as resting. */
const REST_MS = 8000;

/**
 * Postpones feedback questions about the app while the user has a selection or draws in an editor, also between
 * two tools.
 */
export function useAtWork<State>(
  store: Pick<StoreApi<State>, 'getState' | 'getInitialState' | 'subscribe'>,
  isAtWork: (state: State) => boolean,
): void {
  const atWork = useStore(store, isAtWork);
  useEffect(() => {
    const { noteWork } = FeedbackStore.getState();
    noteWork(true);
    if (atWork) return;
    const rest = setTimeout(() => noteWork(false), REST_MS);
    return () => clearTimeout(rest);
  }, [atWork]);
  useEffect(() => () => FeedbackStore.getState().noteWork(false), []);
}
