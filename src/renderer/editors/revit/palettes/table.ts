import type { RevitPalette } from '../editorTypes';
import { RevitProjectBrowser } from './browser/RevitProjectBrowser';
import { RevitProperties } from './RevitProperties';

/** Panels of the dock, from top to bottom. */
export const PALETTES: readonly RevitPalette[] = [
  { id: 'properties', title: 'Properties', Component: RevitProperties },
  { id: 'browser', title: 'Project Browser', Component: RevitProjectBrowser },
];
