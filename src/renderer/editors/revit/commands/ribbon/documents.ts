import {
  Anchor,
  Angle,
  ArrowLeftRight,
  AudioWaveform,
  Box,
  BoxDashed,
  Boxes,
  BrickWall,
  ChartBar,
  CircleCheck,
  CirclesSmall,
  ClipboardCheck,
  Cloud,
  CloudDownload,
  Contrast,
  CopyCheck,
  Crosshair,
  Cuboid,
  DatabaseBackup,
  Diameter,
  Eye,
  Fence,
  FileDown,
  FileInput,
  Grid3x3,
  Group,
  Highlighter,
  History,
  House,
  Image as ImageIcon,
  Images,
  Import,
  KeySquare,
  Layers,
  Layers2,
  LayersPlus,
  LayoutPanelLeft,
  Link,
  LinkHorizontal,
  ListOrdered,
  LocateFixed,
  LockOpen,
  Mail,
  Merge,
  Mountain,
  MountainSnow,
  MoveHorizontal,
  PackageOpen,
  PackagePlus,
  Palette,
  ParkingMeter,
  PenLine,
  Radius,
  Rainbow,
  RefreshCw,
  Replace,
  Route,
  Ruler,
  RulerDimensionLine,
  SeparatorVertical,
  Settings2,
  Shapes,
  SpellCheck,
  Split,
  Square,
  SquareArrowUpRight,
  SquareDashed,
  SquaresIntersect,
  Sticker,
  SwatchBook,
  Table,
  TableProperties,
  Tag,
  TagPlus,
  Tags,
  Thermometer,
  TreeDeciduous,
  TrendingUp,
  Type,
  Unplug,
  Users,
  VectorPolygon,
  WavesHorizontal,
} from 'lucide-react';
import type { RibbonTab } from '../../editorTypes';
import { detailLineTool } from '../../tools/annotations/detailLine';
import { dimensionTools } from '../../tools/annotations/dimension';
import { keynoteTool } from '../../tools/annotations/keynote';
import { spotElevationTool } from '../../tools/annotations/spotElevation';
import { tagTools } from '../../tools/annotations/tag';
import { tagAllTool } from '../../tools/annotations/tagAll';
import { textTool } from '../../tools/annotations/text';
import { roomTools } from '../../tools/room';
import { sketchTools } from '../../tools/sketch/sketchTool';
import { largeRibbonItem, ribbonItem, toolRibbonItem } from './items';

export const insertTab: RibbonTab = {
  id: 'insert',
  label: 'Insert',
  groups: [
    {
      label: 'Link',
      items: [
        largeRibbonItem('ins.linkRevit', 'Link Revit', Link),
        largeRibbonItem('ins.linkIfc', 'Link IFC', Link),
        largeRibbonItem('ins.linkCad', 'Link CAD', Link),
        ribbonItem('ins.linkTopography', 'Link Topography', Mountain),
        ribbonItem('ins.dwfMarkup', 'DWF Markup', Highlighter),
        ribbonItem('ins.decal', 'Decal', Sticker),
        ribbonItem('ins.pointCloud', 'Point Cloud', CirclesSmall),
        ribbonItem('ins.coordinationModel', 'Coordination Model', Boxes),
        ribbonItem('ins.manageLinks', 'Manage Links', LinkHorizontal),
      ],
    },
    {
      label: 'Import',
      items: [
        largeRibbonItem('ins.importCad', 'Import CAD', Import),
        ribbonItem('ins.importGbxml', 'Import gbXML', FileInput),
        ribbonItem('ins.insertFromFile', 'Insert from File', FileDown),
        ribbonItem('ins.image', 'Image', ImageIcon),
        ribbonItem('ins.manageImages', 'Manage Images', Images),
      ],
    },
    {
      label: 'Load from Library',
      items: [
        largeRibbonItem('ins.loadFamily', 'Load Family', PackagePlus),
        largeRibbonItem('ins.loadAutodeskFamily', 'Load Autodesk Family', PackageOpen),
        ribbonItem('ins.loadAsGroup', 'Load as Group', Group),
      ],
    },
  ],
};

