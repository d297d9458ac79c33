import type { Stop } from '../../../../shared/lifecycle';
import { runningRevitTool } from '../commands/table';
import type { RevitDocStore } from '../editorTypes';

/** Activates the contextual tabs of the ribbon while they apply. */
export function followRibbonTab(store: RevitDocStore): Stop {
  /** Tab to which the ribbon returns when a contextual tab closes. */
  let chosen = store.getState().ribbonTab;
  return store.subscribe((now, before) => {
    if (now.ribbonTab !== 'modify' && now.ribbonTab !== 'place') chosen = now.ribbonTab;
    if (now.toolUi === before.toolUi && now.selected === before.selected) return;
    const { ribbonTab, setRibbonTab, selected } = now;
    const hasSelection = selected.length > 0;
    const next = () => {
      if (runningRevitTool(now)?.creates) return 'place';
      if (ribbonTab === 'place') return hasSelection ? 'modify' : chosen;
      if (hasSelection && before.selected.length === 0) return 'modify';
      return !hasSelection && ribbonTab === 'modify' ? chosen : ribbonTab;
    };
    if (next() !== ribbonTab) setRibbonTab(next());
  });
}
