import { createStore } from 'zustand/vanilla';
import { saveSetting } from '../settings/storedRecord';

export type PaneSide = 'left' | 'right';

interface PaneBounds {
  readonly min: number;
  readonly max: number;
  readonly initial: number;
}

export const PANE_WIDTHS: Readonly<Record<PaneSide, PaneBounds>> = {
  left: { min: 200, max: 420, initial: 260 },
  right: { min: 340, max: 640, initial: 420 },
};

/** What the documents between the side panes keep, wherever the panes' own minimums allow it. */
const MIDDLE_MIN = 360;

export interface PaneState {
  readonly leftW: number;
  readonly rightW: number;
  readonly leftOpen: boolean;
  readonly rightOpen: boolean;
}

interface Layout extends PaneState {
  /** Widths are kept in memory until `persist`. */
  setLeftW(width: number): void;
  setRightW(width: number): void;
  setLeftOpen(open: boolean): void;
  setRightOpen(open: boolean): void;
  toggleLeft(): void;
  toggleRight(): void;
  persist(): void;
  hydrate(): Promise<void>;
}

const KEYS = {
  leftW: 'ui.workbench.leftW',
  rightW: 'ui.workbench.rightW',
  leftOpen: 'ui.workbench.leftOpen',
  rightOpen: 'ui.workbench.rightOpen',
} as const;

function clampWidth(width: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, Math.round(width)));
}

export function maxPaneWidth(side: PaneSide, panes: PaneState, windowWidth: number): number {
  const { min, max } = PANE_WIDTHS[side];
  const other = side === 'left' ? panes.rightOpen && panes.rightW : panes.leftOpen && panes.leftW;
  return clampWidth(windowWidth - (other || 0) - MIDDLE_MIN, min, max);
}

function fittingWidth(side: PaneSide, panes: PaneState, width: number): number {
  return clampWidth(width, PANE_WIDTHS[side].min, maxPaneWidth(side, panes, window.innerWidth));
}

function storedWidth(side: PaneSide, value: unknown): number {
  const { min, max, initial } = PANE_WIDTHS[side];
  return clampWidth(typeof value === 'number' && !Number.isNaN(value) ? value : initial, min, max);
}

/** The widths as the settings hold them, so that unchanged ones are not written again. */
const written = { leftW: Number.NaN, rightW: Number.NaN };

export const LayoutStore = createStore<Layout>()((set, get) => ({
  leftW: PANE_WIDTHS.left.initial,
  rightW: PANE_WIDTHS.right.initial,
  leftOpen: true,
  rightOpen: true,

  setLeftW: (width) => set((panes) => ({ leftW: fittingWidth('left', panes, width) })),
  setRightW: (width) => set((panes) => ({ rightW: fittingWidth('right', panes, width) })),

  setLeftOpen: (leftOpen) => {
    set({ leftOpen });
    saveSetting(KEYS.leftOpen, leftOpen);
  },
  setRightOpen: (rightOpen) => {
    set({ rightOpen });
    saveSetting(KEYS.rightOpen, rightOpen);
  },
  toggleLeft: () => get().setLeftOpen(!get().leftOpen),
  toggleRight: () => get().setRightOpen(!get().rightOpen),

  persist: () => {
    for (const key of ['leftW', 'rightW'] as const) {
      const width = get()[key];
      if (width === written[key]) continue;
      written[key] = width;
      saveSetting(KEYS[key], width);
    }
  },

  hydrate: async () => {
    const [leftW, rightW, leftOpen, rightOpen] = await Promise.all([
      dolva.store.get(KEYS.leftW),
      dolva.store.get(KEYS.rightW),
      dolva.store.get(KEYS.leftOpen),
      dolva.store.get(KEYS.rightOpen),
    ]);
    written.leftW = storedWidth('left', leftW);
    written.rightW = storedWidth('right', rightW);
    set({ ...written, leftOpen: Boolean(leftOpen ?? true), rightOpen: Boolean(rightOpen ?? true) });
    // The same function each time, so that a second call adds no second listener.
    window.addEventListener('pagehide', get().persist);
  },
}));
