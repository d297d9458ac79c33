import { MenuBar } from '../chrome/MenuBar';
import { QuickOptionsBar } from '../chrome/quickOptions/QuickOptionsBar';
import { StandardToolbar } from '../chrome/StandardToolbar';
import { ToolboxPalette } from '../chrome/ToolboxPalette';
import type { EditorPalette } from '../editorTypes';
import { InfoBox } from '../infoBox/InfoBox';
import { FoldedNavigator } from '../navigator/FoldedNavigator';
import { NavigatorPalette } from '../navigator/NavigatorPalette';

/** The panels around the drawing, in the order in which they lie side by side. */
export const PALETTES: readonly EditorPalette[] = [
  { id: 'toolbox', title: 'Toolbox', dock: 'left', Component: ToolboxPalette },
  { id: 'menuBar', title: 'Menus', dock: 'top', Component: MenuBar },
  { id: 'standardToolbar', title: 'Standard Toolbar', dock: 'top', Component: StandardToolbar },
  { id: 'infoBox', title: 'Info Box', dock: 'top', Component: InfoBox },
  { id: 'quickOptions', title: 'Quick Options', dock: 'bottom', Component: QuickOptionsBar },
  {
    id: 'navigator',
    title: 'Navigator',
    dock: 'right',
    Component: NavigatorPalette,
    Folded: FoldedNavigator,
  },
];
