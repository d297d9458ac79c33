import { circle, fullHead, hatchOf, rect, toolIcon } from './drawIcon';

/** Icons for the Toolbox. Each one shows the element that the tool creates. */

export const ArrowToolIcon = toolIcon({
  tint: 'M9.5 3v14.5l3.7-3.4 2.5 5.4 2.3-1.1-2.5-5.2h5z',
  line: 'M9.5 3v14.5l3.7-3.4 2.5 5.4 2.3-1.1-2.5-5.2h5z',
});
export const MarqueeToolIcon = toolIcon({ tint: rect(5.5, 4.5, 17, 13), area: rect(5.5, 4.5, 17, 13) });

export const MeshToolIcon = toolIcon({
  tint: 'M7 6c3.5-4 6.5 2 10 0s4.5-2 7.5-.5l-3.5 10.5c-3-1.5-4-1.5-7.5.5s-6.5-4-10 0z',
  faint: 'M5.3 11.2c3.5-4 6.5 2 10 0s4.5-2 7.5-.5M12 5.8l-3.5 10.3M18 5.5l-3.3 10.6',
  line: 'M7 6c3.5-4 6.5 2 10 0s4.5-2 7.5-.5l-3.5 10.5c-3-1.5-4-1.5-7.5.5s-6.5-4-10 0z',
});
export const ZoneToolIcon = toolIcon({
  tint: 'M4.5 3.5h19v15h-19z',
  line: 'M8.5 3.5h-4v15h19v-15h-9',
  heavy: 'M11 8h6l-6 6.5h6',
});
export const MorphToolIcon = toolIcon({
  tint: 'M5.5 8l8-4.5 9 3.5-8.5 4.5z',
  line: 'M5.5 8l8-4.5 9 3.5-.5 7.5-7.5 4.5-8.5-4zM5.5 8l8.5 3.5 8.5-4.5M14 11.5l.5 7.5',
});
export const OpeningToolIcon = toolIcon({
  tint: `${rect(4.5, 3.5, 19, 15)}${rect(10.5, 7.5, 7, 7)}`,
  faint: 'M10.5 7.5l7 7M17.5 7.5l-7 7',
  line: `${rect(4.5, 3.5, 19, 15)}${rect(10.5, 7.5, 7, 7)}`,
});

export const WallToolIcon = toolIcon({
  tint: 'M6.5 10.5l14-7v7.5l-14 7z',
  line: 'M6.5 10.5l14-7v7.5l-14 7zM6.5 10.5l-3-1.5 14-7 3 1.5M3.5 9v7.5l3 1.5',
});
export const SlabToolIcon = toolIcon({
  tint: 'M3.5 10.5l10.5-5.5 10.5 5.5-10.5 5.5z',
  line: 'M3.5 10.5l10.5-5.5 10.5 5.5-10.5 5.5zM3.5 10.5v2.5l10.5 5.5 10.5-5.5v-2.5M14 16v2.5',
});
export const ColumnToolIcon = toolIcon({
  tint: 'M14 6.5l4.5-2v12.5l-4.5 2z',
  line: 'M9.5 4.5l4.5-2 4.5 2-4.5 2zM9.5 4.5v12.5l4.5 2 4.5-2v-12.5M14 6.5v12.5',
});
export const BeamToolIcon = toolIcon({
  tint: 'M6.5 9l15-6v4l-15 6z',
  faint: 'M6.5 13v6M3.5 11.5v6M21.5 7v6M18.5 8.5v5.5',
  line: 'M6.5 9l15-6v4l-15 6zM6.5 9l-3-1.5 15-6 3 1.5M3.5 7.5v4l3 1.5',
});
export const RoofToolIcon = toolIcon({
  tint: 'M9.5 5.5l10-2.5 6 9-10.5 3z',
  line: 'M3 14l6.5-8.5 5.5 9.5M9.5 5.5l10-2.5 6 9-10.5 3',
  faint: 'M5 14v4.5h9M14 15v3.5l9.5-2.5v-3.5',
});
export const ObjectToolIcon = toolIcon({
  tint: 'M9.5 12.5l1-3h7l1 3z',
  line: 'M10.5 9.5v-7h7v7M9.5 12.5l1-3h7l1 3zM9.5 12.5v7M18.5 12.5v7',
  faint: 'M11.5 13v4.5M16.5 13v4.5M10.5 5.5h7',
});
export const DoorToolIcon = toolIcon({
  tint: 'M9.5 3.5l6.5 2v14l-6.5-2z',
  line: 'M9.5 17.5v-14h10v14h-3M9.5 3.5l6.5 2v14l-6.5-2z',
  faint: 'M4.5 17.5h5M19.5 17.5h4',
  dots: 'M13.8 12.5h0',
});
export const WindowToolIcon = toolIcon({
  tint: rect(7.5, 3.5, 13, 13),
  line: `${rect(7.5, 3.5, 13, 13)}M14 3.5v13M7.5 8.5h13`,
  heavy: 'M5.5 18.5h17',
});
export const CurtainWallToolIcon = toolIcon({
  tint: 'M4.5 6.5l19-4v15l-19 2z',
  faint: 'M4.5 10.8l19-3.3M4.5 15.2l19-2.7',
  line: 'M4.5 6.5l19-4v15l-19 2zM10.8 5.2v13.6M17.2 3.8v14.4',
});
export const SkylightToolIcon = toolIcon({
  line: 'M3 17.5l7-13h15l-7 13z',
  tint: 'M9.5 14l3.5-6.5h6.5l-3.5 6.5z',
  heavy: 'M9.5 14l3.5-6.5h6.5l-3.5 6.5z',
});
export const StairToolIcon = toolIcon({
  tint: 'M4.5 18.5v-3h4.5v-3.5h4.5v-3.5h4.5v-3.5h5.5v13.5z',
  line: 'M4.5 18.5v-3h4.5v-3.5h4.5v-3.5h4.5v-3.5h5.5v13.5z',
});
export const RailingToolIcon = toolIcon({
  faint: 'M8.5 6.5v9M11.5 6.5v9M16.5 6.5v9M19.5 6.5v9',
  line: 'M5.5 5.5v13M14 5.5v13M22.5 5.5v13M5.5 15.5h17',
  bold: 'M3.5 5.5h21',
});
export const ShellToolIcon = toolIcon({
  tint: 'M8.5 8.5l9.5-4.5c4 0 6.5 4 6.5 8.5l-10.5 5c0-5-2-9-5.5-9z',
  line: 'M3.5 17.5c0-5 2-9 5.2-9s5.3 4 5.3 9M8.5 8.5l9.5-4.5c4 0 6.5 4 6.5 8.5l-10.5 5',
  faint: 'M12 10.5l10.5-5',
});
export const LampToolIcon = toolIcon({
  tint: 'M12 6.5h4l3 6h-10z',
  line: 'M14 2.5v4M12 6.5h4l3 6h-10z',
  faint: 'M14 15.5v3.5M9.5 15l-2 3M18.5 15l2 3',
});

