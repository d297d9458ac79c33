// The library expects a window, which it uses to time its drawing.
Object.assign(globalThis, { window: globalThis });

/** Replaces the document in which the library creates canvases and stores the fonts of a file. */
export const ownerDocument = {
  fonts: (self as unknown as { readonly fonts: FontFaceSet }).fonts,
  createElement: () => new OffscreenCanvas(1, 1),
};
