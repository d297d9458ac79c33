import type { RevitPalette } from '../editorTypes';
import { RevitProperties } from './RevitProperties';

/** The panels of the dock, from top to bottom. */
export const PALETTES: readonly RevitPalette[] = [
  { id: 'properties', title: 'Properties', Component: RevitProperties },
];
