/** Types that Archicad's users know by another name than its API. */
const TITLES: Readonly<Record<string, string>> = {
  Hatch: 'Fill',
  PolyLine: 'Polyline',
  LinearDimension: 'Dimension',
};

/** Returns the name of an element type as users know it, such as "Curtain Wall". */
export const typeTitle = (type: string): string => TITLES[type] ?? type.replace(/([a-z])([A-Z])/g, '$1 $2');
