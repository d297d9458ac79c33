import {
  Axis3d,
  Bell,
  Blocks,
  Box,
  Camera,
  CircleHelp,
  Cloud,
  Code,
  Filter,
  FolderOpen,
  GraduationCap,
  Grid2x2,
  History,
  Image,
  Layers,
  Layers2,
  Library,
  Lightbulb,
  type LucideIcon,
  Magnet,
  Monitor,
  MousePointerSquareDashed,
  Move3d,
  Palette,
  PanelsTopLeft,
  Ruler,
  ScanEye,
  SlidersHorizontal,
  Spline,
  Square,
  StickyNote,
  Sun,
  Tags,
  Waypoints,
  Workflow,
  Wrench,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { RhinoShowRequest } from '../../../../shared/cad/rhino/link';
import {
  RhinoBlocksPanel,
  RhinoLayoutsPanel,
  RhinoLinetypesPanel,
  RhinoMaterialsPanel,
} from '../panels/documentTables';
import { RhinoDocumentTextPanel, RhinoHistoryPanel, RhinoNotesPanel } from '../panels/documentTexts';
import { RhinoLayersPanel } from '../panels/layers/RhinoLayersPanel';
import {
  RhinoLayerStatesPanel,
  RhinoNamedCPlanesPanel,
  RhinoNamedPositionsPanel,
  RhinoNamedViewsPanel,
} from '../panels/namedItems';
import { RhinoPropertiesPanel } from '../panels/properties/RhinoPropertiesPanel';
import { RhinoDisplayPanel } from '../panels/RhinoDisplayPanel';
import { RhinoHelpPanel } from '../panels/RhinoHelpPanel';
import { RhinoOsnapPanel } from '../panels/RhinoOsnapPanel';
import { RhinoGroundPlanePanel, RhinoLightsPanel, RhinoSunPanel } from '../panels/rendering';

export type RhinoPanelSpec = {
  readonly id: string;
  readonly label: string;
  readonly icon: LucideIcon;
} & (
  | { readonly body: ComponentType; readonly rhino?: undefined }
  /** It stays in Rhino, and a click opens it there. */
  | {
      readonly rhino: { readonly what: string; readonly target: RhinoShowRequest };
      readonly body?: undefined;
    }
);

const own = (id: string, label: string, icon: LucideIcon, body: ComponentType): RhinoPanelSpec => ({
  id,
  label,
  icon,
  body,
});

const inRhino = (
  id: string,
  label: string,
  icon: LucideIcon,
  what: string,
  target: RhinoShowRequest,
): RhinoPanelSpec => ({ id, label, icon, rhino: { what, target } });

/** In the order of their names. */
export const rhinoPanelRegistry: readonly RhinoPanelSpec[] = [
  own('blocks', 'Block Definitions', Blocks, RhinoBlocksPanel),
  inRhino('box_edit', 'BoxEdit', Box, 'Edits object size and position by numbers, in Rhino.', {
    panel: 'box_edit',
  }),
  own('history', 'Command History', History, RhinoHistoryPanel),
  own('display', 'Display', Monitor, RhinoDisplayPanel),
  own('document_text', 'Document User Text', Tags, RhinoDocumentTextPanel),
  inRhino('environments', 'Environments', Cloud, 'Rendering environments are edited in Rhino.', {
    panel: 'environments',
  }),
  inRhino(
    ...(['file_explorer', 'File Explorer', FolderOpen] as const),
    "Rhino's file browser. Dolva's project files are on the left.",
    { panel: 'file_explorer' },
  ),
  inRhino('grasshopper', 'Grasshopper', Workflow, 'Grasshopper runs in Rhino.', { script: '_Grasshopper' }),
  own('ground_plane', 'Ground Plane', Square, RhinoGroundPlanePanel),
  own('help', 'Help', CircleHelp, RhinoHelpPanel),
  own('layer_states', 'Layer States', Layers2, RhinoLayerStatesPanel),
  own('layers', 'Layers', Layers, RhinoLayersPanel),
  own('layouts', 'Layouts', PanelsTopLeft, RhinoLayoutsPanel),
  own('lights', 'Lights', Lightbulb, RhinoLightsPanel),
  own('linetypes', 'Linetypes', Spline, RhinoLinetypesPanel),
  inRhino('macro_editor', 'Macro Editor', Code, 'Macros are written and run in Rhino.', {
    script: '_MacroEditor',
  }),
  own('materials', 'Materials', Palette, RhinoMaterialsPanel),
  inRhino('mesh_repair', 'Mesh Repair', Wrench, 'Mesh repair is a guided process in Rhino.', {
    script: '_MeshRepair',
  }),
  inRhino('move_uvn', 'Move UVN', Waypoints, 'Moves control points, which are edited in Rhino.', {
    script: '_MoveUVN',
  }),
  own('named_cplanes', 'Named CPlanes', Axis3d, RhinoNamedCPlanesPanel),
  own('named_positions', 'Named Positions', Move3d, RhinoNamedPositionsPanel),
  inRhino(
    ...(['named_selections', 'Named Selections', MousePointerSquareDashed] as const),
    'Rhino gives plug-ins no access to named selections.',
    { script: '_NamedSelections' },
  ),
  own('named_views', 'Named Views', ScanEye, RhinoNamedViewsPanel),
  own('notes', 'Notes', StickyNote, RhinoNotesPanel),
  inRhino('notifications', 'Notifications', Bell, "Rhino's own notifications.", { script: '_Notifications' }),
  own('osnap', 'Osnap', Magnet, RhinoOsnapPanel),
  inRhino('point_deviation', 'Point Deviation', Ruler, 'An analysis tool that runs in Rhino.', {
    script: '_PointDeviation',
  }),
  own('properties', 'Properties', SlidersHorizontal, RhinoPropertiesPanel),
  inRhino('render_libraries', 'Render Libraries', Library, 'Render libraries are browsed in Rhino.', {
    panel: 'libraries',
  }),
  inRhino(
    ...(['rendering', 'Rendering', Image] as const),
    "Rhino's render settings. Dolva's own renders are in the toolbar.",
    { panel: 'rendering' },
  ),
  inRhino('selection_filters', 'Selection Filters', Filter, 'Filters what Rhino selects.', {
    script: '_SelectionFilter',
  }),
  inRhino('snapshots', 'Snapshots', Camera, 'Snapshots are saved and restored in Rhino.', {
    script: '_Snapshots',
  }),
  own('sun', 'Sun', Sun, RhinoSunPanel),
  inRhino('textures', 'Textures', Grid2x2, 'Textures are edited in Rhino.', { panel: 'textures' }),
  inRhino('tutorials', 'Tutorials', GraduationCap, "Rhino's tutorials.", { script: '_Tutorials' }),
];

export const rhinoPanels: ReadonlyMap<string, RhinoPanelSpec> = new Map(
  rhinoPanelRegistry.map((panel) => [panel.id, panel]),
);
