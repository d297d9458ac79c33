import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { clamp } from '../../../shared/clamp';
import { isRecord } from '../../../shared/isRecord';
import { type KeptValues, keptSettings } from '../../app/settings/keptSettings';
import type { ReadonlyStore } from '../../kit/readonlyStore';
import type { PaletteId } from './palettes/table';

type Flags = Readonly<Record<string, boolean>>;

/** Position as a fraction of the drawing's width and height. */
interface PetPalettePlace {
  readonly x: number;
  readonly y: number;
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

interface PaletteWidth {
  readonly min: number;
  readonly max: number;
  readonly initial: number;
  /** Initial width in earlier versions. A stored width of this size was never chosen by the user. */
  readonly former: number;
}

export const TOOLBOX_W: PaletteWidth = { min: 95, max: 320, initial: 214, former: 92 };
export const NAVIGATOR_W: PaletteWidth = { min: 214, max: 514, initial: 316, former: 260 };

const width =
  ({ min, max, initial, former }: PaletteWidth) =>
  (stored: unknown) =>
    isNumber(stored) && stored !== former ? clamp(stored, min, max) : initial;

const clampSplit = (split: number) => clamp(split, 0.35, 0.9);
const clampPlace = ({ x, y }: PetPalettePlace) => ({ x: clamp(x, 0, 0.95), y: clamp(y, 0, 0.95) });

const flags =
  (defaults: Flags) =>
  (stored: unknown): Flags => {
    const choices = isRecord(stored) ? Object.entries(stored) : [];
    return { ...defaults, ...Object.fromEntries(choices.map(([name, on]) => [name, on === true])) };
  };

const oneOf =
  <Value extends string>(...values: readonly [Value, ...Value[]]) =>
  (stored: unknown): Value =>
    values.find((value) => value === stored) ?? values[0];

const isOnUnlessOff = (stored: unknown) => stored !== false;

const KEPT = keptSettings({
  toolboxW: ['ui.archicad.toolboxW', width(TOOLBOX_W)],
  navigatorW: ['ui.archicad.navigatorW', width(NAVIGATOR_W)],
  navigatorSplit: [
    'ui.archicad.navigatorContentSplit',
    (stored) => (isNumber(stored) ? clampSplit(stored) : 0.9),
  ],
  propertiesOpen: [
    'ui.archicad.navigatorProperties',
    flags({ ProjectMap: true, PublicViewMap: true, LayoutBook: true, PublisherSets: false }),
  ],
  palettes: ['ui.archicad.palettes', flags({})],
  petPaletteAt: [
    'ui.archicad.petPalette',
    (stored) => {
      const { x, y } = isRecord(stored) ? stored : {};
      return isNumber(x) && isNumber(y) ? clampPlace({ x, y }) : { x: 0.62, y: 0.4 };
    },
  ],
  folded: ['ui.archicad.toolboxFolded', flags({})],
  mirrorSelection: ['ui.archicad.mirrorSelection', isOnUnlessOff],
  selectionMethod: ['ui.archicad.selectionMethod', oneOf('touch', 'inside', 'direction')],
  selectionShape: ['ui.archicad.selectionShape', oneOf('rectangle', 'polygon', 'rotatedRect')],
  quickSelection: ['ui.archicad.quickSelection', isOnUnlessOff],
  marqueeStories: ['ui.archicad.marqueeStories', oneOf('single', 'all')],
});

export type ArchicadPrefs = KeptValues<typeof KEPT>;

interface ArchicadUiPrefsState extends ArchicadPrefs {
  /** Loads the stored preferences. Only the first editor of a page has to read them. */
  hydrate(): Promise<void>;
  /**
   * Stores the values that are only kept in memory during a drag: the widths, the split and the position of
   * the pet palette.
   */
  persist(): void;
  setToolboxW(width: number): void;
  setNavigatorW(width: number): void;
  setNavigatorSplit(split: number): void;
  setPetPaletteAt(place: PetPalettePlace): void;
  toggleProperties(map: string): void;
  togglePalette(id: PaletteId): void;
  toggleFolded(group: string): void;
}

const prefs = createStore<ArchicadUiPrefsState>()((set, get) => {
  const flip = (name: 'propertiesOpen' | 'folded', entry: string) =>
    setArchicadPref(name, { ...get()[name], [entry]: !get()[name][entry] });
  const widthIn = ({ min, max }: PaletteWidth, width: number) => clamp(Math.round(width), min, max);
  let loading: Promise<void> | null = null;
  return {
    ...KEPT.defaults(),
    hydrate() {
      loading ??= KEPT.load().then(set, () => {
        loading = null;
      });
      return loading;
    },
    persist() {
      for (const name of ['petPaletteAt', 'toolboxW', 'navigatorW', 'navigatorSplit'] as const) {
        KEPT.save(name, get()[name]);
      }
    },
    setToolboxW: (width) => set({ toolboxW: widthIn(TOOLBOX_W, width) }),
    setNavigatorW: (width) => set({ navigatorW: widthIn(NAVIGATOR_W, width) }),
    setNavigatorSplit: (split) => set({ navigatorSplit: clampSplit(split) }),
    setPetPaletteAt: (place) => set({ petPaletteAt: clampPlace(place) }),
    toggleProperties: (map) => flip('propertiesOpen', map),
    togglePalette: (name) =>
      setArchicadPref('palettes', { ...get().palettes, [name]: !isPaletteShown(get().palettes, name) }),
    toggleFolded: (group) => flip('folded', group),
  };
});

/** The user's preferences for the Archicad editor, shared by all of its tabs. */
export const ArchicadUiPrefs: ReadonlyStore<ArchicadUiPrefsState> = prefs;

/** Whether a palette is shown, which is the default until the user hides it. */
export const isPaletteShown = (palettes: Flags, id: string): boolean => palettes[id] !== false;

/** Changes and stores a preference that has no action of its own. */
export function setArchicadPref<Name extends keyof ArchicadPrefs>(
  name: Name,
  value: ArchicadPrefs[Name],
): void {
  prefs.setState({ [name]: value });
  KEPT.save(name, value);
}

export function useArchicadUiPrefs<Value>(selector: (prefs: ArchicadUiPrefsState) => Value): Value {
  return useStore(ArchicadUiPrefs, selector);
}
