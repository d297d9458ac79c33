export interface ShotCanvas {
  readonly canvas: HTMLCanvasElement;
  readonly context: CanvasRenderingContext2D;
}

/** Kept in plain memory, where its pixels can be read at once. Throws the failure when there is none to be had. */
export function shotCanvas(width: number, height: number, failure: string): ShotCanvas {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error(failure);
  return { canvas, context };
}
