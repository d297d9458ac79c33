import { toast } from 'sonner';
import { SnapPointOptions } from '../canvas/SnapPointOptions';
import {
  GridBackgroundIcon,
  GridSnapIcon,
  GuideSegmentIcon,
  MeasureIcon,
  RemoveGuidesIcon,
  SnapPointValuesIcon,
} from '../chrome/icons/editing';
import { windowSettingDialog } from '../chrome/quickOptions/WindowSettingDialog';
import type { ArchicadEditor, ArchicadEditorState, EditorCommand, NavigatorMapId } from '../editorTypes';
import { FavoritesPalette } from '../favorites/FavoritesPalette';
import { activeView, planViewOf, storyForPlanTab, VIEW_3D } from '../store/readers';
import { ArchicadUiPrefs, setArchicadPref } from '../uiPrefs';
import { NewWorksheetDialog } from '../views/WorksheetDialogs';
import { commandList } from './commandList';
import { WRITES } from './flags';

function showPalette(palette: string, shown = !ArchicadUiPrefs.getState().palettes[palette]): void {
  setArchicadPref('palettes', { ...ArchicadUiPrefs.getState().palettes, [palette]: shown });
}

const palette = <const Name extends string>(name: Name, label: string): EditorCommand<`window.${Name}`> => ({
  id: `window.${name}`,
  label,
  run: () => showPalette(name),
  isOn: () => ArchicadUiPrefs.getState().palettes[name] === true,
});

const navigates =
  (navigatorMap: NavigatorMapId) =>
  ({ store }: ArchicadEditor) => {
    store.getState().openNavigator(navigatorMap);
    showPalette('navigator', true);
  };

function openFloorPlan({ store }: ArchicadEditor): void {
  const { plan, openView } = store.getState();
  const view = activeView(store.getState());
  const story = plan && storyForPlanTab(view?.kind === 'plan' ? view.story : null, plan);
  if (story) openView(planViewOf(story));
}

const tellsOfLayers = () =>
  void toast.message('Choose the layers this tab shows from Layers at the right of the status line.');

/** Its command closes it again, too. */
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

/** What is shown, and how. */
export const viewCommands = commandList([
  { id: 'view.fit', label: 'Fit in Window', run: ({ model, canvas }) => (model() ?? canvas())?.fit() },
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
  palette('toolbox', 'Toolbox'),
  palette('infoBox', 'Info Box'),
  palette('navigator', 'Navigator'),
  palette('quickOptions', 'Quick Options'),
  switchedPanel('window.favorites', 'Favorites', FavoritesPalette),

  { id: 'view.layers', label: 'Layers (Model Views)…', run: tellsOfLayers },
  { id: 'view.quickLayers', label: 'Quick Layers', run: tellsOfLayers },
  { id: 'options.layers', label: 'Layers…', run: tellsOfLayers },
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
          : `Snapping to a ${Math.round(snapGridStep * 1000)} mm grid where nothing else snaps.`,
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
