import { circle, head, icon, plus, rect } from './drawIcon';

/** Icons for the kinds of views, in the Navigator and on the view tabs. */

const SHEET = rect(2.5, 4.5, 14, 11);

export const FloorPlanIcon = icon(
  {
    tint: rect(3.5, 3.5, 12, 12),
    line: 'M3.5 9.5h4M10.5 9.5h5M10.5 9.5v2.5',
    heavy: 'M7.5 15.5h-4v-12h12v12h-5',
  },
  19,
);
export const SectionIcon = icon(
  {
    tint: 'M4.5 15.5v-7.5l5-4 5 4v7.5z',
    line: 'M4.5 15.5v-7.5M14.5 15.5v-7.5M4.5 11.5h10M2.5 9.5l7-5.5 7 5.5',
    heavy: 'M2 15.5h15',
  },
  19,
);
export const ElevationIcon = icon(
  { line: `M4.5 15.5v-7M14.5 15.5v-7M2.5 9.5l7-5.5 7 5.5M1.5 15.5h16M8.5 15.5v-4h2v4` },
  19,
);
export const InteriorElevationIcon = icon(
  {
    tint: rect(5.5, 5.5, 8, 6),
    line: `${rect(2.5, 2.5, 14, 13)}${rect(5.5, 5.5, 8, 6)}`,
    faint: 'M2.5 2.5l3 3M16.5 2.5l-3 3M2.5 15.5l3-4M16.5 15.5l-3-4',
  },
  19,
);
export const WorksheetIcon = icon(
  {
    tint: 'M4.5 2.5h7l3 3v11h-10z',
    line: 'M4.5 2.5h7l3 3v11h-10zM11.5 2.5v3h3',
    faint: 'M7 10.5h5M7 13.5h3',
  },
  19,
);
export const DetailIcon = icon(
  {
    tint: 'M6.5 3.7v5.8h5.8a5 5 0 0 0-5.8-5.8z',
    line: `${circle(8.5, 8.5, 5.5)}M12.5 12.5l4 4`,
    heavy: 'M6.5 5v4.5h5.5',
  },
  19,
);
export const Document3dIcon = icon(
  {
    line: 'M3.5 2.5h12v14h-12z',
    tint: 'M6.5 8l3-1.5 3 1.5v3.5l-3 1.5-3-1.5z',
    heavy: 'M6.5 8l3-1.5 3 1.5v3.5l-3 1.5-3-1.5zM6.5 8l3 1.5 3-1.5M9.5 9.5v3.5',
  },
  19,
);
export const View3dIcon = icon(
  { tint: 'M3.5 6l6 3v7.5l-6-3z', line: 'M3.5 6l6-3 6 3v7.5l-6 3-6-3zM3.5 6l6 3 6-3M9.5 9v7.5' },
  19,
);
export const AxonometryIcon = icon(
  { faint: 'M3.5 13.5v-7l6-3 6 3v7', line: 'M9.5 10v-6.5M9.5 10l-6 3.5M9.5 10l6 3.5', dots: 'M9.5 10h0' },
  19,
);
export const ScheduleIcon = icon(
  {
    tint: rect(2.5, 3.5, 14, 3),
    line: `${rect(2.5, 3.5, 14, 12)}M2.5 6.5h14M7.5 3.5v12`,
    faint: 'M2.5 9.5h14M2.5 12.5h14',
  },
  19,
);
export const ProjectIndexIcon = icon(
  {
    line: 'M8.5 5.5h8M8.5 13.5h8',
    heavy: 'M3 4l1.5-1v5M2.500 12c0-2 3.5-2 3 .2l-3 3.3h3.500',
  },
  19,
);
export const ListIcon = icon(
  { line: 'M6.5 4.5h10M6.5 9.5h10M6.5 14.5h10', dots: 'M3 4.5h0M3 9.5h0M3 14.5h0' },
  19,
);
export const LayoutIcon = icon(
  { tint: rect(10.5, 12.5, 6, 3), line: `${SHEET}M10.5 15.5v-3h6`, faint: rect(5, 7, 4, 3) },
  19,
);

