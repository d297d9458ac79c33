import { useEffect } from 'react';
import { type StoreApi, useStore } from 'zustand';
import { FeedbackStore } from '../../app/feedback/FeedbackStore';

/** Postpones feedback questions about the app while the user has a selection or draws in an editor. */
export function useAtWork<State>(
  store: Pick<StoreApi<State>, 'getState' | 'getInitialState' | 'subscribe'>,
  isAtWork: (state: State) => boolean,
): void {
  const atWork = useStore(store, isAtWork);
  useEffect(() => {
    const { noteWork } = FeedbackStore.getState();
    noteWork(atWork);
    return () => noteWork(false);
  }, [atWork]);
}
