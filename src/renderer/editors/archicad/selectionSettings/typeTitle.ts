const TITLES: Readonly<Record<string, string>> = {
  Hatch: 'Fill',
  PolyLine: 'Polyline',
  LevelDimension: 'Level Dimension',
  RadialDimension: 'Radial Dimension',
  AngleDimension: 'Angle Dimension',
};

/** Returns the full name of an element type, for places with enough space. */
export const typeTitle = (type: string): string => TITLES[type] ?? type;
