import { circle, fullHead, hatchOf, head, icon, rect } from './drawIcon';

/** Icons for the Info Box: selection and drawing methods, and icons beside groups of fields. */

/** Returns a mouse pointer with its tip at the point. */
const pointer = (x: number, y: number) => `M${x} ${y}v7l2-1.7h3.2z`;
/** Returns a dimension line with an arrow at both ends. */
const upAndDown = (x: number, top: number, bottom: number) =>
  `M${x} ${top}V${bottom}${head(x, top, 'up', 2.5)}${head(x, bottom, 'down', 2.5)}`;
const leftAndRight = (y: number, left: number, right: number) =>
  `M${left} ${y}H${right}${head(left, y, 'left', 2.5)}${head(right, y, 'right', 2.5)}`;

export const PartialElementsIcon = icon(
  { area: rect(1.5, 1.5, 9, 10), tint: rect(6.5, 5.5, 9, 9), heavy: rect(6.5, 5.5, 9, 9) },
  17,
);
export const EntireElementsIcon = icon(
  { axis: rect(1.5, 1.5, 14, 14), tint: rect(4.5, 4.5, 8, 8), heavy: rect(4.5, 4.5, 8, 8) },
  17,
);
export const DirectionDependentIcon = icon(
  {
    area: 'M1.5 6.5v-5h14v5',
    line: leftAndRight(12.5, 1.5, 15.5),
    tint: rect(5.5, 4.5, 6, 4),
    heavy: rect(5.5, 4.5, 6, 4),
  },
  17,
);
export const PolygonAreaIcon = icon(
  { area: 'M9 13.5l-6.5-1.5 1-8.5 7-1.5 5.5 5.5', solid: pointer(11, 9.5) },
  19,
);
export const RectangleAreaIcon = icon({ area: 'M9 13.5h-6.5v-11h13v6', solid: pointer(11, 9.5) }, 19);
export const RotatedAreaIcon = icon({ area: 'M7.5 14l-6-5 6.5-7.5 8 6', solid: pointer(11, 9.5) }, 19);
const PLANE = (y: number) => `M2 ${y}l5.5-3h8.5l-5.5 3z`;
export const SingleStoryIcon = icon(
  { faint: `${PLANE(6)}${PLANE(15)}`, tint: PLANE(10.5), heavy: PLANE(10.5) },
  18,
);
export const AllStoriesIcon = icon(
  { tint: `${PLANE(6)}${PLANE(10.5)}${PLANE(15)}`, line: `${PLANE(6)}${PLANE(10.5)}${PLANE(15)}` },
  18,
);
export const QuickSelectionIcon = icon(
  { solid: pointer(7, 6), line: 'M4.5 1v2.5M1 4.5h2.5M2 2l1.7 1.7M7 2l-1 1' },
  15,
);
export const LayerFieldIcon = icon(
  { tint: 'M8 3l6 3-6 3-6-3z', line: 'M8 3l6 3-6 3-6-3zM2 9.5l6 3 6-3' },
  16,
);
export const ReferenceLineIcon = icon({
  hatch: hatchOf(2, 5, 16, 10),
  line: 'M2.5 6.5h15M2.5 13.5h15',
  blue: 'M2.5 13.5h15',
});

// Drawing methods: walls are shown by two lines, slabs with a tint, fills with a hatch.