// Other items in the Navigator's trees

const HOUSE = 'M4.5 16.5v-7.5l5.5-4.5 5.5 4.5v7.5z';
const FOLDER = 'M2.5 15.5v-11h5l1.5 2h7.5v9z';
/** Returns the arrow that marks published items. */
const sent = (x: number, y: number) => `M${x} ${y}l4.5-4.5${head(x + 4.5, y - 4.5, -45, 3.5)}`;

export const ProjectIcon = icon({ tint: HOUSE, line: `${HOUSE}M8.5 16.5v-4h3v4` });
export const ProjectMapIcon = icon({
  tint: 'M3 9v-3l4-3 4 3v3z',
  line: 'M3 9v-3l4-3 4 3v3zM5.5 9v7.5h5M5.5 12.5h5M13 12.5h4M13 16.5h4',
});
export const ViewMapIcon = icon({
  faint: 'M6.5 5.5v-3h11v9h-3',
  tint: rect(2.5, 5.5, 12, 11),
  line: `${rect(2.5, 5.5, 12, 11)}M5.5 14v-3.5l3-2.5 3 2.5v3.5z`,
});
export const LayoutBookIcon = icon({
  faint: 'M5.5 4.5h12v9M4 6.5v-2',
  tint: rect(2.5, 6.5, 13, 10),
  line: `${rect(2.5, 6.5, 13, 10)}M9.5 16.5v-3h6`,
});
export const PublisherSetsIcon = icon({
  faint: 'M6.5 5.5v-2h11v9',
  line: 'M9 6.5h-6.5v10h12v-6',
  red: sent(9, 12),
});
export const PublisherSetIcon = icon({ line: 'M9.5 4.5h-7v12h13v-6', red: sent(10, 10) });

export const SheetIndexIcon = icon(
  {
    line: `${rect(3.5, 2.5, 12, 14)}M8.5 6.5h4.5M8.5 9.5h4.5M8.5 12.5h4.5`,
    dots: 'M6 6.5h0M6 9.5h0M6 12.5h0',
  },
  19,
);
export const FolderIcon = icon({ tint: FOLDER, line: FOLDER }, 19);
export const MasterFolderIcon = icon({ tint: FOLDER, line: FOLDER, heavy: 'M6.5 13v-4l3 2.5 3-2.5v4' }, 19);
export const MasterLayoutIcon = icon({ dashed: rect(5, 7, 9, 3), line: `${SHEET}M10.5 15.5v-3h6` }, 19);
export const PublisherRootIcon = icon(
  { faint: 'M6.5 4.5v-2h10v8', line: 'M9 5.5h-6.5v10h11v-5', red: sent(8.5, 11) },
  19,
);
export const PublisherFolderIcon = icon({ line: 'M9 6.5l-1.5-2h-5v11h14v-4', red: sent(10.5, 9.5) }, 19);
export const PublisherItemIcon = icon({ line: 'M9.5 2.5h-5v14h10v-7', red: sent(10, 8) }, 19);
export const ViewMapRootIcon = icon(
  {
    faint: 'M6.5 4.5v-2h10v8h-2',
    tint: rect(2.5, 4.5, 12, 11),
    line: `${rect(2.5, 4.5, 12, 11)}M2.5 7.5h12`,
  },
  19,
);

// Buttons of the Navigator

