/** The size of a window in its own units: points on macOS, pixels on Windows. */
export interface FrameSize {
  readonly width: number;
  readonly height: number;
}

export function sizeOf({ width, height }: FrameSize): FrameSize {
  return { width: Math.round(width), height: Math.round(height) };
}
