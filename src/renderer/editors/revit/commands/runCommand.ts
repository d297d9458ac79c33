import { toast } from 'sonner';
import type { RevitEditor, RibbonItem } from '../editorTypes';
import { revitRibbonItemState, ribbonContext } from './itemState';

/** Runs a command, or shows why it is not available. */
export function runRevitRibbonCommand(editor: RevitEditor, item: RibbonItem): void {
  const { disabled, title } = revitRibbonItemState(item, ribbonContext(editor.store.getState()));
  const { tool, run } = item;
  if (disabled) toast.message(title);
  else if (tool) editor.tools.start(tool);
  else run?.(editor);
}
