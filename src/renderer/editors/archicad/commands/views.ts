import { toast } from 'sonner';
import { lengthText } from '../../../kit/text/typedNumber';
import { SnapPointOptions } from '../canvas/SnapPointOptions';
import {
  FitIcon,
  GridBackgroundIcon,
  GridSnapIcon,
  GuideSegmentIcon,
  MeasureIcon,
  RemoveGuidesIcon,
  SnapPointValuesIcon,
} from '../chrome/icons/editing';
import type {
  ArchicadEditor,
  ArchicadEditorState,
  EditorCommand,
  EditorPalette,
  NavigatorMapId,
} from '../editorTypes';
import { FavoritesPalette } from '../favorites/FavoritesPalette';
import { windowSettingDialog } from '../palettes/quickOptions/WindowSettingDialog';
import type { PaletteId } from '../palettes/table';
import { activeView, planViewOf, storyForPlanTab, VIEW_3D } from '../store/readers';
import { angleDimensionTool } from '../tools/dimensions/angle';
import { levelDimensionTool } from '../tools/dimensions/level';
import { dimensionTool } from '../tools/dimensions/linear';
import { radialDimensionTool } from '../tools/dimensions/radial';
import { arcTool } from '../tools/drafting/arc';
import { gridElementTool } from '../tools/drafting/gridElement';
import { labelTool } from '../tools/drafting/label';
import { splineTool } from '../tools/drafting/spline';
import { textTool } from '../tools/drafting/text';
import { fillTool } from '../tools/outlines/fill';
import { polylineTool } from '../tools/outlines/polyline';
import { hotspotTool } from '../tools/points/hotspot';
import { lineTool } from '../tools/segments/line';
import { drawingTool } from '../tools/table';
import { ArchicadUiPrefs, isPaletteShown, setArchicadPref } from '../uiPrefs';
import { NewWorksheetDialog } from '../views/WorksheetDialogs';
import { commandList, menu, WRITES } from './kit';
import { drawingCommand, toolsOf } from './toolbox';

/** Creates the command that shows and hides a palette. */
const paletteSwitch = ({ id, title }: EditorPalette<PaletteId>): EditorCommand => ({
  id: `window.${id}`,
  label: title,
  run: () => ArchicadUiPrefs.getState().togglePalette(id),
  isOn: () => isPaletteShown(ArchicadUiPrefs.getState().palettes, id),
});

const navigates =
  (navigatorMap: NavigatorMapId) =>
  ({ store }: ArchicadEditor) => {
    store.getState().openNavigator(navigatorMap);
    const { palettes } = ArchicadUiPrefs.getState();
    setArchicadPref('palettes', { ...palettes, navigator: true });
  };

function openFloorPlan({ store }: ArchicadEditor): void {
  const { plan, openView } = store.getState();
  const view = activeView(store.getState());
  const story = plan && storyForPlanTab(plan, view?.kind === 'plan' ? view.story : undefined);
  if (story) openView(planViewOf(story));
}

const showLayersHint = () =>
  void toast.message('Choose the layers this tab shows from Layers at the right of the status line.');

/** Creates a command that both opens and closes its panel. */
function switchedPanel<const Id extends string>(
  id: Id,
  label: string,
  Panel: NonNullable<EditorCommand['Panel']>,
): EditorCommand<Id> {
  const isOn = ({ panels }: ArchicadEditorState) => panels.includes(id);
  const run = ({ store }: ArchicadEditor) => {
    const state = store.getState();
    if (isOn(state)) state.closePanel(id);
    else state.openPanel(id);
  };
  return { id, label, Panel, run, isOn };
}

