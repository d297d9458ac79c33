import { type RefObject, useEffect, useState } from 'react';
import { ChatSessionStore } from '../../client/ChatSessionStore';
import type { AgentRun } from '../../client/runTypes';

/**
 * Loads earlier steps of a run for as long as they are needed. Each page is only requested once, so that a
 * request that fails isn't repeated without end.
 */
export function useEarlierSteps(chatId: string, run: AgentRun | undefined, isNeeded: boolean): void {
  const { id, history_has_more = false, history_oldest_seq } = run ?? {};
  const loads = isNeeded && history_has_more;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next page can be requested once this has changed.
  useEffect(() => {
    if (loads && id !== undefined) void ChatSessionStore.getState().loadEarlier(chatId, id);
  }, [loads, chatId, id, history_oldest_seq]);
}

/** Whether no steps of a run have been loaded yet, as for old runs. */
export function isUnread(run: AgentRun): boolean {
  return run.history_has_more === true && run.history_oldest_seq === undefined;
}

/** Returns whether an element was in view since `watches` became true, or was close to it. */
export function useWasNear(target: RefObject<HTMLElement | null>, watches: boolean): boolean {
  const [wasNear, setWasNear] = useState(false);
  useEffect(() => {
    const element = target.current;
    if (!watches || wasNear || !element) return;
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setWasNear(true);
      },
      { root: element.closest('[role=region]'), rootMargin: '400px 0px' },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [target, watches, wasNear]);
  return wasNear;
}
