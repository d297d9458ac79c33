/** Size of a window: in points on macOS, in pixels on Windows. */
export interface FrameSize {
  readonly width: number;
  readonly height: number;
}

export function sizeOf({ width, height }: FrameSize): FrameSize {
  return { width: Math.round(width), height: Math.round(height) };
}
