import { circle, hatchOf, head, icon, plus, rect } from './drawIcon';

/** Icons for the Quick Options bar: settings of Archicad's window and navigation in the drawing. */

const LENS = `${circle(7, 7, 5)}M10.7 10.7l4 4`;
const CUBE = 'M2.5 5.5l6-3 6 3v6.5l-6 3-6-3zM2.5 5.5l6 3 6-3M8.5 8.5v6.5';

export const ScaleIcon = icon(
  {
    line: `${rect(1.5, 8.5, 16, 3)}M9.5 8.5v3M5.5 6.5v-2M9.5 6.5v-2M13.5 6.5v-2`,
    solid: `${rect(1.5, 8.5, 4, 3)}${rect(9.5, 8.5, 4, 3)}`,
  },
  19,
);
export const LayerCombinationIcon = icon(
  {
    tint: 'M8.5 2l6.5 3.5-6.5 3.5-6.5-3.5z',
    line: 'M8.5 2l6.5 3.5-6.5 3.5-6.5-3.5zM2 8.5l6.5 3.5 6.5-3.5M2 11.5l6.5 3.5 6.5-3.5',
  },
  17,
);
export const StructureIcon = icon(
  {
    tint: rect(5.5, 2.5, 6, 12),
    hatch: hatchOf(4, 1.5, 9, 14),
    line: 'M5.5 2.5v12M11.5 2.5v12',
    faint: 'M2.5 2.5v12M14.5 2.5v12',
  },
  17,
);
export const PenSetIcon = icon(
  {
    line: 'M2.5 14.5l1-3.5 8.5-8.5 2.5 2.5-8.5 8.5zM10.5 4l2.5 2.5',
    tint: 'M3.5 11l8.5-8.5 2.5 2.5-8.5 8.5z',
    heavy: 'M9.5 14.5h5',
  },
  17,
);
export const ModelViewIcon = icon({ tint: 'M2.5 5.5l6 3v6.5l-6-3z', line: CUBE }, 17);
export const OverrideIcon = icon(
  { tint: rect(2.5, 2.5, 10, 4), line: `${rect(2.5, 2.5, 10, 4)}M12.5 4.5h2v4h-7v2`, heavy: 'M7.5 10.5v4' },
  17,
);
export const RenovationIcon = icon(
  {
    tint: 'M8.5 3l-5 4v7.5h5z',
    line: 'M8.5 14.5h-5v-7.5M2 8.5l6.5-5.5',
    dashed: 'M8.5 3l6.5 5.5M13.5 7v7.5h-5',
  },
  17,
);
export const DesignOptionIcon = icon(
  {
    tint: rect(10.5, 2.5, 4, 4),
    line: `${rect(10.5, 2.5, 4, 4)}${rect(10.5, 10.5, 4, 4)}M5 8.5h2.5M10.5 4.5h-3v8h3`,
    dots: 'M3.5 8.5h0',
  },
  17,
);

export const PreviousZoomIcon = icon({ line: LENS, heavy: `M9.5 7h-4${head(4.7, 7, 'left')}` }, 17);
export const NextZoomIcon = icon({ line: LENS, heavy: `M4.5 7h4${head(9.3, 7, 'right')}` }, 17);
export const ZoomInIcon = icon({ line: LENS, heavy: plus(7, 7) }, 17);
export const OrbitIcon = icon(
  {
    tint: circle(8.5, 8.5, 3),
    line: `${circle(8.5, 8.5, 3)}M5 10.5c-2.5-.8-3.5-1.5-3.5-2.5 0-1.7 3-3 7-3s7 1.3 7 3-2.5 2.8-5.5 3.2${head(9.5, 11.3, 'left', 2.5)}`,
  },
  17,
);
export const ExploreIcon = icon(
  {
    solid: circle(9, 3, 1.3),
    line: 'M9 5.5l-1 4.5 2.5 2 .5 3M8 10l-1 2.5-2.5 2.5M8.7 6.5l-2.7 1.5v2.5M9 6.5l1.5 2 2.5.5',
  },
  17,
);
export const PreviousLayoutIcon = icon({ heavy: 'M6.5 2l-3 3l3 3' }, 10);
export const NextLayoutIcon = icon({ heavy: 'M3.5 2l3 3l-3 3' }, 10);