export const NewFolderIcon = icon({
  tint: FOLDER,
  line: 'M10.5 15.5h-8v-11h5l1.5 2h7.5v4',
  blue: plus(15, 15, 2.5),
});
export const NewSubsetIcon = icon({
  line: 'M10.5 15.5h-8v-11h5l1.5 2h7.5v4M5.5 9.5h5M5.5 12.5h4',
  blue: plus(15, 15, 2.5),
});
export const NewLayoutIcon = icon({
  tint: rect(2.5, 4.5, 15, 11),
  line: 'M10.5 15.5h-8v-11h15v6',
  blue: plus(15, 15, 2.5),
});
export const NewMasterLayoutIcon = icon({
  dashed: rect(5, 7, 9, 3),
  line: 'M10.5 15.5h-8v-11h15v6',
  blue: plus(15, 15, 2.5),
});
export const SettingsIcon = icon(
  {
    line: `M2.5 4.5h6M12.5 4.5h2M2.5 8.5h2M8.5 8.5h6M2.5 12.5h6M12.5 12.5h2${circle(10.5, 4.5, 1.8)}${circle(6.5, 8.5, 1.8)}${circle(10.5, 12.5, 1.8)}`,
  },
  17,
);
export const ViewpointSettingsIcon = icon(
  {
    tint: 'M8.5 8.5l6-5v10z',
    line: `M2.5 8.5l11-6.5M2.5 8.5l11 6.5${circle(4.5, 8.5, 1.8)}`,
    faint: 'M13.5 2v13',
  },
  17,
);
export const StorySettingsIcon = icon(
  { tint: rect(5.5, 6.5, 9, 4), line: 'M5.5 2.5h9M5.5 6.5h9M5.5 10.5h9M5.5 14.5h9M2.5 4v9' },
  17,
);
export const RenameIcon = icon(
  {
    line: 'M11.5 2.5q1.5 0 1.5 1.5v9q0 1.5-1.5 1.5M14.5 2.5q-1.5 0-1.5 1.5M14.5 14.5q-1.5 0-1.5-1.5',
    heavy: 'M2.5 12.5l3.3-8.5 3.2 8.5M3.7 9.7h4.2',
  },
  17,
);
export const UpdateIcon = icon(
  { green: 'M14.5 8.5a6 6 0 0 1-10.8 3.6M2.5 8.5a6 6 0 0 1 10.8-3.6M13.5 2v3h-3M3.5 15v-3h3' },
  17,
);
export const SaveViewIcon = icon(
  {
    tint: rect(2.5, 4.5, 12, 9),
    line: `M8.5 13.5h-6v-9h3l1-2h4l1 2h3v4${circle(8.5, 8.5, 2)}`,
    blue: plus(13, 12.5),
  },
  17,
);
export const PlaceOnLayoutIcon = icon(
  { line: 'M6 6.5h-3.5v8h12v-8h-3.5M10.5 14.5v-2h4', heavy: `M8.5 2v7${head(8.5, 9.5, 'down')}` },
  17,
);
export const DeleteIcon = icon({ red: 'M3.5 3.5l8 8M11.5 3.5l-8 8' }, 15);
export const UpIcon = icon({ heavy: `M7.5 12.5v-9${head(7.5, 3, 'up', 4)}` }, 15);
export const PublishScopeIcon = icon(
  {
    faint: rect(2.5, 2.5, 10, 10),
    tint: rect(2.5, 7.5, 5, 5),
    heavy: rect(2.5, 7.5, 5, 5),
    line: `M8.5 6.5l3-3${head(11.5, 3.5, -45)}`,
  },
  15,
);
export const NewStoryIcon = icon({ line: 'M1.5 12.5h8M1.5 8.5h6M1.5 4.5h8', blue: plus(11, 8.5) }, 15);
export const NewWorksheetIcon = icon({ line: 'M7 13.5h-4.5v-12h6l2.5 2.5v3', blue: plus(11, 11.5) }, 15);

export const WindowsOverviewIcon = icon(
  {
    tint: rect(2.5, 3.5, 6, 5),
    line: `${rect(2.5, 3.5, 6, 5)}${rect(10.5, 3.5, 6, 5)}${rect(2.5, 10.5, 6, 5)}${rect(10.5, 10.5, 6, 5)}`,
  },
  19,
);
export const NavigatorIcon = icon(
  {
    tint: 'M2.5 8.5v-3l3-2.5 3 2.5v3z',
    line: 'M2.5 8.5v-3l3-2.5 3 2.5v3zM5.5 8.5v7.5h4M5.5 12h4M12 12h5M12 16h5M11 5.5h6',
  },
  24,
);
