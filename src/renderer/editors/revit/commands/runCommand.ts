import { toast } from 'sonner';
import type { RevitEditor, RibbonItem } from '../editorTypes';
import { revitToolSpecFor } from '../tools/table';
import { RIBBON_ACTIONS } from './actions';
import { revitRibbonItemState, ribbonContext } from './itemState';

/** Runs a command, from wherever it was called, or says why it can't be had. */
export function runRevitRibbonCommand(editor: RevitEditor, item: RibbonItem): void {
  const { id, action } = item;
  const { disabled, title } = revitRibbonItemState(item, ribbonContext(editor.store.getState()));
  if (disabled) {
    toast.message(title);
    return;
  }
  const spec = revitToolSpecFor(id);
  if (action === 'place') editor.tools.command(id);
  else if (spec) editor.tools.start(spec);
  else RIBBON_ACTIONS[id]?.(editor);
}
