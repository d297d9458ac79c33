const PRESETS = [0.5, 0.67, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 2];
/** Two zooms nearer than this read the same. */
const SAME = 0.001;

/** The preset next to a zoom; the same zoom where there is none. */
export function nextZoom(zoom: number): number {
  return PRESETS.find((preset) => preset > zoom + SAME) ?? zoom;
}

export function previousZoom(zoom: number): number {
  return PRESETS.findLast((preset) => preset < zoom - SAME) ?? zoom;
}
