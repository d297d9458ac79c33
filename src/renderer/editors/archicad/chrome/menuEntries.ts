import { type CommandId, commandOf } from '../commands/table';
import { drawingCommand, toolboxGroups } from '../commands/toolbox';
import type { EditorCommand } from '../editorTypes';
import { REFERENCE_LINE_OPTIONS } from '../geometry/openings';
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

export type MenuEntry =
  | { readonly kind: 'command'; readonly command: EditorCommand }
  | { readonly kind: 'submenu'; readonly label: string; readonly entries: readonly MenuEntry[] }
  | { readonly kind: 'separator' };

type Listed = CommandId | typeof LINE | MenuEntry;

const LINE = '-';

/** Commands by their ids, with a line at each "-". */
export const menuOf = (...listed: readonly Listed[]): readonly MenuEntry[] =>
  listed.map((entry) => {
    if (typeof entry !== 'string') return entry;
    return entry === LINE ? { kind: 'separator' } : { kind: 'command', command: commandOf(entry) };
  });

const submenu = (label: string, ...listed: readonly Listed[]): MenuEntry => ({
  kind: 'submenu',
  label,
  entries: menuOf(...listed),
});

/** In this menu alone, a command bears another name. */
export const renamed = (id: CommandId, label: string): MenuEntry => ({
  kind: 'command',
  command: { ...commandOf(id), label },
});

const entryOf = (command: EditorCommand): MenuEntry => ({ kind: 'command', command });

const toolsOf = (...groups: readonly string[]) =>
  toolboxGroups.filter(({ id }) => groups.includes(id)).flatMap(({ tools }) => tools.map(entryOf));

export interface EditorMenu {
  readonly id: string;
  readonly label: string;
  readonly entries: readonly MenuEntry[];
}

const menu = (id: string, label: string, ...listed: readonly Listed[]): EditorMenu => ({
  id,
  label,
  entries: menuOf(...listed),
});

/** Where people who know Archicad look for them. */
export const archicadMenus: readonly EditorMenu[] = [
  menu(
    'file',
    'File',
    'file.new',
    'file.open',
    LINE,
    'file.save',
    'file.saveAs',
    LINE,
    submenu('Info', 'file.projectNotes'),
    LINE,
    'file.openInArchicad',
  ),
  menu(
    'edit',
    'Edit',
    'edit.undo',
    'edit.redo',
    'edit.repeat',
    LINE,
    'edit.cut',
    'edit.copy',
    'edit.paste',
    'edit.delete',
    LINE,
    'edit.selectAll',
    'edit.findSelect',
    LINE,
    submenu('Groups', 'edit.group', 'edit.ungroup', 'edit.suspendGroups'),
    submenu('Display Order', 'edit.bringToFront', 'edit.sendToBack'),
    submenu('Locking', 'edit.lock', 'edit.unlock'),
    submenu(
      'Move',
      'edit.drag',
      'edit.rotate',
      'edit.quickRotateCw',
      'edit.quickRotateCcw',
      'edit.mirror',
      'edit.elevate',
      'edit.dragCopy',
      'edit.rotateCopy',
      'edit.mirrorCopy',
      'edit.dragMultiple',
      'edit.rotateMultiple',
      'edit.multiply',
    ),
    submenu(
      'Align',
      'edit.align.left',
      'edit.align.right',
      'edit.align.top',
      'edit.align.bottom',
      'edit.align.centerH',
      'edit.align.centerV',
    ),
    submenu('Distribute', 'edit.distribute.h', 'edit.distribute.v'),
    submenu(
      'Reshape',
      'edit.trim',
      'edit.stretch',
      'edit.resize',
      'edit.split',
      'edit.fillet',
      'edit.intersect',
      'edit.adjust',
      'edit.offset',
    ),
    submenu('Element Settings', 'edit.elementSettings'),
    submenu(
      'Reference Line and Plane',
      'edit.refLine.show',
      'edit.refLine.flip',
      ...REFERENCE_LINE_OPTIONS.map(({ value }) => `edit.refLine.${value}` as const),
    ),
  ),
  menu(
    'view',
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
    submenu('Zoom', 'view.zoomSelection', 'view.fit', 'view.zoomIn', 'view.zoomOut'),
    'view.orbit',
  ),
  menu(
    'design',
    'Design',
    submenu('Architectural Tools', ...toolsOf('general', 'architectural')),
    LINE,
    'design.stories',
    submenu('Connect', 'design.trim', 'design.untrim', 'design.merge'),
    'design.solidOps',
    'std.magicWand',
  ),
  menu(
    'document',
    'Document',
    submenu(
      'Documenting Tools',
      ...toolsOf('viewpoint'),
      'document.newWorksheet',
      ...[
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
      ].map((tool) => entryOf(drawingCommand(tool))),
    ),
    submenu(
      'Layers',
      'view.layers',
      'document.showAllLayers',
      submenu(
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
    submenu('Layout Book', 'document.newLayout', 'document.layoutSettings'),
    'document.placeOnLayout',
    'document.publish',
  ),
  menu(
    'options',
    'Options',
    submenu(
      'Element Attributes',
      'options.layers',
      'options.fills',
      'options.composites',
      'options.buildingMaterials',
      'options.surfaces',
      'options.zoneCategories',
    ),
    'options.properties',
    'options.classifications',
    LINE,
    'options.projectPreferences',
    submenu('Work Environment', 'options.tracker', 'options.mirrorSelection'),
  ),
  menu('teamwork', 'Teamwork', 'teamwork.sendReceive', 'teamwork.reserve', 'teamwork.release'),
  menu(
    'window',
    'Window',
    submenu('Navigate', 'window.floorPlan', 'document.sections', 'window.3d', 'document.layouts'),
    'window.closeTab',
    'window.overview',
    submenu(
      'Palettes',
      'window.toolbox',
      'window.infoBox',
      'window.navigator',
      'window.quickOptions',
      'window.favorites',
      'view.quickLayers',
    ),
  ),
  menu('help', 'Help', 'help.addon'),
];