export const annotateTab: RibbonTab = {
  id: 'annotate',
  label: 'Annotate',
  groups: [
    {
      label: 'Dimension',
      items: [
        toolRibbonItem(dimensionTools.aligned, 'Aligned', RulerDimensionLine, { shortcut: 'DI' }),
        toolRibbonItem(dimensionTools.linear, 'Linear', MoveHorizontal),
        ribbonItem('ann.angular', 'Angular', Angle),
        ribbonItem('ann.radial', 'Radial', Radius),
        ribbonItem('ann.diameter', 'Diameter', Diameter),
        ribbonItem('ann.arcLength', 'Arc Length', Rainbow),
        toolRibbonItem(spotElevationTool, 'Spot Elevation', Crosshair, { shortcut: 'EL' }),
        ribbonItem('ann.spotCoordinate', 'Spot Coordinate', LocateFixed),
        ribbonItem('ann.spotSlope', 'Spot Slope', TrendingUp),
      ],
    },
    {
      label: 'Detail',
      items: [
        toolRibbonItem(detailLineTool, 'Detail Line', PenLine, { shortcut: 'DL' }),
        toolRibbonItem(sketchTools.region, 'Region', VectorPolygon),
        ribbonItem('ann.component', 'Component', Shapes),
        toolRibbonItem(sketchTools.revisionCloud, 'Revision Cloud', Cloud),
        ribbonItem('ann.detailGroup', 'Detail Group', Group),
        ribbonItem('ann.insulation', 'Insulation', AudioWaveform),
      ],
    },
    {
      label: 'Text',
      items: [
        toolRibbonItem(textTool, 'Text', Type, { shortcut: 'TX' }),
        ribbonItem('ann.checkSpelling', 'Check Spelling', SpellCheck),
        ribbonItem('ann.findReplace', 'Find/ Replace', Replace),
      ],
    },
    {
      label: 'Tag',
      items: [
        toolRibbonItem(tagTools.byCategory, 'Tag by Category', Tag, { shortcut: 'TG' }),
        toolRibbonItem(tagAllTool, 'Tag All', Tags),
        ribbonItem('ann.beamAnnotations', 'Beam Annotations', Ruler),
        ribbonItem('ann.multiCategory', 'Multi- Category', TagPlus),
        ribbonItem('ann.materialTag', 'Material Tag', SwatchBook),
        ribbonItem('ann.areaTag', 'Area Tag', Tag),
        toolRibbonItem(tagTools.room, 'Room Tag', Tag, { shortcut: 'RT' }),
        toolRibbonItem(tagTools.space, 'Space Tag', Tag),
        ribbonItem('ann.viewReference', 'View Reference', SquareArrowUpRight),
        ribbonItem('ann.treadNumber', 'Tread Number', ListOrdered),
        toolRibbonItem(keynoteTool, 'Keynote', KeySquare),
      ],
    },
    {
      label: 'Color Fill',
      items: [
        ribbonItem('ann.ductLegend', 'Duct Legend', ChartBar),
        ribbonItem('ann.pipeLegend', 'Pipe Legend', ChartBar),
        ribbonItem('ann.colorFillLegend', 'Color Fill Legend', Palette),
      ],
    },
    {
      label: 'Symbol',
      items: [
        ribbonItem('ann.symbol', 'Symbol', Shapes),
        ribbonItem('ann.spanDirection', 'Span Direction', ArrowLeftRight),
        ribbonItem('ann.stairPath', 'Stair Path', Route),
      ],
    },
  ],
};

export const analyzeTab: RibbonTab = {
  id: 'analyze',
  label: 'Analyze',
  groups: [
    {
      label: 'Spaces & Zones',
      items: [
        toolRibbonItem(roomTools.space, 'Space', BoxDashed, { shortcut: 'SP' }),
        ribbonItem('ana.spaceSeparator', 'Space Separator', SeparatorVertical),
        toolRibbonItem(tagTools.analyzedSpace, 'Space Tag', Tag, { large: false }),
        ribbonItem('ana.zone', 'Zone', LayoutPanelLeft),
      ],
    },
    {
      label: 'Reports & Schedules',
      items: [
        ribbonItem('ana.loads', 'Heating and Cooling Loads', Thermometer),
        ribbonItem('ana.panelSchedules', 'Panel Schedules', TableProperties),
        largeRibbonItem('ana.schedule', 'Schedule/ Quantities', Table),
      ],
    },
    {
      label: 'Check Systems',
      items: [
        ribbonItem('ana.checkDuct', 'Check Duct Systems', CircleCheck),
        ribbonItem('ana.checkPipe', 'Check Pipe Systems', CircleCheck),
        ribbonItem('ana.checkCircuits', 'Check Circuits', CircleCheck),
        ribbonItem('ana.showDisconnects', 'Show Disconnects', Unplug),
      ],
    },
    {
      label: 'Color Fill',
      items: [
        ribbonItem('ana.ductLegend', 'Duct Legend', ChartBar),
        ribbonItem('ana.pipeLegend', 'Pipe Legend', ChartBar),
      ],
    },
  ],
};

