import type { LucideIcon } from 'lucide-react';
import type { RibbonItem } from '../../editorTypes';

/** The kinds of records that the ribbon is made of. What `options` hold counts before all else. */

type Options = Partial<Omit<RibbonItem, 'id' | 'label' | 'icon'>>;
type MakeItem = (id: string, label: string, icon: LucideIcon, options?: Options) => RibbonItem;

export const ribbonItem: MakeItem = (id, label, icon, options = {}) => {
  const { phase = 3 } = options;
  return { id, label, icon, phase, action: phase <= 5 ? 'ui' : 'coming_soon', ...options };
};

export const largeRibbonItem: MakeItem = (id, label, icon, options) =>
  ribbonItem(id, label, icon, { large: true, ...options });

export const commandRibbonItem = (
  id: string,
  label: string,
  icon: LucideIcon,
  phase = 3,
  options: Options = {},
): RibbonItem => {
  const action = phase !== 2 ? 'tool' : options.write ? 'ops' : 'ui';
  return ribbonItem(id, label, icon, { phase, action, ...options });
};

/** It only changes what is shown. */
export const viewRibbonItem: MakeItem = (id, label, icon, options) =>
  ribbonItem(id, label, icon, { phase: 1, ...options });

export const selectionEditRibbonItem: MakeItem = (id, label, icon, options) =>
  ribbonItem(id, label, icon, { phase: 2, action: 'ops', write: true, needsSelection: true, ...options });

/** It goes to the tool that runs. */
export const placeRibbonItem: MakeItem = (id, label, icon, options) =>
  ribbonItem(id, label, icon, { action: 'place', ...options });

export const comingSoonRibbonItem: MakeItem = (id, label, icon, options) =>
  ribbonItem(id, label, icon, { action: 'coming_soon', ...options });
