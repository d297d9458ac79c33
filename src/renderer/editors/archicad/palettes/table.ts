import type { EditorPalette } from '../editorTypes';

/** The panels around the drawing, in the order in which they lie side by side. */
export const PALETTES: readonly EditorPalette[] = [];
