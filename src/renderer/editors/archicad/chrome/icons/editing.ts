import { circle, type Drawing, type EditorIcon, head, icon, plus, rect } from './drawIcon';

/** Icons of commands, for toolbars and menus. Related commands share a motif. */

const UNDO = 'M3.5 8h8.5a4.5 4.5 0 0 1 0 9h-4M7 4.5l-3.5 3.5l3.5 3.5';
const REDO = 'M16.5 8h-8.5a4.5 4.5 0 0 0 0 9h4M13 4.5l3.5 3.5l-3.5 3.5';

export const FitIcon = icon({
  tint: rect(6.5, 7.5, 7, 5),
  line: rect(6.5, 7.5, 7, 5),
  heavy: 'M2.5 6.5v-3h4M13.5 3.5h4v3M17.5 13.5v3h-4M6.5 16.5h-4v-3',
});
export const UndoIcon = icon({ heavy: UNDO });
export const RedoIcon = icon({ heavy: REDO });
export const FindSelectIcon = icon({
  tint: circle(8.5, 8.5, 5.5),
  line: circle(8.5, 8.5, 5.5),
  heavy: 'M12.5 12.5l4.5 4.5M6 8.7l1.8 1.8 3.2-4',
});
export const PickUpIcon = icon({
  tint: 'M10.5 7l2.5 2.5-7 7-3 .5.5-3z',
  line: 'M10.5 7l-7 7-.5 3 3-.5 7-7',
  heavy: 'M9 5.5l5.5 5.5',
  solid: 'M11.5 6l2.3-2.5a1.9 1.9 0 0 1 2.7 2.7l-2.5 2.3z',
});
export const InjectIcon = icon({
  tint: 'M5.5 10.5l3.8-3.8 4 4-3.8 3.8z',
  line: 'M5.5 10.5l5.5-5.5 4 4-5.5 5.5zM7.5 12.5l-5 5M13 7l2.5-2.5',
  heavy: 'M13.7 2.7l3.6 3.6',
});
export const GuidesIcon = icon({ orange: 'M2.5 15.5l15-8M6 2.5l5 15', dots: 'M8.5 12.3h0' });
export const GridsIcon = icon({
  faint: 'M6.5 2.5v15M13.5 2.5v15M2.5 6.5h15M2.5 13.5h15',
  dots: 'M6.5 6.5h0M13.5 6.5h0M6.5 13.5h0M13.5 13.5h0',
});
export const MeasureIcon = icon({
  tint: 'M2.5 13.5l11-11 4 4-11 11z',
  line: 'M2.5 13.5l11-11 4 4-11 11zM5 11l1.5 1.5M7.5 8.5l2.5 2.5M10 6l1.5 1.5',
});

const MEMBERS = `${rect(5.5, 5.5, 5, 5)}${circle(12, 12, 2.7)}`;
const FRAME = 'M5 2.5h-2.5v2.5M15 2.5h2.5v2.5M17.5 15v2.5h-2.5M5 17.5h-2.5v-2.5';
export const GroupIcon = icon({ tint: MEMBERS, line: MEMBERS, heavy: FRAME });
export const UngroupIcon = icon({
  tint: `${rect(2.5, 2.5, 7, 7)}${circle(14, 14, 3.5)}`,
  line: `${rect(2.5, 2.5, 7, 7)}${circle(14, 14, 3.5)}`,
  faint: 'M12 8l4.5-4.5M3.5 16.5l4.5-4.5',
});
export const SuspendGroupsIcon = icon({ faint: MEMBERS, line: FRAME, heavy: 'M5.5 14.5l9-9' });

