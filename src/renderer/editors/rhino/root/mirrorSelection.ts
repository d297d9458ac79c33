import type { RhinoSelectionEvent } from '../../../../shared/cad/rhino/link';
import type { Stop } from '../../../../shared/lifecycle';
import { CoalescedTask } from '../../kit/CoalescedTask';
import type { RhinoDocStore } from '../editorTypes';
import { isSelectableInRhino } from '../store/visibility';

/** Time in ms within which Rhino reports a selection after its response. */
const REPORT_MS = 200;

interface MirroredSelection {
  /**
   * Selects objects in the tab, and in Rhino while the document is open there. Hidden and locked objects are
   * skipped.
   */
  select(ids: Iterable<string>): void;
  readonly end: Stop;
}

/** Synchronises the selection between the tab and Rhino. */
export function mirrorSelection(store: RhinoDocStore): MirroredSelection {
  const state = () => store.getState();
  const { src } = state();
  /** The latest selection that Rhino has reported since the last one was sent. */
  let reported: RhinoSelectionEvent | null = null;
  const sending = new CoalescedTask(async () => {
    reported = null;
    if (state().tier !== 'live') return;
    // The selection in the tab stays valid even if Rhino fails to apply it.
    await dolva.rhino.select(src, [...state().selected]).catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, REPORT_MS));
  });

  function show({ ids, truncated }: RhinoSelectionEvent): void {
    const { selected } = state();
    // Rhino reports only the beginning of a large selection.
    const isShown = ids.every((id) => selected.has(id)) && (truncated || ids.length === selected.size);
    if (!isShown) state().setSelected(ids);
  }

  async function send(): Promise<void> {
    await sending.run();
    if (sending.isRunning || !reported) return;
    // Rhino may have refused some objects, and its own user may have selected others meanwhile.
    show(reported);
    reported = null;
  }

  return {
    select(ids) {
      state().setSelected([...ids].filter(isSelectableInRhino(state())));
      void send();
    },
    end: dolva.models.onRhinoSelection((event) => {
      if (event.path !== src) return;
      // Earlier reports may belong to a selection that the user has already replaced.
      if (sending.isRunning) reported = event;
      else show(event);
    }),
  };
}
