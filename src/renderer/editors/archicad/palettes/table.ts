import { ToolboxPalette } from '../chrome/ToolboxPalette';
import type { EditorPalette } from '../editorTypes';

/** The panels around the drawing, in the order in which they lie side by side. */
export const PALETTES: readonly EditorPalette[] = [
  { id: 'toolbox', title: 'Toolbox', dock: 'left', Component: ToolboxPalette },
];
