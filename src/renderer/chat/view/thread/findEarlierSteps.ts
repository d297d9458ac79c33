import { ChatSessionStore } from '../../client/ChatSessionStore';
import type { EarlierSteps } from './ThreadScroll';

/**
 * Distance in pixels above and below the thread's upper edge within which a run's first loaded step counts as
 * reached.
 */
const REACH = { above: 48, below: 320 };

/** Returns the steps that can be loaded where the user has scrolled to, or null if there are none. */
export function findEarlierSteps(scroller: Element, chatId: string, atTop: boolean): EarlierSteps | null {
  const edge = scroller.getBoundingClientRect().top;
  const sentinel = [...scroller.querySelectorAll<HTMLElement>('[data-history-sentinel]')].find((element) => {
    const distance = element.getBoundingClientRect().top - edge;
    return atTop || (distance >= -REACH.above && distance <= REACH.below);
  });
  const runId = sentinel?.dataset.runId;
  if (!runId) return null;
  // The run's last row is below all steps that are loaded, and streamed text doesn't move it.
  const rows = sentinel.parentElement?.querySelectorAll(':scope > [data-step]') ?? [];
  const below = [...rows].at(-1) ?? sentinel;
  const placeOf = () => below.getBoundingClientRect().top + scroller.scrollTop;
  const before = placeOf();
  return {
    async load() {
      await ChatSessionStore.getState().loadEarlier(chatId, runId);
      await new Promise(requestAnimationFrame);
    },
    shift: () => (below.isConnected ? placeOf() - before : 0),
  };
}
