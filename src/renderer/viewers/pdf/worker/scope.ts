// The library is made for pages and times its drawing by their window.
Object.assign(globalThis, { window: globalThis });

/** Where it makes its canvases and keeps the fonts of a file. */
export const ownerDocument = {
  fonts: (self as unknown as { readonly fonts: FontFaceSet }).fonts,
  createElement: () => new OffscreenCanvas(1, 1),
};
