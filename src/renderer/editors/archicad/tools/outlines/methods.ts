/** Methods for drawing an area. The first one is the default. */
export const POLYGON_METHODS = [
  { id: 'polygon', label: 'Polygon' },
  { id: 'rectangle', label: 'Rectangle' },
  { id: 'rotatedRect', label: 'Rotated Rectangle' },
  { id: 'wand', label: 'Magic Wand' },
] as const;

export const POLYLINE_METHODS = POLYGON_METHODS.slice(0, 3);
