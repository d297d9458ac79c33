import { createStore } from 'zustand/vanilla';
import { keptSettings } from '../settings/keptSettings';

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

/**
 * Minimum width in px of the documents between the side panes. The minimum widths of the panes take
 * precedence.
 */
const MIDDLE_MIN = 360;

export interface PaneState {
  readonly leftW: number;
  readonly rightW: number;
  readonly leftOpen: boolean;
  readonly rightOpen: boolean;
}

interface Layout extends PaneState {
  /** Sets the width without saving it. `persist` saves it. */
  setLeftW(width: number): void;
  setRightW(width: number): void;
  setLeftOpen(open: boolean): void;
  setRightOpen(open: boolean): void;
  toggleLeft(): void;
  toggleRight(): void;
  persist(): void;
  hydrate(): Promise<void>;
}

function clampWidth(width: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, Math.round(width)));
}

function maxPaneWidth(side: PaneSide, panes: PaneState, windowWidth: number): number {
  const { min, max } = PANE_WIDTHS[side];
  const other = side === 'left' ? panes.rightOpen && panes.rightW : panes.leftOpen && panes.leftW;
  return clampWidth(windowWidth - (other || 0) - MIDDLE_MIN, min, max);
}

/**
 * Returns the visible width of a pane. In a narrow window, the explorer shrinks first. The chosen width is
 * restored when there is enough space.
 */
export function shownPaneWidth(side: PaneSide, panes: PaneState, windowWidth: number): number {
  const fits = (which: PaneSide, width: number, beside: PaneState) =>
    clampWidth(width, PANE_WIDTHS[which].min, maxPaneWidth(which, beside, windowWidth));
  const leftW = fits('left', panes.leftW, panes);
  return side === 'left' ? leftW : fits('right', panes.rightW, { ...panes, leftW });
}

/** Returns the width of a pane while it is dragged, limited by the visible width of the other pane. */
function fittingWidth(side: PaneSide, panes: PaneState, width: number): number {
  const { innerWidth } = window;
  const beside = {
    ...panes,
    leftW: shownPaneWidth('left', panes, innerWidth),
    rightW: shownPaneWidth('right', panes, innerWidth),
  };
  return clampWidth(width, PANE_WIDTHS[side].min, maxPaneWidth(side, beside, innerWidth));
}

function storedWidth(side: PaneSide, value: unknown): number {
  const { min, max, initial } = PANE_WIDTHS[side];
  return clampWidth(typeof value === 'number' && !Number.isNaN(value) ? value : initial, min, max);
}

const readOpen = (stored: unknown) => Boolean(stored ?? true);

const KEPT = keptSettings<PaneState>({
  leftW: ['ui.workbench.leftW', (stored) => storedWidth('left', stored)],
  rightW: ['ui.workbench.rightW', (stored) => storedWidth('right', stored)],
  leftOpen: ['ui.workbench.leftOpen', readOpen],
  rightOpen: ['ui.workbench.rightOpen', readOpen],
});

/** Widths as they are stored in the settings, so that unchanged ones aren't written again. */
const written = { leftW: Number.NaN, rightW: Number.NaN };

export const LayoutStore = createStore<Layout>()((set, get) => ({
  ...KEPT.defaults(),

  setLeftW: (width) => set((panes) => ({ leftW: fittingWidth('left', panes, width) })),
  setRightW: (width) => set((panes) => ({ rightW: fittingWidth('right', panes, width) })),

  setLeftOpen: (leftOpen) => {
    set({ leftOpen });
    KEPT.save('leftOpen', leftOpen);
  },
  setRightOpen: (rightOpen) => {
    set({ rightOpen });
    KEPT.save('rightOpen', rightOpen);
  },
  toggleLeft: () => get().setLeftOpen(!get().leftOpen),
  toggleRight: () => get().setRightOpen(!get().rightOpen),

  persist: () => {
    for (const key of ['leftW', 'rightW'] as const) {
      const width = get()[key];
      if (width === written[key]) continue;
      written[key] = width;
      KEPT.save(key, width);
    }
  },

  hydrate: async () => {
    const kept = await KEPT.load();
    Object.assign(written, { leftW: kept.leftW, rightW: kept.rightW });
    set(kept);
    // `persist` is the same function on each call, so a second `hydrate` doesn't add another listener.
    window.addEventListener('pagehide', get().persist);
  },
}));
