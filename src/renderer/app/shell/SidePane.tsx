import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { LayoutStore, PANE_WIDTHS, type PaneSide } from '../layout/LayoutStore';
import { PaneResizeHandle } from './PaneResizeHandle';

export interface SidePaneProps {
  readonly side: PaneSide;
  readonly label: string;
  /** Made by the layout, so that dragging the pane's edge draws none of it again. */
  readonly children: ReactNode;
}

export function SidePane({ side, label, children }: SidePaneProps) {
  const open = useStore(LayoutStore, (panes) => (side === 'left' ? panes.leftOpen : panes.rightOpen));
  const width = useStore(LayoutStore, (panes) => (side === 'left' ? panes.leftW : panes.rightW));
  const { setLeftW, setRightW, persist } = LayoutStore.getState();
  if (!open) return null;
  return (
    <aside aria-label={label} className="relative flex shrink-0 flex-col" style={{ width }}>
      {children}
      <PaneResizeHandle
        side={side}
        width={width}
        defaultWidth={PANE_WIDTHS[side].initial}
        onResize={side === 'left' ? setLeftW : setRightW}
        onCommit={persist}
      />
    </aside>
  );
}