export const TrimIcon = icon({
  heavy: 'M2.5 10h8',
  faint: 'M13.5 10h4',
  line: 'M10.5 3v14',
  red: 'M14 4l3 3M17 4l-3 3',
});
export const SplitIcon = icon({
  tint: `${rect(2.5, 7.5, 5, 5)}${rect(12.5, 7.5, 5, 5)}`,
  line: `${rect(2.5, 7.5, 5, 5)}${rect(12.5, 7.5, 5, 5)}`,
  dashed: 'M10 2.5v15',
});
export const AdjustIcon = icon({
  heavy: 'M2.5 10h6',
  line: `M10.5 10h4.5${head(15, 10, 'right', 3.5)}M17.5 3v14`,
});
export const IntersectIcon = icon({
  faint: 'M6.5 5v-2.5M5 6.5h-2.5',
  heavy: 'M6.5 17.5v-11h11',
  blueDots: 'M6.5 6.5h0',
});
export const FilletIcon = icon({ faint: 'M4.5 9v-4.5h4.5', heavy: 'M4.5 17.5v-5a8 8 0 0 1 8-8h5' });
export const ResizeIcon = icon({
  tint: rect(2.5, 10.5, 7, 7),
  line: `${rect(2.5, 10.5, 7, 7)}M10.5 9.5l4-4${head(15, 5, -45, 3.5)}`,
  dashed: 'M2.5 8v-5.5h15v15h-5.5',
});
export const TrimRoofIcon = icon({
  tint: 'M6.5 17.5v-8.5l3.5-2.5 3.5 2.5v8.5z',
  faint: 'M6.5 5.5v-3h7v3',
  line: 'M6.5 17.5v-8.5M13.5 17.5v-8.5M6.5 17.5h7',
  heavy: 'M2.5 12l7.5-5.5 7.5 5.5',
});

const DRAG: Drawing = {
  dashed: rect(2.5, 11.5, 6, 6),
  tint: rect(11.5, 2.5, 6, 6),
  line: `${rect(11.5, 2.5, 6, 6)}M10.5 14.5h4v-3.5${head(14.5, 10.5, 'up', 3.5)}`,
};
const ROTATE: Drawing = {
  tint: rect(2.5, 10.5, 7, 7),
  line: `${rect(2.5, 10.5, 7, 7)}M5.5 4.5a9.5 9.5 0 0 1 9.5 8.5${head(15, 13.5, 'down', 3.5)}`,
};
const MIRROR: Drawing = {
  tint: 'M7.5 4.5v11h-5z',
  line: 'M7.5 4.5v11h-5z',
  faint: 'M12.5 4.5v11h5z',
  blueAxis: 'M10 2v16',
};
const withPluses = (base: Drawing, ...at: readonly (readonly [x: number, y: number])[]): EditorIcon =>
  icon({ ...base, blue: at.map(([x, y]) => plus(x, y, at.length > 1 ? 1.5 : 2)).join('') });

export const DragIcon = icon(DRAG);
export const DragCopyIcon = withPluses(DRAG, [4.5, 5]);
export const DragCopiesIcon = withPluses(DRAG, [2.8, 4.5], [7.8, 4.5]);
export const RotateIcon = icon(ROTATE);
export const RotateCopyIcon = withPluses(ROTATE, [16, 4]);
export const RotateCopiesIcon = withPluses(ROTATE, [12, 3], [17, 3]);
export const QuickRotateCwIcon = icon({
  tint: rect(7.5, 7.5, 5, 5),
  line: `${rect(7.5, 7.5, 5, 5)}M10 2.5a7.5 7.5 0 1 1-7.5 7.5${head(2.5, 9.5, 'up', 3.5)}`,
});
export const QuickRotateCcwIcon = icon({
  tint: rect(7.5, 7.5, 5, 5),
  line: `${rect(7.5, 7.5, 5, 5)}M10 2.5a7.5 7.5 0 1 0 7.5 7.5${head(17.5, 9.5, 'up', 3.5)}`,
});
export const MirrorIcon = icon(MIRROR);
export const MirrorCopyIcon = withPluses(MIRROR, [16.5, 4.5]);
export const ElevateIcon = icon({
  tint: rect(2.5, 14.5, 15, 3),
  line: `${rect(2.5, 14.5, 15, 3)}M10 12.5v-6.5${head(10, 5.5, 'up', 3.5)}`,
  dashed: 'M2.5 2.5h15',
});
export const MultiplyIcon = icon({
  tint: rect(2.5, 4.5, 5, 5),
  line: `${rect(2.5, 4.5, 5, 5)}M3 14.5h13.5${head(17, 14.5, 'right', 3.5)}`,
  faint: `M9 4.5h3v5h-3M14.5 4.5h3v5h-3`,
});

