const PRESETS = [0.5, 0.67, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 2];
/** Two zoom factors that differ by less than this count as equal. */
const SAME = 0.001;

/** Returns the next larger preset, or the same zoom if there is none. */
export function nextZoom(zoom: number): number {
  return PRESETS.find((preset) => preset > zoom + SAME) ?? zoom;
}

export function previousZoom(zoom: number): number {
  return PRESETS.findLast((preset) => preset < zoom - SAME) ?? zoom;
}