/** Commands for views and for what they show. */
export const viewCommands = commandList([
  {
    id: 'view.fit',
    label: 'Fit in Window',
    icon: FitIcon,
    run: ({ model, canvas }) => (model() ?? canvas())?.fit(),
  },
  { id: 'window.floorPlan', label: 'Stories', run: openFloorPlan },
  { id: 'window.3d', label: '3D', run: ({ store }) => store.getState().openView(VIEW_3D) },
  { id: 'document.sections', label: 'Sections', run: navigates('ProjectMap') },
  { id: 'document.layouts', label: 'Layouts', run: navigates('LayoutBook') },
  {
    id: 'window.closeTab',
    label: 'Close Tab',
    run({ store }) {
      const view = activeView(store.getState());
      if (view) store.getState().closeView(view.id);
    },
  },
  switchedPanel('window.favorites', 'Favorites', FavoritesPalette),

  { id: 'view.layers', label: 'Layers (Model Views)…', run: showLayersHint },
  { id: 'view.quickLayers', label: 'Quick Layers', run: showLayersHint },
  { id: 'options.layers', label: 'Layers…', run: showLayersHint },
  {
    id: 'document.showAllLayers',
    label: 'Show All Layers',
    note: "Shows every layer in this tab. Archicad's own layer settings are not changed.",
    run: ({ store }) => store.getState().showAllLayers(),
  },
  { id: 'document.newWorksheet', label: 'New Independent Worksheet…', ...WRITES, Dialog: NewWorksheetDialog },

  {
    id: 'view.structureDisplay',
    label: 'Partial Structure Display…',
    project: true,
    offIn: ['worksheet', 'layout'],
    Dialog: windowSettingDialog('qo.structure'),
  },
  { id: 'options.penSets', label: 'Pen Sets', project: true, Dialog: windowSettingDialog('qo.penSet') },
  {
    id: 'view.mvo',
    label: 'Model View',
    project: true,
    offIn: ['layout'],
    Dialog: windowSettingDialog('qo.mvo'),
  },
  {
    id: 'view.overrides',
    label: 'Graphic Overrides',
    project: true,
    offIn: ['layout'],
    Dialog: windowSettingDialog('qo.override'),
  },

  {
    id: 'std.guides',
    label: 'Create Guide Line Segment',
    icon: GuideSegmentIcon,
    keys: ['Shift+L'],
    isOn: isDrawing('guide'),
  },
  { id: 'std.measure', label: 'Measure', icon: MeasureIcon, isOn: isDrawing('measure') },
  {
    id: 'guides.removeAll',
    label: 'Remove All Guide Lines',
    icon: RemoveGuidesIcon,
    run: ({ store }) => store.getState().clearGuides(),
  },
  {
    id: 'std.grids',
    label: 'Grid Snap',
    icon: GridSnapIcon,
    keys: ['Shift+S'],
    isOn: ({ snapGrid }) => snapGrid,
    run({ store }) {
      const { snapGrid, snapGridStep, setSnapGrid } = store.getState();
      setSnapGrid(!snapGrid);
      toast.message(
        snapGrid
          ? 'Snap to the grid is off.'
          : `Snapping to a ${lengthText(snapGridStep)} grid where nothing else snaps.`,
      );
    },
  },
  { id: 'options.snaps', label: 'Snap Point Options', icon: SnapPointValuesIcon, Dialog: SnapPointOptions },
  {
    id: 'view.gridSnapOptions',
    label: 'Grid Snap Options',
    icon: GridBackgroundIcon,
    Dialog: SnapPointOptions,
  },
  {
    id: 'std.magicWand',
    label: 'Outline Polygon with Magic Wand',
    isOn: ({ wandArmed }) => wandArmed,
    run({ store }) {
      const isArmed = !store.getState().wandArmed;
      store.getState().armWand(isArmed);
      toast.message(
        isArmed
          ? 'Magic Wand: with Slab, Fill or Zone, click inside walls to take the space’s outline (Space-click does it once).'
          : 'Magic Wand off.',
      );
    },
  },
  {
    id: 'edit.refLine.show',
    label: 'Show Reference Lines',
    isOn: ({ showRefLines }) => showRefLines,
    run: ({ store }) => store.getState().toggleRefLines(),
  },
]);

function isDrawing(tool: string): EditorCommand['isOn'] {
  return ({ drawTool }) => drawTool === tool;
}

export const viewMenu = menu(
  'View',
  'view.guideLines',
  'std.guides',
  'view.snapGuides',
  'view.snapPoints',
  'options.snaps',
  'std.grids',
  'view.gridSnapOptions',
  'view.distanceGuides',
  'view.distanceGuideOptions',
  menu('Zoom', 'view.zoomSelection', 'view.fit', 'view.zoomIn', 'view.zoomOut'),
  'view.orbit',
);

/** Returns the documentation tools, beginning with the given ones in their order. All others follow. */
function documentingTools(...first: Parameters<typeof drawingCommand>[0][]): readonly EditorCommand[] {
  const named = first.map(drawingCommand);
  const isNamed = (id: string) => named.some((command) => command.id === id);
  return [...named, ...toolsOf('document').filter(({ id }) => !isNamed(id))];
}

export const documentMenu = menu(
  'Document',
  menu(
    'Documenting Tools',
    ...toolsOf('viewpoint'),
    'document.newWorksheet',
    ...documentingTools(
      dimensionTool,
      levelDimensionTool,
      radialDimensionTool,
      angleDimensionTool,
      textTool,
      labelTool,
      gridElementTool,
      fillTool,
      lineTool,
      arcTool,
      polylineTool,
      splineTool,
      hotspotTool,
      drawingTool,
    ),
  ),
  menu(
    'Layers',
    'view.layers',
    'document.showAllLayers',
    menu(
      'Layer Extras',
      'document.layers.toggleShow',
      'document.layers.toggleLock',
      'document.layers.hideSelection',
      'document.layers.lockSelection',
      'document.layers.unlockSelection',
      'document.layers.hideAll',
      'document.layers.lockAll',
      'document.layers.undo',
      'document.layers.redo',
    ),
  ),
  'view.structureDisplay',
  'options.penSets',
  'view.mvo',
  'view.overrides',
  'design.designOptions',
  menu('Layout Book', 'document.newLayout', 'document.layoutSettings'),
  'document.placeOnLayout',
  'document.publish',
);

export const windowMenu = (palettes: readonly EditorPalette<PaletteId>[]) =>
  menu(
    'Window',
    menu('Navigate', 'window.floorPlan', 'document.sections', 'window.3d', 'document.layouts'),
    'window.closeTab',
    'window.overview',
    menu('Palettes', ...palettes.map(paletteSwitch), 'window.favorites', 'view.quickLayers'),
  );
