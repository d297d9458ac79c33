import type { Stop } from '../../../../shared/lifecycle';
import { revitToolSpecFor } from '../commands/table';
import type { RevitDocState, RevitDocStore } from '../editorTypes';

const isPlacing = ({ toolUi }: RevitDocState): boolean =>
  toolUi !== null && revitToolSpecFor(toolUi.ribbonId)?.creates === true;

/** Brings the ribbon's contextual tabs to the front while they apply. */
export function followRibbonTab(store: RevitDocStore): Stop {
  return store.subscribe((now, before) => {
    if (now.toolUi === before.toolUi && now.selected === before.selected) return;
    const { ribbonTab, ribbonTabBeforeModify, setRibbonTab, selected } = now;
    const hasSelection = selected.length > 0;
    const next = () => {
      if (isPlacing(now)) return 'place';
      if (ribbonTab === 'place') return hasSelection ? 'modify' : ribbonTabBeforeModify;
      if (hasSelection && before.selected.length === 0) return 'modify';
      return !hasSelection && ribbonTab === 'modify' ? ribbonTabBeforeModify : ribbonTab;
    };
    if (next() !== ribbonTab) setRibbonTab(next());
  });
}
