import { circle, fullHead, head, icon, rect } from './drawIcon';

/**
 * Icons for the Info Box of texts, labels and dimensions. Icons with a size of 26 px are choices; the others
 * are shown beside fields.
 */

export const BoldIcon = icon({ bold: 'M7 4h4a3 3 0 0 1 0 6h-4zM7 10h5a3.2 3.2 0 0 1 0 6.5h-5z' }, 26);
export const ItalicIcon = icon({ heavy: 'M9 4h6M5 16h6M12 4l-4 12' }, 26);
export const UnderlineIcon = icon({ heavy: 'M6 3.5v6a4 4 0 0 0 8 0v-6', line: 'M4.5 17h11' }, 26);
export const StrikethroughIcon = icon(
  { heavy: 'M14 6c-1-3-8-3-8 .5 0 2 2 2.7 4 3.2M6 14c1 3 8.5 3 8.5-.7 0-1.3-.7-2-1.7-2.6', line: 'M3 10h14' },
  26,
);

const lines = (starts: readonly number[], ends: readonly number[]) =>
  icon({ heavy: starts.map((from, at) => `M${from} ${4.5 + at * 3.7}H${ends[at]}`).join('') }, 26);
export const AlignLeftIcon = lines([3, 3, 3, 3], [17, 11, 15, 9]);
export const AlignCenterIcon = lines([3, 6, 4.5, 7], [17, 14, 15.5, 13]);
export const AlignRightIcon = lines([3, 9, 5, 11], [17, 17, 17, 17]);
export const JustifiedIcon = lines([3, 3, 3, 3], [17, 17, 17, 17]);

export const FontSizeIcon = icon(
  {
    heavy: 'M2 16l4-11 4 11M3.5 12h5',
    line: `M15 5v11${head(15, 5, 'up', 2.5)}${head(15, 16, 'down', 2.5)}`,
  },
  20,
);
export const RotationIcon = icon(
  { heavy: 'M3 16h14M3 16l11-10', line: `M11.5 16a8.5 8.5 0 0 0-2.2-5.7${head(9.3, 10.3, 225, 2.5)}` },
  20,
);
export const ContourIcon = icon({ heavy: 'M7 14l3-8 3 8M8 11.5h4', line: rect(3.5, 3.5, 13, 13) }, 26);

// Labels

const POINTED = fullHead(3.5, 16.5, 125, 4);
export const AssociativeLabelIcon = icon(
  {
    tint: rect(1.5, 12.5, 8, 6),
    faint: rect(1.5, 12.5, 8, 6),
    line: 'M5 15l4-9h8',
    solid: fullHead(4.5, 16, 115, 4),
  },
  26,
);
export const IndependentLabelIcon = icon({ line: 'M4 15.5l5-9h8', solid: POINTED }, 26);
export const OneClickIcon = icon({ line: 'M4 15.5l5-9h8', blueDots: 'M4 15.5h0' }, 26);
export const ByNodesIcon = icon({ line: 'M4 15.5l5-9h8', blueDots: 'M4 15.5h0M9 6.5h0M17 6.5h0' }, 26);

// Dimensions

const ENDS = 'M3.5 6v10M16.5 6v10';
const tick = (x: number, y: number) => `M${x - 1.5} ${y + 1.5}l3-3`;
export const LinearDimensionIcon = icon(
  { line: `${ENDS}M10 6v10M2 12.5h16`, heavy: `${tick(3.5, 12.5)}${tick(10, 12.5)}${tick(16.5, 12.5)}` },
  26,
);
export const CumulativeDimensionIcon = icon(
  {
    line: `${ENDS}M10 6v10M3.5 12.5h14.5`,
    solid: `${fullHead(10, 12.5, 'right', 3.5)}${fullHead(16.5, 12.5, 'right', 3.5)}`,
    dots: 'M3.5 12.5h0',
  },
  26,
);
export const BaselineDimensionIcon = icon(
  {
    line: 'M3.5 4v13M10 8v3M16.5 4v12M3.5 9.5h6.5M3.5 14.5h13',
    heavy: `${tick(10, 9.5)}${tick(16.5, 14.5)}`,
  },
  26,
);
export const ElevationDimensionIcon = icon(
  {
    line: 'M3 16h14M3 6h6',
    solid: `${fullHead(7, 15.5, 'down', 4)}${fullHead(13, 5.5, 'down', 4)}`,
    faint: 'M11 6h6',
  },
  26,
);

const writing = (y: number) => `M7 ${y}h6`;
export const TextAboveIcon = icon({ line: 'M2.5 13.5h15', heavy: writing(9) }, 26);
export const TextInIcon = icon({ line: 'M2.5 10.5h3M14.5 10.5h3', heavy: writing(10.5) }, 26);
export const TextBelowIcon = icon({ line: 'M2.5 7.5h15', heavy: writing(12) }, 26);
export const TextAsideIcon = icon({ line: 'M2.5 13.5h6l3-5h6', heavy: 'M12 5.5h5' }, 26);

export const HorizontalDimensionIcon = icon(
  {
    line: 'M3.5 13v-9M16.5 8v-4M2 5.5h16',
    heavy: `${tick(3.5, 5.5)}${tick(16.5, 5.5)}`,
    faint: 'M3.5 16l13-6',
  },
  26,
);
export const ArcDimensionIcon = icon(
  { line: 'M3 12a9.5 9.5 0 0 1 14 0', heavy: `${tick(3, 12)}${tick(17, 12)}`, faint: 'M5 16a7 7 0 0 1 10 0' },
  26,
);
export const PointDimensionIcon = icon({ line: 'M10 4v12M4 10h12', faint: circle(10, 10, 4) }, 26);

export const SmallAngleIcon = icon({ heavy: 'M3 16h14M3 16l9-11', line: 'M11 16a8 8 0 0 0-3-6.2' }, 26);
export const LargeAngleIcon = icon(
  { heavy: 'M8 10h9M8 10l6-7.5', line: 'M12.5 10a4.6 4.6 0 1 1-1.7-3.5' },
  26,
);
export const RadiusIcon = icon({ line: circle(9, 11, 6.5), heavy: 'M9 11l4.5-4.5', dots: 'M9 11h0' }, 26);
export const DiameterIcon = icon({ line: circle(10, 10, 6.5), heavy: 'M5.5 14.5l9-9' }, 26);
export const PointerStraightIcon = icon({ line: 'M3 16l12-11', solid: fullHead(3, 16, 137, 4) }, 26);
export const PointerBentIcon = icon({ line: 'M3 16l7-9h7', solid: fullHead(3, 16, 128, 4) }, 26);
export const PointerFramedIcon = icon(
  { line: `M3 16l6-6${rect(9, 5, 8, 5)}`, solid: fullHead(3, 16, 135, 4) },
  26,
);
export const MarkerSizeIcon = icon(
  {
    heavy: 'M4 12l5-5',
    line: 'M1.5 9.5h10M6.5 4v11',
    faint: `M15 6v7${head(15, 6, 'up', 2)}${head(15, 13, 'down', 2)}`,
  },
  20,
);
export const WitnessFormIcon = icon({ heavy: 'M6 6v11', line: 'M2.5 9.5h15M14 6v7' }, 20);
