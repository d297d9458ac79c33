import type { RhinoBar } from '../editorTypes';

/** What stands around the views, from the outside to the inside. */
export const BARS: readonly RhinoBar[] = [];
