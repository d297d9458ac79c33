import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { clamp } from '../../../shared/clamp';
import { isRecord } from '../../../shared/isRecord';
import { type KeptValues, keptSettings } from '../../app/settings/keptSettings';
import type { SnapPrefs } from '../../plans/snap/snapTypes';

export const DOCK_W = { min: 220, max: 560, initial: 300 } as const;

const clampWidth = (width: number) => clamp(Math.round(width), DOCK_W.min, DOCK_W.max);
const clampSplit = (split: number) => clamp(split, 0.2, 0.8);

const number = (clamped: (value: number) => number, initial: number) => (stored: unknown) =>
  typeof stored === 'number' && Number.isFinite(stored) ? clamped(stored) : initial;

function readSnaps(stored: unknown): SnapPrefs {
  const { off, kinds, angleStep } = isRecord(stored) ? stored : {};
  const choices = isRecord(kinds) ? Object.entries(kinds) : [];
  return {
    off: off === true,
    kinds: Object.fromEntries(choices.filter(([, isOn]) => isOn === false)),
    angleStep: typeof angleStep === 'number' && angleStep > 0 ? angleStep : 0,
  };
}

const KEPT = keptSettings({
  dockW: ['ui.revit.dockW', number(clampWidth, DOCK_W.initial)],
  /** Share of the dock's height that the Properties palette takes. */
  propertiesSplit: ['ui.revit.propertiesSplit', number(clampSplit, 0.5)],
  dockOpen: ['ui.revit.dockOpen', (stored) => stored !== false],
  ribbonCollapsed: ['ui.revit.ribbonCollapsed', (stored) => stored === true],
  snaps: ['ui.revit.snaps', readSnaps],
});

type RevitLayout = KeptValues<typeof KEPT>;

interface RevitLayoutState extends RevitLayout {
  /**
   * Whether the window is too narrow for the dock beside the drawing. The dock then opens only on request.
   */
  readonly isNarrow: boolean;
  readonly openWhileNarrow: boolean;
  setNarrow(isNarrow: boolean): void;
  /** Loads the stored settings. Called by the first editor on the page. */
  hydrate(): Promise<void>;
  setDockW(width: number): void;
  setPropertiesSplit(split: number): void;
  /** Stores the width and the split of the dock. Called when the user has finished dragging. */
  persist(): void;
  toggleDock(): void;
  setRibbonCollapsed(collapsed: boolean): void;
  setSnaps(change: Partial<SnapPrefs>): void;
}

/** Layout settings of the Revit editor, shared by all of its tabs. */
export const RevitLayoutStore = createStore<RevitLayoutState>()((set, get) => {
  let loading: Promise<void> | null = null;
  let stored: Partial<RevitLayout> = {};
  const keep = <Name extends keyof RevitLayout>(name: Name, value: RevitLayout[Name]) => {
    set({ [name]: value });
    KEPT.save(name, value);
  };
  return {
    ...KEPT.defaults(),
    isNarrow: false,
    openWhileNarrow: false,
    setNarrow: (isNarrow) => set({ isNarrow, openWhileNarrow: false }),
    hydrate() {
      loading ??= KEPT.load().then(
        (values) => {
          stored = values;
          set(values);
        },
        () => {
          loading = null;
        },
      );
      return loading;
    },
    setDockW: (width) => set({ dockW: clampWidth(width) }),
    setPropertiesSplit: (split) => set({ propertiesSplit: clampSplit(split) }),
    persist() {
      const { dockW, propertiesSplit } = get();
      if (dockW !== stored.dockW) KEPT.save('dockW', dockW);
      if (propertiesSplit !== stored.propertiesSplit) KEPT.save('propertiesSplit', propertiesSplit);
      stored = { dockW, propertiesSplit };
    },
    toggleDock() {
      if (get().isNarrow) set(({ openWhileNarrow }) => ({ openWhileNarrow: !openWhileNarrow }));
      else keep('dockOpen', !get().dockOpen);
    },
    setRibbonCollapsed: (collapsed) => keep('ribbonCollapsed', collapsed),
    setSnaps: (change) => keep('snaps', { ...get().snaps, ...change }),
  };
});

export const isDockShown = ({ isNarrow, dockOpen, openWhileNarrow }: RevitLayoutState): boolean =>
  isNarrow ? openWhileNarrow : dockOpen;

export const useRevitLayout = <Value>(selector: (layout: RevitLayoutState) => Value): Value =>
  useStore(RevitLayoutStore, selector);
