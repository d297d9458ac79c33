// The library expects a window, which it uses to time its drawing.
Object.assign(globalThis, { window: globalThis });

const requestFrame = globalThis.requestAnimationFrame.bind(globalThis);
const cancelFrame = globalThis.cancelAnimationFrame.bind(globalThis);
/** Number of actions that must not wait for animation frames. */
let timedActions = 0;

Object.assign(globalThis, {
  // Timers have negative ids, so that they can be told from animation frames.
  requestAnimationFrame: (callback: FrameRequestCallback): number =>
    timedActions > 0 ? -setTimeout(() => callback(performance.now())) : requestFrame(callback),
  cancelAnimationFrame: (id: number) => (id < 0 ? clearTimeout(-id) : cancelFrame(id)),
});

/** Runs an action with timers in place of animation frames, which a minimised window doesn't have. */
export async function withoutAnimationFrames<Value>(action: () => Promise<Value>): Promise<Value> {
  timedActions += 1;
  try {
    return await action();
  } finally {
    timedActions -= 1;
  }
}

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
