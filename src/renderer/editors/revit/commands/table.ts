import type { RibbonTab } from '../editorTypes';

/** The ribbon, from left to right. */
export const revitRibbonTabs: readonly RibbonTab[] = [];