// Snapping and guide lines

const NODES = 'M3 14h0M17 6h0';
export const SnapGuidesIcon = icon({ orange: 'M2.5 10h15M10 2.5v15', blueDots: 'M10 10h0' });
export const SnapPointValuesIcon = icon({
  line: 'M2.5 13.5h15',
  dots: 'M2.5 13.5h0M17.5 13.5h0',
  blueDots: 'M7.5 13.5h0M12.5 13.5h0',
  heavy: 'M6 4.5l-1.5 4M10 4.5v4M14 4.5l1.5 4',
});
export const BetweenNodesIcon = icon({ line: 'M3 14l14-8', dots: NODES, blueDots: 'M10 10h0' });
export const BetweenIntersectionsIcon = icon({
  heavy: 'M2.5 10h15',
  faint: 'M5.5 3.5v13M14.5 3.5v13',
  blueDots: 'M10 10h0',
});
export const AlongElementIcon = icon({
  tint: 'M2.5 12.5l13-8 2 3.5-13 8z',
  line: 'M2.5 12.5l13-8 2 3.5-13 8z',
  blueDots: 'M6.8 12.5h0M10 10.5h0M13.2 8.5h0',
});
export const GuideLinesIcon = icon({ orange: 'M2.5 6.5h15M6.5 2.5v15' });
export const GuideSegmentIcon = icon({ orange: 'M4.5 14.5l11-9', dots: 'M4 15h0M16 5h0' });
export const RemoveGuidesIcon = icon({ orange: 'M2.5 5.5h15M5.5 2.5v15', red: 'M11 11l6 6M17 11l-6 6' });
export const EraseGuidesIcon = icon({
  orange: 'M2.5 16.5h5M15 16.5h2.5M12 3l5-.5',
  tint: 'M6 11l6-6 4.5 4.5-6 6h-2z',
  line: 'M6 11l6-6 4.5 4.5-6 6h-2.5l-2-2.2zM8.5 8.5l4.5 4.5',
});
export const DistanceGuidesIcon = icon({
  heavy: 'M3.5 2.5v15',
  orange: 'M15.5 2.5v15',
  line: `M5.5 10h8${head(5, 10, 'left')}${head(14, 10, 'right')}`,
});
export const ToReferenceLinesIcon = icon({ faint: 'M2.5 6.5h15M2.5 13.5h15', blueAxis: 'M2.5 10h15' });
export const ToEdgesIcon = icon({
  tint: rect(2.5, 6.5, 15, 7),
  orange: 'M2.5 3.5h15M2.5 16.5h15',
  line: 'M2.5 6.5h15M2.5 13.5h15',
});
const OPENING = 'M2.5 7.5h4v5h-4M17.5 7.5h-4v5h4';
export const ToOpeningEndsIcon = icon({ line: OPENING, orange: 'M6.5 2.5v15M13.5 2.5v15' });
export const ToOpeningCenterIcon = icon({ line: OPENING, orange: 'M10 2.5v15' });
export const GridSnapIcon = icon({
  faint: 'M5.5 2.5v15M14.5 2.5v15M2.5 5.5h15M2.5 14.5h15',
  blueDots: 'M14.5 5.5h0',
  line: `M8 12l4.5-4.5${head(12.8, 7.2, -45)}`,
});
export const GridBackgroundIcon = icon({
  tint: rect(2.5, 2.5, 15, 15),
  line: rect(2.5, 2.5, 15, 15),
  faint: 'M7.5 2.5v15M12.5 2.5v15M2.5 7.5h15M2.5 12.5h15',
});

// Pet palette: actions for nodes, edges and dimensions

