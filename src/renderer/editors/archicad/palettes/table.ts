import type { EditorPalette } from '../editorTypes';
import { InfoBox } from './infoBox/InfoBox';
import { FoldedNavigator } from './navigator/FoldedNavigator';
import { NavigatorPalette } from './navigator/NavigatorPalette';
import { QuickOptionsBar } from './quickOptions/QuickOptionsBar';
import { ToolboxPalette } from './ToolboxPalette';

const paletteList = <const Id extends string>(palettes: readonly EditorPalette<Id>[]) => palettes;

/** The palettes around the drawing, in the order of the Window menu. */
export const PALETTES = paletteList([
  { id: 'toolbox', title: 'Toolbox', dock: 'left', Component: ToolboxPalette },
  { id: 'infoBox', title: 'Info Box', dock: 'top', Component: InfoBox },
  {
    id: 'navigator',
    title: 'Navigator',
    dock: 'right',
    Component: NavigatorPalette,
    Folded: FoldedNavigator,
  },
  { id: 'quickOptions', title: 'Quick Options', dock: 'bottom', Component: QuickOptionsBar },
]);

export type PaletteId = (typeof PALETTES)[number]['id'];
