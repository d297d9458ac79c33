import { useEffect } from 'react';
import { type StoreApi, useStore } from 'zustand';
import { FeedbackStore } from '../../app/feedback/FeedbackStore';

/** Keeps questions about the app away while something is selected or drawn in an editor. */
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
