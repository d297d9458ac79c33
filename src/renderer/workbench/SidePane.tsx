import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { LayoutStore, PANE_WIDTHS, type PaneSide } from '../app/layout/LayoutStore';
import { usePaneWidth } from '../app/layout/usePaneWidth';
import { cn } from '../kit/cn';
import { PaneResizeHandle } from './PaneResizeHandle';

export interface SidePaneProps {
  readonly side: PaneSide;
  readonly label: string;
  /** Created by the layout, so that resizing the pane doesn't render its content again. */
  readonly children: ReactNode;
}

export function SidePane({ side, label, children }: SidePaneProps) {
  const open = useStore(LayoutStore, (panes) => (side === 'left' ? panes.leftOpen : panes.rightOpen));
  const width = usePaneWidth(side);
  const { setLeftW, setRightW, persist } = LayoutStore.getState();
  const pane = useRef<HTMLElement>(null);
  const focused = useRef<Element | null>(null);

  useLayoutEffect(() => {
    const { activeElement } = document;
    if (!open) focused.current = pane.current?.contains(activeElement) ? activeElement : null;
    else if (activeElement === document.body && focused.current instanceof HTMLElement)
      focused.current.focus();
  }, [open]);

  return (
    // A hidden pane stays mounted, so that unsent text in it is kept.
    <aside
      ref={pane}
      hidden={!open}
      aria-label={label}
      data-pane={label.toLowerCase()}
      className={cn('relative flex shrink-0 flex-col', side === 'left' ? 'border-r' : 'border-l')}
      style={{ width }}
    >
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
