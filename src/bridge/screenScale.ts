/** Zoom levels of browsers. */
const ZOOMS = [0.25, 1 / 3, 0.5, 2 / 3, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5];

/**
 * Returns the number of device pixels per point of the screen. `devicePixelRatio` also includes the zoom of
 * the page, which is removed here.
 */
export function screenScale(pixelRatio: number, outerWidth: number, innerWidth: number): number {
  // Estimated zoom. The window frame makes it slightly too large.
  const seen = outerWidth / innerWidth;
  const distance = (zoom: number) => Math.abs(Math.log(zoom / seen));
  const zoom = ZOOMS.reduce((best, next) => (distance(next) < distance(best) ? next : best), 1);
  return Math.round((pixelRatio / zoom) * 1000) / 1000;
}