export const massingTab: RibbonTab = {
  id: 'massing',
  label: 'Massing & Site',
  groups: [
    {
      label: 'Conceptual Mass',
      items: [
        ribbonItem('mas.showMass', 'Show Mass', Eye),
        largeRibbonItem('mas.inPlaceMass', 'In-Place Mass', Cuboid),
        largeRibbonItem('mas.placeMass', 'Place Mass', Box),
      ],
    },
    {
      label: 'Model by Face',
      items: [
        ribbonItem('mas.curtainSystem', 'Curtain System', Grid3x3),
        ribbonItem('mas.roof', 'Roof', House),
        ribbonItem('mas.wall', 'Wall', BrickWall),
        ribbonItem('mas.floor', 'Floor', Layers2),
      ],
    },
    {
      label: 'Model Site',
      items: [
        largeRibbonItem('mas.toposolid', 'Toposolid', Mountain),
        ribbonItem('mas.siteComponent', 'Site Component', TreeDeciduous),
        ribbonItem('mas.parkingComponent', 'Parking Component', ParkingMeter),
        ribbonItem('mas.buildingPad', 'Building Pad', Square),
      ],
    },
    {
      label: 'Modify Site',
      items: [
        ribbonItem('mas.splitSurface', 'Split Surface', Split),
        ribbonItem('mas.mergeSurfaces', 'Merge Surfaces', Merge),
        ribbonItem('mas.subregion', 'Subregion', SquareDashed),
        ribbonItem('mas.propertyLine', 'Property Line', Fence),
        ribbonItem('mas.gradedRegion', 'Graded Region', MountainSnow),
        ribbonItem('mas.labelContours', 'Label Contours', WavesHorizontal),
      ],
    },
  ],
};

export const collaborateTab: RibbonTab = {
  id: 'collaborate',
  label: 'Collaborate',
  groups: [
    {
      label: 'Communicate',
      items: [ribbonItem('col.editingRequests', 'Editing Requests', Mail)],
    },
    {
      label: 'Manage Collaboration',
      items: [
        largeRibbonItem('col.collaborate', 'Collaborate', Users),
        largeRibbonItem('col.worksets', 'Worksets', Layers),
        ribbonItem('col.activeWorkset', 'Active Workset', LayersPlus),
        ribbonItem('col.grayInactive', 'Gray Inactive Worksets', Contrast),
      ],
    },
    {
      label: 'Synchronize',
      items: [
        largeRibbonItem('col.sync', 'Synchronize with Central', RefreshCw, {
          write: true,
          needsCentral: true,
          run: ({ edits }) => void edits.save(true),
        }),
        ribbonItem('col.reloadLatest', 'Reload Latest', CloudDownload),
        ribbonItem('col.relinquish', 'Relinquish All Mine', LockOpen),
      ],
    },
    {
      label: 'Manage Models',
      items: [
        ribbonItem('col.showHistory', 'Show History', History),
        ribbonItem('col.restoreBackup', 'Restore Backup', DatabaseBackup),
      ],
    },
    {
      label: 'Coordinate',
      items: [
        largeRibbonItem('col.copyMonitor', 'Copy/ Monitor', CopyCheck),
        ribbonItem('col.coordinationReview', 'Coordination Review', ClipboardCheck),
        ribbonItem('col.coordinationSettings', 'Coordination Settings', Settings2),
        ribbonItem('col.reconcileHosting', 'Reconcile Hosting', Anchor),
        largeRibbonItem('col.interferenceCheck', 'Interference Check', SquaresIntersect),
      ],
    },
  ],
};
