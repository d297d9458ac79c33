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
} from './documentTables';
import { RhinoDocumentTextPanel, RhinoHistoryPanel, RhinoNotesPanel } from './documentTexts';
import { RhinoLayersPanel } from './layers/RhinoLayersPanel';
import {
  RhinoLayerStatesPanel,
  RhinoNamedCPlanesPanel,
  RhinoNamedPositionsPanel,
  RhinoNamedViewsPanel,
} from './namedItems';
import { RhinoPropertiesPanel } from './properties/RhinoPropertiesPanel';
import { RhinoDisplayPanel } from './RhinoDisplayPanel';
import { RhinoHelpPanel } from './RhinoHelpPanel';
import { RhinoOsnapPanel } from './RhinoOsnapPanel';
import { RhinoGroundPlanePanel, RhinoLightsPanel, RhinoSunPanel } from './rendering';

interface Names {
  readonly label: string;
  readonly icon: LucideIcon;
}

type OwnPanel = Names & { readonly body: ComponentType; readonly rhino?: undefined };
/** A panel that exists only in Rhino, where a button opens it. */
type RhinoPanel = Names & {
  readonly rhino: { readonly what: string; readonly target: RhinoShowRequest };
  readonly body?: undefined;
};

const own = (label: string, icon: LucideIcon, body: ComponentType): OwnPanel => ({ label, icon, body });

const inRhino = (label: string, icon: LucideIcon, what: string, target: RhinoShowRequest): RhinoPanel => ({
  label,
  icon,
  rhino: { what, target },
});

/** All panels by id, ordered by their label. */
const PANELS = {
  blocks: own('Block Definitions', Blocks, RhinoBlocksPanel),
  box_edit: inRhino('BoxEdit', Box, 'Edits object size and position by numbers, in Rhino.', {
    panel: 'box_edit',
  }),
  history: own('Command History', History, RhinoHistoryPanel),
  display: own('Display', Monitor, RhinoDisplayPanel),
  document_text: own('Document User Text', Tags, RhinoDocumentTextPanel),
  environments: inRhino('Environments', Cloud, 'Rendering environments are edited in Rhino.', {
    panel: 'environments',
  }),
  file_explorer: inRhino(
    'File Explorer',
    FolderOpen,
    "Rhino's file browser. Dolva's project files are on the left.",
    { panel: 'file_explorer' },
  ),
  grasshopper: inRhino('Grasshopper', Workflow, 'Grasshopper runs in Rhino.', { script: '_Grasshopper' }),
  ground_plane: own('Ground Plane', Square, RhinoGroundPlanePanel),
  help: own('Help', CircleHelp, RhinoHelpPanel),
  layer_states: own('Layer States', Layers2, RhinoLayerStatesPanel),
  layers: own('Layers', Layers, RhinoLayersPanel),
  layouts: own('Layouts', PanelsTopLeft, RhinoLayoutsPanel),
  lights: own('Lights', Lightbulb, RhinoLightsPanel),
  linetypes: own('Linetypes', Spline, RhinoLinetypesPanel),
  macro_editor: inRhino('Macro Editor', Code, 'Macros are written and run in Rhino.', {
    script: '_MacroEditor',
  }),
  materials: own('Materials', Palette, RhinoMaterialsPanel),
  mesh_repair: inRhino('Mesh Repair', Wrench, 'Mesh repair is a guided process in Rhino.', {
    script: '_MeshRepair',
  }),
  move_uvn: inRhino('Move UVN', Waypoints, 'Moves control points, which are edited in Rhino.', {
    script: '_MoveUVN',
  }),
  named_cplanes: own('Named CPlanes', Axis3d, RhinoNamedCPlanesPanel),
  named_positions: own('Named Positions', Move3d, RhinoNamedPositionsPanel),
  named_selections: inRhino(
    'Named Selections',
    MousePointerSquareDashed,
    'Rhino gives plug-ins no access to named selections.',
    { script: '_NamedSelections' },
  ),
  named_views: own('Named Views', ScanEye, RhinoNamedViewsPanel),
  notes: own('Notes', StickyNote, RhinoNotesPanel),
  notifications: inRhino('Notifications', Bell, "Rhino's own notifications.", { script: '_Notifications' }),
  osnap: own('Osnap', Magnet, RhinoOsnapPanel),
  point_deviation: inRhino('Point Deviation', Ruler, 'An analysis tool that runs in Rhino.', {
    script: '_PointDeviation',
  }),
  properties: own('Properties', SlidersHorizontal, RhinoPropertiesPanel),
  render_libraries: inRhino('Render Libraries', Library, 'Render libraries are browsed in Rhino.', {
    panel: 'libraries',
  }),
  rendering: inRhino('Rendering', Image, "Rhino's render settings. Dolva's own renders are in the toolbar.", {
    panel: 'rendering',
  }),
  selection_filters: inRhino('Selection Filters', Filter, 'Filters what Rhino selects.', {
    script: '_SelectionFilter',
  }),
  snapshots: inRhino('Snapshots', Camera, 'Snapshots are saved and restored in Rhino.', {
    script: '_Snapshots',
  }),
  sun: own('Sun', Sun, RhinoSunPanel),
  textures: inRhino('Textures', Grid2x2, 'Textures are edited in Rhino.', { panel: 'textures' }),
  tutorials: inRhino('Tutorials', GraduationCap, "Rhino's tutorials.", { script: '_Tutorials' }),
} satisfies Readonly<Record<string, OwnPanel | RhinoPanel>>;

export type RhinoPanelId = keyof typeof PANELS;

export type RhinoPanelSpec = (OwnPanel | RhinoPanel) & { readonly id: string };

export const rhinoPanels: ReadonlyMap<string, RhinoPanelSpec> = new Map(
  Object.entries(PANELS).map(([id, panel]) => [id, { id, ...panel }]),
);
