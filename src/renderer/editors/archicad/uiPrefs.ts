import { createStore } from 'zustand/vanilla';
import { isRecord } from '../../../shared/isRecord';
import { type KeptValues, keptSettings } from '../../app/settings/keptSettings';

type Flags = Readonly<Record<string, boolean>>;

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** A width of earlier versions stands for no choice. */
const width = (min: number, max: number, otherwise: number, former: number) => (stored: unknown) =>
  isNumber(stored) && stored !== former ? clamp(stored, min, max) : otherwise;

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
  toolboxW: ['ui.archicad.toolboxW', width(95, 320, 214, 92)],
  navigatorW: ['ui.archicad.navigatorW', width(214, 514, 316, 260)],
  navigatorSplit: [
    'ui.archicad.navigatorContentSplit',
    (stored) => (isNumber(stored) ? clamp(stored, 0.35, 0.9) : 0.9),
  ],
  propertiesOpen: [
    'ui.archicad.navigatorProperties',
    flags({ ProjectMap: true, PublicViewMap: true, LayoutBook: true, PublisherSets: false }),
  ],
  palettes: [
    'ui.archicad.palettes',
    flags({ toolbox: true, infoBox: true, navigator: true, quickOptions: true }),
  ],
  /** As parts of the drawing area. */
  petPaletteAt: [
    'ui.archicad.petPalette',
    (stored) => {
      const { x, y } = isRecord(stored) ? stored : {};
      return isNumber(x) && isNumber(y)
        ? { x: clamp(x, 0, 0.95), y: clamp(y, 0, 0.95) }
        : { x: 0.62, y: 0.4 };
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

/** How people have set up the Archicad editor; all of its tabs share it. */
export const ArchicadUiPrefs = createStore<ArchicadPrefs>()(() => KEPT.defaults());

let loaded: Promise<void> | null = null;

/** With the first editor of a page. */
export function loadArchicadPrefs(): Promise<void> {
  loaded ??= KEPT.load().then(
    (kept) => ArchicadUiPrefs.setState(kept),
    () => {
      loaded = null;
    },
  );
  return loaded;
}

/** While something is dragged, keep it to `setState`, and store it here once it is let go. */
export function setArchicadPref<Name extends keyof ArchicadPrefs>(
  name: Name,
  value: ArchicadPrefs[Name],
): void {
  ArchicadUiPrefs.setState({ [name]: value });
  KEPT.save(name, value);
}
