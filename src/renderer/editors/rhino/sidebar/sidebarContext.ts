import { createContext, useContext } from 'react';
import type { RhinoPanelId } from '../panels/table';

export interface Sidebar {
  /** Opens a panel and adds a tab for it. */
  openPanel(id: RhinoPanelId): void;
}

export const SidebarContext = createContext<Sidebar | null>(null);

export function useSidebar(): Sidebar {
  const sidebar = useContext(SidebarContext);
  if (!sidebar) throw new Error('SidebarContext is missing');
  return sidebar;
}
