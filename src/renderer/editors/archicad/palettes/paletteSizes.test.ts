import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { fitPaletteWidths, toolboxGrid } from './paletteSizes';

let core: FakeDolva;
beforeEach(() => {
  core = fakeDolva();
  globalThis.dolva = core.api;
  vi.resetModules();
});

/** Returns the preferences as in a newly opened page. */
const freshPrefs = async () => (await import('../uiPrefs')).ArchicadUiPrefs;

test.each([
  { row: 0, toolbox: 214, navigator: 316, fitted: [214, 316, false] },
  { row: 1010, toolbox: 214, navigator: 316, fitted: [214, 316, false] },
  { row: 850, toolbox: 214, navigator: 316, fitted: [95, 275, false] },
  // If both palettes have their minimum width and the drawing is still too small, the Navigator collapses
  // first.
  { row: 700, toolbox: 214, navigator: 316, fitted: [95, 34, true] },
  { row: 420, toolbox: 214, navigator: 316, fitted: [42, 34, true] },
  { row: 650, toolbox: 214, navigator: 0, fitted: [95, 0, false] },
  { row: 420, toolbox: 0, navigator: 316, fitted: [0, 34, true] },
])(
  'in a row of $row px, palettes of $toolbox and $navigator px are fitted to $fitted',
  ({ row, toolbox, navigator, fitted }) => {
    expect(Object.values(fitPaletteWidths(row, toolbox, navigator))).toEqual(fitted);
  },
);

test('a narrow Toolbox shows one column, and an even narrower one only icons', () => {
  expect([210, 209, 107, 106, 42].map(toolboxGrid)).toEqual([
    { named: true, columns: 2 },
    { named: true, columns: 1 },
    { named: true, columns: 1 },
    { named: false, columns: 2 },
    { named: false, columns: 1 },
  ]);
});

test('invalid stored preferences are replaced by valid values', async () => {
  const stored = {
    'ui.archicad.toolboxW': 92,
    'ui.archicad.navigatorW': 261,
    'ui.archicad.navigatorContentSplit': 4,
    'ui.archicad.palettes': { navigator: false },
    'ui.archicad.petPalette': { x: 'left', y: 0 },
    'ui.archicad.selectionShape': 'star',
    'ui.archicad.quickSelection': false,
  };
  for (const [key, value] of Object.entries(stored)) await dolva.store.set(key, value);
  const prefs = await freshPrefs();
  await prefs.getState().hydrate();
  expect(prefs.getState()).toMatchObject({
    toolboxW: 214,
    navigatorW: 261,
    navigatorSplit: 0.9,
    palettes: { navigator: false },
    petPaletteAt: { x: 0.62, y: 0.4 },
    selectionShape: 'rectangle',
    quickSelection: false,
    mirrorSelection: true,
  });
});

test('the width of a palette is stored at the end of the drag, and never below the minimum', async () => {
  const { setToolboxW, persist, togglePalette } = (await freshPrefs()).getState();
  setToolboxW(120);
  setToolboxW(40.4);
  expect(core.calls).toEqual([]);
  persist();
  expect(await dolva.store.get('ui.archicad.toolboxW')).toBe(95);
  togglePalette('navigator');
  expect(await dolva.store.get('ui.archicad.palettes')).toEqual({ navigator: false });
});
