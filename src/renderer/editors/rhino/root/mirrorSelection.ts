import type { Stop } from '../../../../shared/lifecycle';
import { CoalescedTask } from '../../kit/CoalescedTask';
import type { RhinoDocStore } from '../editorTypes';

interface MirroredSelection {
  /** Selects objects in the tab, and in Rhino while the document is open there. */
  select(ids: Iterable<string>): void;
  readonly end: Stop;
}

/** Synchronises the selection between the tab and Rhino. */
export function mirrorSelection(store: RhinoDocStore): MirroredSelection {
  const state = () => store.getState();
  const { src } = state();
  const sending = new CoalescedTask(async () => {
    if (state().tier !== 'live') return;
    // The selection in the tab stays valid even if Rhino fails to apply it.
    await dolva.rhino.select(src, [...state().selected]).catch(() => {});
  });

  return {
    select(ids) {
      state().setSelected(ids);
      void sending.run();
    },
    end: dolva.models.onRhinoSelection(({ path, ids, truncated }) => {
      // Rhino also reports the selections that it received from here. The user may have selected other objects
      // since.
      if (path !== src || sending.isRunning) return;
      const { selected } = state();
      // Rhino reports only the beginning of a large selection.
      const isShown = ids.every((id) => selected.has(id)) && (truncated || ids.length === selected.size);
      if (!isShown) state().setSelected(ids);
    }),
  };
}
