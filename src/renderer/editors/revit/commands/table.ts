import { toast } from 'sonner';
import type { RevitDocState, RevitEditor, RevitToolSpec, RibbonItem, RibbonTab } from '../editorTypes';
import { isBuilt, revitRibbonItemState, ribbonContext } from './availability';
import { architectureTab, structureTab, systemsTab } from './ribbon/building';
import { analyzeTab, annotateTab, collaborateTab, insertTab, massingTab } from './ribbon/documents';
import { manageTab, modifyTab, viewTab } from './ribbon/project';

/** Tabs of the ribbon, from left to right. */
export const revitRibbonTabs: readonly RibbonTab[] = [
  architectureTab,
  structureTab,
  systemsTab,
  insertTab,
  annotateTab,
  analyzeTab,
  massingTab,
  collaborateTab,
  viewTab,
  manageTab,
  modifyTab,
];

const items = revitRibbonTabs.flatMap(({ groups }) => groups.flatMap((group) => group.items));

/**
 * Returns the command for a two-letter shortcut. If several share it, the first one with a function is used.
 */
export function ribbonItemOfLetters(letters: string): RibbonItem | undefined {
  const meant = items.filter(({ shortcut }) => shortcut === letters);
  return meant.find(isBuilt) ?? meant[0];
}

const tools = new Map(items.flatMap(({ tool }) => (tool ? [[tool.ribbonId, tool]] : [])));

export const revitToolSpecFor = (ribbonId: string): RevitToolSpec | null => tools.get(ribbonId) ?? null;

/** Returns the tool that is running. */
export const runningRevitTool = ({ toolUi }: Pick<RevitDocState, 'toolUi'>): RevitToolSpec | null =>
  toolUi && revitToolSpecFor(toolUi.ribbonId);

/** Runs a command, or shows why it is not available. */
export function runRevitRibbonCommand(editor: RevitEditor, item: RibbonItem): void {
  const { disabled, title } = revitRibbonItemState(item, ribbonContext(editor.store.getState()));
  const { tool, run } = item;
  if (disabled) toast.message(title);
  else if (tool) editor.tools.start(tool);
  else run?.(editor);
}
