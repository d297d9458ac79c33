export interface ShotCanvas {
  readonly canvas: HTMLCanvasElement;
  readonly context: CanvasRenderingContext2D;
}

/**
 * Returns a canvas in main memory, so that its pixels can be read quickly. Throws an error with the message
 * `failure` if no canvas is available.
 */
export function shotCanvas(width: number, height: number, failure: string): ShotCanvas {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error(failure);
  return { canvas, context };
}
