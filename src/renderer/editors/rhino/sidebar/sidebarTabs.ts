import { numberOr } from '../../../../shared/read';
import { type RhinoPanelId, rhinoPanels } from '../panels/table';
import { readStoredJson } from './kit/values';

/** The panels that have a tab, and the one that is shown. */
export interface SidebarTabs {
  readonly tabs: readonly string[];
  /** Null if there are no tabs. */
  readonly active: string | null;
}

export const TABS_KEY = 'dolva.rhino.sidebar.tabs';
export const WIDTH_KEY = 'dolva.rhino.sidebar.width';

const DEFAULT_TABS: readonly RhinoPanelId[] = ['properties', 'layers', 'display', 'help'];
const DEFAULT_WIDTH = 276;

export const clampWidth = (width: number): number => Math.min(520, Math.max(220, width));

export const defaultTabs = (): SidebarTabs => ({ tabs: DEFAULT_TABS, active: 'properties' });

export function storedTabs(): SidebarTabs {
  const stored = readStoredJson(TABS_KEY, null);
  if (!Array.isArray(stored)) return defaultTabs();
  const known = stored.filter((id): id is string => typeof id === 'string' && rhinoPanels.has(id));
  const tabs = [...new Set(known)];
  return { tabs, active: tabs[0] ?? 'properties' };
}

export function storedWidth(): number {
  return clampWidth(numberOr(readStoredJson(WIDTH_KEY, DEFAULT_WIDTH), DEFAULT_WIDTH));
}

export function withPanel(current: SidebarTabs, id: string): SidebarTabs {
  if (!rhinoPanels.has(id)) return current;
  const { tabs } = current;
  return { tabs: tabs.includes(id) ? tabs : [...tabs, id], active: id };
}

export function toggled(current: SidebarTabs, id: string): SidebarTabs {
  if (!current.tabs.includes(id)) return withPanel(current, id);
  const tabs = current.tabs.filter((one) => one !== id);
  return { tabs, active: current.active === id ? (tabs[0] ?? null) : current.active };
}