export const SectionToolIcon = toolIcon({
  axis: 'M6.5 14.5h15',
  line: 'M6.5 14.5v-6M21.5 14.5v-6',
  solid: `${fullHead(6.5, 5, 'up', 4.5)}${fullHead(21.5, 5, 'up', 4.5)}`,
});
export const ElevationToolIcon = toolIcon({
  solid: 'M14 3.5l4.7 4.7a6 6 0 0 0-9.4 0z',
  line: `${circle(14, 12.5, 6)}M8 12.5h12`,
});
export const WorksheetToolIcon = toolIcon({
  tint: 'M7.5 2.5h9l4 4v12.5h-13z',
  line: 'M7.5 2.5h9l4 4v12.5h-13zM16.5 2.5v4h4',
  faint: 'M10.5 12.5h7M10.5 15.5h5',
  heavy: 'M10.5 9.5c1.5-2 2.5 1.5 4 0',
});

export const DimensionToolIcon = toolIcon({
  line: 'M5.5 5.5v12M22.5 5.5v12M3.5 13.5h21',
  heavy: 'M3.8 15.2l3.4-3.4M20.8 15.2l3.4-3.4',
  faint: 'M11 8.5h6',
});
export const LevelDimensionToolIcon = toolIcon({
  line: 'M4.5 17h19M6.5 9.5h7l-3.5 7zM13.5 9.5h9',
  solid: 'M10 9.5h3.5l-3.5 7z',
  faint: 'M16 6.5h6.5',
});
export const RadialDimensionToolIcon = toolIcon({
  heavy: circle(14, 11, 8),
  line: 'M14 11l4-4',
  solid: fullHead(19.5, 5.5, -45, 4),
  dots: 'M14 11h0',
});
export const AngleDimensionToolIcon = toolIcon({
  heavy: 'M16.5 3.5l-11 15h18',
  line: 'M13.2 9a12 12 0 0 1 4.3 9',
  solid: `${fullHead(12.6, 8.4, 215, 3.5)}${fullHead(17.5, 18.3, 'down', 3.5)}`,
});
export const TextToolIcon = toolIcon({
  heavy: 'M8.5 18l5.5-14.5 5.5 14.5M10.5 13h7M6.8 18h3.6M17.6 18h3.6',
});
export const LabelToolIcon = toolIcon({
  tint: rect(12.5, 3.5, 12, 8),
  line: `${rect(12.5, 3.5, 12, 8)}M12.5 7.5h-3l-4.5 9.5`,
  solid: fullHead(4.5, 18, 115, 4),
  faint: 'M15 7.5h7',
});
export const GridElementToolIcon = toolIcon({
  line: `${circle(17.5, 5, 2.7)}${circle(5.5, 13.5, 2.7)}`,
  axis: 'M17.5 8v12M8.5 13.5h16',
});
export const DrawingToolIcon = toolIcon({
  line: rect(4.5, 3.5, 19, 15),
  tint: 'M9.5 15.5v-5l4.5-3.5 4.5 3.5v5z',
  heavy: 'M9.5 15.5v-5l4.5-3.5 4.5 3.5v5z',
});
export const LineToolIcon = toolIcon({ heavy: 'M6 17l16-12', dots: 'M6 17h0M22 5h0' });
export const ArcToolIcon = toolIcon({
  faint: circle(14, 11, 7.5),
  heavy: 'M6.5 11a7.5 7.5 0 0 1 13-5',
  dots: 'M14 11h0M6.5 11h0M19.5 6h0',
});
export const PolylineToolIcon = toolIcon({
  heavy: 'M4.5 16.5l5.5-10 7 8 6.5-10',
  dots: 'M4.5 16.5h0M10 6.5h0M17 14.5h0M23.5 4.5h0',
});
export const SplineToolIcon = toolIcon({
  heavy: 'M4.5 14.5c2.5-12 7-10 9.5-3.5s7 8 9.5-3.5',
  dots: 'M4.5 14.5h0M14 11h0M23.5 7.5h0',
});
export const FillToolIcon = toolIcon({
  hatch: hatchOf(4.5, 3.5, 19, 15),
  line: rect(4.5, 3.5, 19, 15),
});
export const HotspotToolIcon = toolIcon({
  line: 'M14 3.5v4M14 14.5v4M6.5 11h4M17.5 11h4',
  faint: circle(14, 11, 3.5),
  dots: 'M14 11h0',
});
