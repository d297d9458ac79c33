import type { RhinoSelectionEvent } from '../../../../shared/cad/rhino/link';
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
  /** The latest selection that Rhino reported while a selection was being sent. */
  let echo: RhinoSelectionEvent | null = null;
  const sending = new CoalescedTask(async () => {
    if (state().tier !== 'live') return;
    // The selection in the tab stays valid even if Rhino fails to apply it.
    await dolva.rhino.select(src, [...state().selected]).catch(() => {});
  });

  const isSelected = (id: string) => state().selected.has(id);

  function show({ ids, truncated }: RhinoSelectionEvent): void {
    // Rhino reports only the beginning of a large selection.
    const isShown = ids.every(isSelected) && (truncated || ids.length === state().selected.size);
    if (!isShown) state().setSelected(ids);
  }

  async function send(): Promise<void> {
    await sending.run();
    if (sending.isRunning) return;
    // Rhino doesn't select locked objects. Anything else is the echo of an earlier selection.
    if (echo?.ids.every(isSelected)) show(echo);
    echo = null;
  }

  return {
    select(ids) {
      state().setSelected(ids);
      void send();
    },
    end: dolva.models.onRhinoSelection((event) => {
      if (event.path !== src) return;
      if (sending.isRunning) echo = event;
      else show(event);
    }),
  };
}
