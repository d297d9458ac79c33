import type { LucideIcon } from 'lucide-react';
import type { RevitToolSpec, RibbonItem, RibbonTab } from '../../editorTypes';
import type { RevitToolCommand } from '../../tools/toolCommands';

/** Functions that create the items and groups of the ribbon. `options` override their defaults. */

type Options = Partial<Omit<RibbonItem, 'id' | 'label' | 'icon'>>;
type MakeItem = (id: string, label: string, icon: LucideIcon, options?: Options) => RibbonItem;

export const ribbonItem: MakeItem = (id, label, icon, options) => ({ id, label, icon, ...options });

export const largeRibbonItem: MakeItem = (id, label, icon, options) =>
  ribbonItem(id, label, icon, { large: true, ...options });

export const toolRibbonItem = (
  tool: RevitToolSpec,
  label: string,
  icon: LucideIcon,
  options?: Options,
): RibbonItem => largeRibbonItem(tool.ribbonId, label, icon, { tool, ...options });

export const selectionEditRibbonItem: MakeItem = (id, label, icon, options) =>
  ribbonItem(id, label, icon, { write: true, needsSelection: true, ...options });

/** Creates an item that sends its command to the running tool. */
export const placeRibbonItem = (
  id: RevitToolCommand,
  label: string,
  icon: LucideIcon,
  options?: Options,
): RibbonItem =>
  ribbonItem(id, label, icon, {
    run: ({ tools }) => tools.command(id),
    isOn: ({ tools }) => tools.pressed(id) ?? id === 'place.line',
    ...options,
  });

export const ribbonGroup = (label: string, ...items: readonly RibbonItem[]): RibbonTab['groups'][number] => ({
  label,
  items,
});
