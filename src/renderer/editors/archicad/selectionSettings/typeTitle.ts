const TITLES: Readonly<Record<string, string>> = {
  Hatch: 'Fill',
  PolyLine: 'Polyline',
  LevelDimension: 'Level Dimension',
  RadialDimension: 'Radial Dimension',
  AngleDimension: 'Angle Dimension',
};

/** In full, where there is room for it. */
export const typeTitle = (type: string): string => TITLES[type] ?? type;
