import type { ComponentType } from 'react';

/*
 * What the signed-in window keeps a place for. While a feature is null or false, no menu offers it; it
 * comes in with its own component in place of the null here.
 */

export const ComputerUseBanner: ComponentType | null = null;

/** Mounted by the page's root. */
export const hasUpdateNotices: boolean = false;
