import type { EditorIcon } from '../../chrome/icons/drawIcon';
import {
  AxonometryIcon,
  DetailIcon,
  Document3dIcon,
  ElevationIcon,
  FloorPlanIcon,
  FolderIcon,
  InteriorElevationIcon,
  LayoutBookIcon,
  LayoutIcon,
  ListIcon,
  MasterFolderIcon,
  MasterLayoutIcon,
  ProjectIcon,
  ProjectIndexIcon,
  PublisherFolderIcon,
  PublisherItemIcon,
  PublisherRootIcon,
  ScheduleIcon,
  SectionIcon,
  SheetIndexIcon,
  View3dIcon,
  ViewMapRootIcon,
  WorksheetIcon,
} from '../../chrome/icons/views';
import type { NavigatorItem, NavigatorMapId } from '../../editorTypes';

const BY_TYPE: Readonly<Record<string, EditorIcon>> = {
  ProjectItem: ProjectIcon,
  StoryItem: FloorPlanIcon,
  SectionItem: SectionIcon,
  ElevationItem: ElevationIcon,
  InteriorElevationItem: InteriorElevationIcon,
  WorksheetDrawingItem: WorksheetIcon,
  DetailDrawingItem: DetailIcon,
  DocumentFrom3DItem: Document3dIcon,
  PerspectiveItem: View3dIcon,
  CameraItem: View3dIcon,
  CameraSetItem: View3dIcon,
  AxonometryItem: AxonometryIcon,
  LayoutItem: LayoutIcon,
  DrawingItem: LayoutIcon,
  MasterLayoutItem: MasterLayoutIcon,
  MasterFolderItem: MasterFolderIcon,
  SubSetItem: FolderIcon,
  BookItem: LayoutBookIcon,
  ScheduleItem: ScheduleIcon,
  TocItem: ProjectIndexIcon,
  ListItem: ListIcon,
};

const BY_NAME: Readonly<Record<string, EditorIcon>> = {
  Stories: FloorPlanIcon,
  Sections: SectionIcon,
  Elevations: ElevationIcon,
  'Interior Elevations': InteriorElevationIcon,
  Worksheets: WorksheetIcon,
  Details: DetailIcon,
  '3D Documents': Document3dIcon,
  '3D': View3dIcon,
  Schedules: ScheduleIcon,
  'Project Indexes': ProjectIndexIcon,
  Lists: ListIcon,
};

const FOLDERS: ReadonlySet<string> = new Set([
  'FolderItem',
  'UndefinedItem',
  'SubSetItem',
  'MasterFolderItem',
]);

export function navItemIcon(item: NavigatorItem, map: NavigatorMapId, isRoot: boolean): EditorIcon {
  const { type, name, children } = item;
  const isFolder = FOLDERS.has(type);
  if (map === 'PublisherSets') {
    if (isRoot) return PublisherRootIcon;
    return isFolder || children.length > 0 ? PublisherFolderIcon : PublisherItemIcon;
  }
  if (map === 'PublicViewMap' && (isRoot || isFolder)) return isRoot ? ViewMapRootIcon : FolderIcon;
  if (map === 'LayoutBook' && isRoot) return LayoutBookIcon;
  if (name === 'Sheet Index') return SheetIndexIcon;
  const [first] = children;
  return BY_TYPE[type] ?? BY_NAME[name] ?? (first ? navItemIcon(first, map, false) : FolderIcon);
}
