import type { MenuLine } from '../../shared/webViewWire';
import type { MenuEntry, StandardEdit } from '../shell';

const EDIT_LABELS: Readonly<Record<StandardEdit, string>> = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  'select-all': 'Select All',
};

/** Converts a menu into the lines that the page draws. */
export function linesOf(menu: readonly MenuEntry[]): readonly MenuLine[] {
  return menu.map((entry) => {
    if (entry.kind === 'edit') return { label: EDIT_LABELS[entry.role], isEnabled: entry.enabled };
    if (entry.kind === 'item') return { label: entry.label, isEnabled: entry.enabled !== false };
    return null;
  });
}
