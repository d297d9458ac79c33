type Point = readonly [x: number, y: number];

export const MARK_VIEW_BOX = '198 160 400 400';

/** Outlines of the two beams that form the logo. */
export const MARK_INK: readonly (readonly Point[])[] = [
  [
    [222.627, 535.004],
    [222.627, 475],
    [409, 184.31],
    [447, 184.31],
    [447, 244],
    [261, 535.004],
  ],
  [
    [370.5, 395.7],
    [405.4, 341.1],
    [573.849, 490.5],
    [573.849, 535.004],
    [527.6, 535.004],
  ],
];

/**
 * Width of the strokes that reveal the logo while it is drawn. Every part of the logo must be below one of
 * them.
 */
export const MARK_STROKE_WIDTH = 68;
export const MARK_MAIN_STROKE: readonly Point[] = [
  [186, 519],
  [232, 520],
  [418, 230],
  [423, 205],
];
export const MARK_LEG_STROKE: readonly Point[] = [
  [365, 348],
  [551, 513],
];

export const pathOf = (points: readonly Point[]) => `M${points.map((point) => point.join(' ')).join('L')}`;
