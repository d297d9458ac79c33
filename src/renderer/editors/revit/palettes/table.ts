import type { RevitPalette } from '../editorTypes';

/** The panels of the dock, from top to bottom. */
export const PALETTES: readonly RevitPalette[] = [];