const NODES = 'M3 16h0M17 4h0';
export const StraightWallIcon = icon(
  { tint: 'M2 14.5l13-11 2.5 3-13 11z', line: 'M2 14.5l13-11 2.5 3-13 11z' },
  26,
);
export const ArcWallIcon = icon(
  {
    tint: 'M2 16.5a14 14 0 0 1 14-14v4a10 10 0 0 0-10 10z',
    line: 'M2 16.5a14 14 0 0 1 14-14v4a10 10 0 0 0-10 10z',
  },
  26,
);
export const RectangleWallIcon = icon(
  {
    tint: `${rect(2, 3.5, 16, 13)}${rect(5, 6.5, 10, 7)}`,
    line: `${rect(2, 3.5, 16, 13)}${rect(5, 6.5, 10, 7)}`,
  },
  26,
);
const TURNED = 'M1.5 11l9-9 8 7-9 9z';
const TURNED_INNER = 'M5.5 11l5-5 4 3.2-5 5z';
export const RotatedWallIcon = icon(
  { tint: `${TURNED}${TURNED_INNER}`, line: `${TURNED}${TURNED_INNER}` },
  26,
);
const POLYGON = 'M2.5 15.5l1.5-11 8-2 6 6.5-2.5 8.5z';
export const PolygonSlabIcon = icon({ tint: POLYGON, line: POLYGON }, 26);
export const RectangleSlabIcon = icon({ tint: rect(2.5, 4, 15, 12), line: rect(2.5, 4, 15, 12) }, 26);
export const RotatedSlabIcon = icon({ tint: TURNED, line: TURNED }, 26);
export const PolygonFillIcon = icon({ hatch: hatchOf(4, 4, 11, 13), line: POLYGON }, 26);
export const RectangleFillIcon = icon({ hatch: hatchOf(2.5, 4, 15, 12), line: rect(2.5, 4, 15, 12) }, 26);
export const RotatedFillIcon = icon({ hatch: 'M5 11l5-5M7.5 13.5l6.5-6.5', line: TURNED }, 26);
export const MagicWandIcon = icon(
  {
    heavy: 'M3.5 16.5l7.5-7.5',
    line: 'M13 2.5v3M16.5 3.5l-2 2M18 7.5h-3M9.5 3.5l2 2M16.5 11l-2-2',
    faint: rect(2.5, 2.5, 15, 15),
  },
  26,
);
export const CaptureAreaIcon = icon(
  { area: rect(2.5, 3.5, 15, 13), tint: 'M6 13.5v-4l4-3 4 3v4z', line: 'M6 13.5v-4l4-3 4 3v4z' },
  26,
);
export const SingleLineIcon = icon({ line: 'M3 16l14-12', dots: NODES }, 26);
export const ChainedLineIcon = icon({ line: 'M3 16l3-10 6 7 5-9', dots: `${NODES}M6 6h0M12 13h0` }, 26);
export const RectangleLineIcon = icon({ line: rect(3, 4.5, 14, 11), dots: 'M3 15.5h0M17 4.5h0' }, 26);
export const RotatedLineIcon = icon({ line: TURNED, dots: 'M1.5 11h0M10.5 2h0M18.5 9h0' }, 26);
export const EllipseIcon = icon(
  { line: 'M2 10a8 5 0 1 1 16 0a8 5 0 1 1-16 0z', dots: 'M10 10h0M18 10h0M10 5h0' },
  26,
);

const side = (outer: number, core: boolean) =>
  icon({
    tint: rect(2.5, 8, 15, 4),
    faint: 'M2.5 5.5h15M2.5 14.5h15',
    line: core ? '' : 'M2.5 8h15M2.5 12h15',
    blue: `M2.5 ${outer}h15`,
    blueDots: `M10 ${outer}h0`,
  });
export const SlabTopIcon = side(5.5, false);
export const SlabBottomIcon = side(14.5, false);
export const SlabCoreTopIcon = side(8, true);
export const SlabCoreBottomIcon = side(12, true);

// Icons beside groups of fields

export const WallStructureIcon = icon(
  {
    tint: rect(6.5, 2.5, 5, 13),
    hatch: hatchOf(5, 1, 8, 16),
    line: 'M3.5 2.5v13M6.5 2.5v13M11.5 2.5v13M14.5 2.5v13',
  },
  18,
);
export const SlabStructureIcon = icon(
  {
    tint: rect(2.5, 6.5, 13, 5),
    hatch: hatchOf(1, 5, 16, 8),
    line: 'M2.5 3.5h13M2.5 6.5h13M2.5 11.5h13M2.5 14.5h13',
  },
  18,
);
export const PlanAndSectionIcon = icon(
  {
    line: 'M2.5 2.5h13M2.5 6.5h13',
    tint: rect(6.5, 9.5, 5, 6),
    heavy: 'M6.5 15.5v-6h5v6',
    faint: 'M2.5 15.5h13',
  },
  18,
);
export const WallHeightsIcon = icon(
  {
    tint: rect(9.5, 3.5, 5, 13),
    heavy: rect(9.5, 3.5, 5, 13),
    line: upAndDown(5, 4, 16),
    faint: 'M3 3.5h4M3 16.5h4M14.5 16.5h3.5',
  },
  29,
);
export const SlabHeightsIcon = icon(
  {
    tint: rect(8.5, 6.5, 9, 4),
    heavy: rect(8.5, 6.5, 9, 4),
    line: upAndDown(5, 7, 16),
    faint: 'M2.5 16.5h15M3 6.5h4',
  },
  29,
);
export const TopLinkIcon = icon(
  { tint: rect(7.5, 5.5, 5, 11), line: rect(7.5, 5.5, 5, 11), blue: `M2.5 3.5h15`, dots: 'M10 3.5h0' },
  24,
);
export const HomeStoryIcon = icon(
  {
    faint: 'M2.5 4.5h15',
    tint: rect(7.5, 4.5, 5, 11),
    line: 'M7.5 15.5v-11M12.5 15.5v-11',
    blue: 'M2.5 15.5h15',
  },
  24,
);

