import type { EditorIcon } from '../chrome/icons/drawIcon';
import * as editing from '../chrome/icons/editing';
import * as around from '../chrome/icons/quickOptions';

/** By the commands' names: "drag" for "edit.drag" and its button "std.drag". */
const ICONS: Readonly<Record<string, EditorIcon>> = {
  home: editing.FitIcon,
  undo: editing.UndoIcon,
  redo: editing.RedoIcon,
  findSelect: editing.FindSelectIcon,
  pickUp: editing.PickUpIcon,
  inject: editing.InjectIcon,
  measure: editing.MeasureIcon,

  group: editing.GroupIcon,
  ungroup: editing.UngroupIcon,
  groups: editing.SuspendGroupsIcon,
  suspendGroups: editing.SuspendGroupsIcon,
  trim: editing.TrimIcon,
  split: editing.SplitIcon,
  adjust: editing.AdjustIcon,
  intersect: editing.IntersectIcon,
  fillet: editing.FilletIcon,
  resize: editing.ResizeIcon,
  trimRoof: editing.TrimRoofIcon,

  drag: editing.DragIcon,
  dragCopy: editing.DragCopyIcon,
  dragMultiple: editing.DragCopiesIcon,
  elevate: editing.ElevateIcon,
  rotate: editing.RotateIcon,
  quickRotateCw: editing.QuickRotateCwIcon,
  quickRotateCcw: editing.QuickRotateCcwIcon,
  rotateCopy: editing.RotateCopyIcon,
  rotateMultiple: editing.RotateCopiesIcon,
  mirror: editing.MirrorIcon,
  mirrorCopy: editing.MirrorCopyIcon,
  multiply: editing.MultiplyIcon,

  snapGuides: editing.SnapGuidesIcon,
  snaps: editing.SnapPointValuesIcon,
  betweenNodes: editing.BetweenNodesIcon,
  betweenIntersections: editing.BetweenIntersectionsIcon,
  alongElement: editing.AlongElementIcon,
  guideLines: editing.GuideLinesIcon,
  guides: editing.GuideSegmentIcon,
  removeAll: editing.RemoveGuidesIcon,
  erase: editing.EraseGuidesIcon,
  distanceGuides: editing.DistanceGuidesIcon,
  toRefLines: editing.ToReferenceLinesIcon,
  toEdges: editing.ToEdgesIcon,
  toNominal: editing.ToOpeningEndsIcon,
  toCenter: editing.ToOpeningCenterIcon,
  grids: editing.GridSnapIcon,
  gridSnapOptions: editing.GridBackgroundIcon,

  zoomPrev: around.PreviousZoomIcon,
  zoomNext: around.NextZoomIcon,
  zoomIn: around.ZoomInIcon,
  orbit: around.OrbitIcon,
  explore: around.ExploreIcon,
  pagePrev: around.PreviousLayoutIcon,
  pageNext: around.NextLayoutIcon,
};

/** For the record of the command with this id. */
export function iconFor(id: string): { readonly icon?: EditorIcon } {
  const icon = ICONS[id.split('.')[1] ?? ''];
  return icon ? { icon } : {};
}