export const MoveNodeIcon = icon({
  heavy: 'M2.5 17.5l5-6l10 4',
  line: `M9.5 9l5-5${head(15, 3.5, -45, 3.5)}`,
  blueDots: 'M7.5 11.5h0',
});
export const FilletNodeIcon = icon({
  faint: 'M3.5 8v-4.5h4.5',
  heavy: 'M3.5 16.5v-5a8 8 0 0 1 8-8h5',
  blueDots: 'M5.8 5.8h0',
});
export const FilletAllIcon = icon({
  faint: 'M2.5 5.5v-3h3M14.5 2.5h3v3M17.5 14.5v3h-3M5.5 17.5h-3v-3',
  tint: 'M2.5 7.5a5 5 0 0 1 5-5h5a5 5 0 0 1 5 5v5a5 5 0 0 1-5 5h-5a5 5 0 0 1-5-5z',
  heavy: 'M2.5 7.5a5 5 0 0 1 5-5h5a5 5 0 0 1 5 5v5a5 5 0 0 1-5 5h-5a5 5 0 0 1-5-5z',
});
export const InsertNodeIcon = icon({
  faint: 'M2.5 14.5h15',
  heavy: 'M2.5 14.5l7.5-8 7.5 8',
  blueDots: 'M10 6.5h0',
  dots: 'M2.5 14.5h0M17.5 14.5h0',
});
export const CurveEdgeIcon = icon({
  faint: 'M2.5 14.5h15',
  heavy: 'M2.5 14.5a7.7 7.7 0 0 1 15 0',
  dots: 'M2.5 14.5h0M17.5 14.5h0',
  line: `M10 13v-2${head(10, 10.5, 'up')}`,
});
export const TangentEdgeIcon = icon({
  heavy: 'M3.5 16.5c0-7 3-10.5 10-10.5',
  blueAxis: 'M6 6h11.5',
  dots: 'M13.5 6h0M3.5 16.5h0',
});
export const OffsetEdgeIcon = icon({
  faint: 'M2.5 13.5h15',
  heavy: 'M2.5 5.5h15',
  line: `M10 13.5v-5${head(10, 8, 'up', 3.5)}`,
});
export const OffsetAllIcon = icon({
  tint: rect(6.5, 6.5, 7, 7),
  line: rect(6.5, 6.5, 7, 7),
  dashed: rect(2.5, 2.5, 15, 15),
});
export const DeleteEdgeIcon = icon({
  line: 'M3.5 5v11.5h13v-11.5',
  faint: 'M3.5 5h3.5M13 5h3.5',
  red: 'M8 3l4 4M12 3l-4 4',
});
export const AddPolygonIcon = icon({
  tint: `M2.5 2.5h10v5h5v10h-10v-5h-5z`,
  line: 'M2.5 2.5h10v5h5v10h-10v-5h-5z',
  blue: plus(10, 10, 2.5),
});
export const SubtractPolygonIcon = icon({
  tint: 'M2.5 2.5h10v5h-5v5h-5z',
  line: 'M2.5 2.5h10v5h-5v5h-5z',
  dashed: 'M12.5 7.5h5v10h-10v-5',
  blue: 'M10.5 12.5h4',
});
export const StretchIcon = icon({
  tint: 'M2.5 5.5h7v9h-7z',
  line: 'M9.5 5.5h-7v9h7',
  dashed: 'M9.5 5.5h8v9h-8',
  heavy: `M8 10h5${head(13.5, 10, 'right', 3.5)}`,
});
export const DimensionPointIcon = icon({
  line: 'M3.5 6v9M16.5 6v9M2 11.5h16',
  blue: 'M10 5v10',
  blueDots: 'M10 11.5h0',
});
export const AlignDimensionIcon = icon({
  line: 'M2.5 7.5h6M11.5 12.5h6M2.5 5v5M8.5 5v5M11.5 10v5M17.5 10v5',
  blueAxis: 'M2.5 16.5h15',
});
export const WitnessLineIcon = icon({
  line: 'M2.5 5.5h15M4.5 3.5v5M15.5 3.5v9',
  faint: 'M4.5 11v6',
  heavy: `M15.5 12.5v3${head(15.5, 17, 'down', 3.5)}`,
});