const WALL_ENDS = 'M1.5 8.5h5v6h-5M21.5 8.5h-5v6h5';
const anchor = (x: number) =>
  icon({ line: `${WALL_ENDS}M6.5 11.5h10`, blueDots: `M${x} 11.5h0`, blue: `M${x} 4.5v14` }, 23);
export const AnchorLeftIcon = anchor(6.5);
export const AnchorCenterIcon = anchor(11.5);
export const AnchorRightIcon = anchor(16.5);
export const OpeningSizeIcon = icon(
  {
    tint: rect(7, 2.5, 10, 11),
    heavy: rect(7, 2.5, 10, 11),
    line: `${upAndDown(3.5, 3, 13)}${leftAndRight(16.5, 7.5, 16.5)}`,
  },
  38,
);
export const SillHeightIcon = icon(
  { tint: rect(7, 2.5, 9, 7), heavy: rect(7, 2.5, 9, 7), line: upAndDown(11.5, 10.5, 16), faint: 'M3 17h14' },
  34,
);
export const RevealDepthIcon = icon(
  {
    tint: 'M2.5 4.5h5v12h-5z',
    line: 'M2.5 4.5h5v12h-5M7.5 14.5h10M7.5 16.5h10',
    heavy: upAndDown(12.5, 5, 13),
    faint: 'M7.5 4h10',
  },
  35,
);
export const FlipOpeningIcon = icon(
  {
    line: 'M4.5 10v-7a7 7 0 0 1 7 7',
    dashed: 'M4.5 10v7a7 7 0 0 0 7-7',
    heavy: 'M1.5 10h3M11.5 10h3',
    blue: upAndDown(17, 6, 14),
  },
  33,
);
export const MarkerIcon = icon({ line: `${circle(10, 7.5, 4.5)}M10 12v5.5M5.5 7.5h9` }, 26);
export const FlipReferenceLineIcon = icon(
  {
    tint: rect(2.5, 8.5, 12, 6),
    line: rect(2.5, 8.5, 12, 6),
    blue: 'M2.5 14.5h12',
    heavy: upAndDown(18.5, 5.5, 17.5),
  },
  23,
);

export const FillCategoryIcon = icon({
  tint: rect(2.5, 2.5, 6, 15),
  hatch: hatchOf(7, 1, 12, 18),
  line: `${rect(2.5, 2.5, 15, 15)}M8.5 2.5v15`,
});
export const FillPensIcon = icon(
  {
    tint: rect(2.5, 2.5, 11, 11),
    hatch: hatchOf(2.5, 2.5, 11, 11),
    line: rect(2.5, 2.5, 11, 11),
    heavy: 'M10 17.5l.7-2.7 5.5-5.5 2 2-5.5 5.5z',
  },
  29,
);
export const OutlineTypeIcon = icon(
  { line: 'M2.5 5.5h18', dashed: 'M2.5 11.5h18', axis: 'M2.5 17.5h18' },
  23,
);
export const ContourPenIcon = icon(
  { heavy: 'M9 13.5h-6.5v-11h11v6', line: 'M10 17.5l.7-2.7 5.5-5.5 2 2-5.5 5.5z' },
  29,
);
export const ArrowheadTypeIcon = icon(
  { line: 'M2 4.5h7M2 12.5h7', solid: fullHead(15, 4.5, 'right', 5), dots: 'M12 12.5h0' },
  17,
);
export const ArrowheadAttributesIcon = icon(
  { line: `M2 5h8${leftAndRight(13.5, 9.5, 15)}`, solid: fullHead(15, 5, 'right', 5) },
  17,
);
export const LinePenIcon = icon({ heavy: 'M2.5 17h15', line: 'M4 13.5l.8-3 8-8 2.2 2.2-8 8z' }, 25);
export const TextPenIcon = icon(
  { heavy: 'M2.5 17l4-11 4 11M4 13.5h5', line: 'M12 12l.7-2.7 4.3-4.3 1.8 1.8-4.3 4.3z' },
  25,
);
