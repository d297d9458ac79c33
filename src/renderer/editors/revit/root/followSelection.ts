import { Owner, type Stop } from '../../../../shared/lifecycle';
import type { RevitDocStore } from '../editorTypes';
import { readRevitDetails } from '../revitReads';
import { lacksDetails } from '../store/readers';

const DELAY_MS = 150;
const MAX_AT_ONCE = 60;
/**
 * Maximum size of a selection whose details are all read. Of a larger one, only the first elements are read,
 * because Revit can't do anything else meanwhile.
 */
const MAX_DETAILED = 600;
/** Delay in ms before a busy Revit is asked again. */
const RETRY_MS = 3000;

/** Loads the details of selected elements once the selection has stopped changing. */
export function followSelection(store: RevitDocStore): Stop {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`selection in ${src}`);
  let waiting: ReturnType<typeof setTimeout> | undefined;
  owner.own(() => clearTimeout(waiting));
  let activeCount = 0;

  async function read(): Promise<void> {
    const { phase, selected } = state();
    const missing = selected.filter((id) => lacksDetails(state(), id));
    const ids = missing.slice(0, MAX_AT_ONCE);
    if (phase !== 'ready' || ids.length === 0) {
      state().setDetailsLoading(activeCount > 0);
      return;
    }
    activeCount++;
    state().setDetailsLoading(true);
    const answer = await readRevitDetails(src, ids).catch(() => null);
    // Revit may have connected in the meantime.
    const isBusy = !answer && state().live?.state === 'live';
    if (!isBusy) {
      // Without a response, elements show only data from the plan, because their details are missing or outdated.
      const records = ids.map((id) => [id, answer?.elements.get(id) ?? null] as const);
      state().setDetails(new Map(records), answer?.revision ?? null);
    }
    activeCount--;
    // A new selection triggers its own request.
    const isCurrent = !owner.ended && state().selected === selected;
    state().setDetailsLoading(activeCount > 0 || (isBusy && isCurrent));
    if (!isCurrent) return;
    const isProgress = ids.some((id) => !lacksDetails(state(), id));
    if (isBusy) readIn(RETRY_MS);
    else if (isProgress && missing.length > ids.length && selected.length <= MAX_DETAILED) readIn(0);
  }

  function readIn(ms: number): void {
    clearTimeout(waiting);
    if (state().selected.length > 0) waiting = setTimeout(() => void read(), ms);
  }

  owner.own(
    store.subscribe((now, before) => {
      const isSame =
        now.selected === before.selected &&
        now.detailsVersion === before.detailsVersion &&
        now.phase === before.phase;
      if (!isSame) readIn(DELAY_MS);
    }),
  );
  return owner.end;
}
