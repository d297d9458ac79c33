// The library expects a window, which it uses to time its drawing.
Object.assign(globalThis, { window: globalThis });

/** Replaces the document in which the library creates canvases and stores the fonts of a file. */
export const ownerDocument = {
  fonts: (self as unknown as { readonly fonts: FontFaceSet }).fonts,
  createElement: () => new OffscreenCanvas(1, 1),
};

/**
 * Replaces the SVG filters with which the library draws soft masks, such as shadows, and adjusts colours.
 * Workers can't use SVG filters. Where there is "none", the library computes the pixels itself.
 */
export class NoFilters {
  addFilter = () => 'none';
  addAlphaFilter = () => 'none';
  addLuminosityFilter = () => 'none';
  addKnockoutFilter = () => 'none';
  addHCMFilter = () => 'none';
  destroy() {}
}
