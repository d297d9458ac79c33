import type { RevitOverlay } from '../editorTypes';

/** All that can open over the view. */
export const OVERLAYS: readonly RevitOverlay[] = [];
