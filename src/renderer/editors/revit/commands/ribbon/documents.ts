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
import { commandRibbonItem, largeRibbonItem } from './items';

export const insertTab: RibbonTab = {
  id: 'insert',
  label: 'Insert',
  groups: [
    {
      label: 'Link',
      items: [
        largeRibbonItem('ins.linkRevit', 'Link Revit', Link, { phase: 5 }),
        largeRibbonItem('ins.linkIfc', 'Link IFC', Link, { phase: 5 }),
        largeRibbonItem('ins.linkCad', 'Link CAD', Link, { phase: 5 }),
        commandRibbonItem('ins.linkTopography', 'Link Topography', Mountain, 5),
        commandRibbonItem('ins.dwfMarkup', 'DWF Markup', Highlighter, 5),
        commandRibbonItem('ins.decal', 'Decal', Sticker, 5),
        commandRibbonItem('ins.pointCloud', 'Point Cloud', CirclesSmall, 5),
        commandRibbonItem('ins.coordinationModel', 'Coordination Model', Boxes, 5),
        commandRibbonItem('ins.manageLinks', 'Manage Links', LinkHorizontal, 5),
      ],
    },
    {
      label: 'Import',
      items: [
        largeRibbonItem('ins.importCad', 'Import CAD', Import, { phase: 5 }),
        commandRibbonItem('ins.importGbxml', 'Import gbXML', FileInput, 5),
        commandRibbonItem('ins.insertFromFile', 'Insert from File', FileDown, 5),
        commandRibbonItem('ins.image', 'Image', ImageIcon, 5),
        commandRibbonItem('ins.manageImages', 'Manage Images', Images, 5),
      ],
    },
    {
      label: 'Load from Library',
      items: [
        largeRibbonItem('ins.loadFamily', 'Load Family', PackagePlus),
        largeRibbonItem('ins.loadAutodeskFamily', 'Load Autodesk Family', PackageOpen, { phase: 5 }),
        commandRibbonItem('ins.loadAsGroup', 'Load as Group', Group, 5),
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
        largeRibbonItem('ann.aligned', 'Aligned', RulerDimensionLine, {
          phase: 5,
          action: 'tool',
          shortcut: 'DI',
        }),
        largeRibbonItem('ann.linear', 'Linear', MoveHorizontal, { phase: 5, action: 'tool' }),
        commandRibbonItem('ann.angular', 'Angular', Angle, 5),
        commandRibbonItem('ann.radial', 'Radial', Radius, 5),
        commandRibbonItem('ann.diameter', 'Diameter', Diameter, 5),
        commandRibbonItem('ann.arcLength', 'Arc Length', Rainbow, 5),
        largeRibbonItem('ann.spotElevation', 'Spot Elevation', Crosshair, {
          phase: 5,
          action: 'tool',
          shortcut: 'EL',
        }),
        commandRibbonItem('ann.spotCoordinate', 'Spot Coordinate', LocateFixed, 5),
        commandRibbonItem('ann.spotSlope', 'Spot Slope', TrendingUp, 5),
      ],
    },
    {
      label: 'Detail',
      items: [
        largeRibbonItem('ann.detailLine', 'Detail Line', PenLine, {
          phase: 5,
          action: 'tool',
          shortcut: 'DL',
        }),
        largeRibbonItem('ann.region', 'Region', VectorPolygon, { phase: 5, action: 'tool' }),
        commandRibbonItem('ann.component', 'Component', Shapes, 5),
        largeRibbonItem('ann.revisionCloud', 'Revision Cloud', Cloud, { phase: 5, action: 'tool' }),
        commandRibbonItem('ann.detailGroup', 'Detail Group', Group, 5),
        commandRibbonItem('ann.insulation', 'Insulation', AudioWaveform, 5),
      ],
    },
    {
      label: 'Text',
      items: [
        largeRibbonItem('ann.text', 'Text', Type, { phase: 5, action: 'tool', shortcut: 'TX' }),
        commandRibbonItem('ann.checkSpelling', 'Check Spelling', SpellCheck, 5),
        commandRibbonItem('ann.findReplace', 'Find/ Replace', Replace, 5),
      ],
    },
    {
      label: 'Tag',
      items: [
        largeRibbonItem('ann.tagByCategory', 'Tag by Category', Tag, {
          phase: 5,
          action: 'tool',
          shortcut: 'TG',
        }),
        largeRibbonItem('ann.tagAll', 'Tag All', Tags, { phase: 5, action: 'tool' }),
        commandRibbonItem('ann.beamAnnotations', 'Beam Annotations', Ruler, 5),
        commandRibbonItem('ann.multiCategory', 'Multi- Category', TagPlus, 5),
        commandRibbonItem('ann.materialTag', 'Material Tag', SwatchBook, 5),
        commandRibbonItem('ann.areaTag', 'Area Tag', Tag, 5),
        largeRibbonItem('ann.roomTag', 'Room Tag', Tag, { phase: 5, action: 'tool', shortcut: 'RT' }),
        largeRibbonItem('ann.spaceTag', 'Space Tag', Tag, { phase: 5, action: 'tool' }),
        commandRibbonItem('ann.viewReference', 'View Reference', SquareArrowUpRight, 5),
        commandRibbonItem('ann.treadNumber', 'Tread Number', ListOrdered, 5),
        largeRibbonItem('ann.keynote', 'Keynote', KeySquare, { phase: 5, action: 'tool' }),
      ],
    },
    {
      label: 'Color Fill',
      items: [
        commandRibbonItem('ann.ductLegend', 'Duct Legend', ChartBar, 5),
        commandRibbonItem('ann.pipeLegend', 'Pipe Legend', ChartBar, 5),
        commandRibbonItem('ann.colorFillLegend', 'Color Fill Legend', Palette, 5),
      ],
    },
    {
      label: 'Symbol',
      items: [
        commandRibbonItem('ann.symbol', 'Symbol', Shapes, 5),
        commandRibbonItem('ann.spanDirection', 'Span Direction', ArrowLeftRight, 5),
        commandRibbonItem('ann.stairPath', 'Stair Path', Route, 5),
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
        largeRibbonItem('ana.space', 'Space', BoxDashed, { action: 'tool', shortcut: 'SP' }),
        commandRibbonItem('ana.spaceSeparator', 'Space Separator', SeparatorVertical),
        commandRibbonItem('ana.spaceTag', 'Space Tag', Tag, 5),
        commandRibbonItem('ana.zone', 'Zone', LayoutPanelLeft),
      ],
    },
    {
      label: 'Reports & Schedules',
      items: [
        commandRibbonItem('ana.loads', 'Heating and Cooling Loads', Thermometer, 5),
        commandRibbonItem('ana.panelSchedules', 'Panel Schedules', TableProperties, 5),
        largeRibbonItem('ana.schedule', 'Schedule/ Quantities', Table, { phase: 5 }),
      ],
    },
    {
      label: 'Check Systems',
      items: [
        commandRibbonItem('ana.checkDuct', 'Check Duct Systems', CircleCheck, 5),
        commandRibbonItem('ana.checkPipe', 'Check Pipe Systems', CircleCheck, 5),
        commandRibbonItem('ana.checkCircuits', 'Check Circuits', CircleCheck, 5),
        commandRibbonItem('ana.showDisconnects', 'Show Disconnects', Unplug, 5),
      ],
    },
    {
      label: 'Color Fill',
      items: [
        commandRibbonItem('ana.ductLegend', 'Duct Legend', ChartBar, 5),
        commandRibbonItem('ana.pipeLegend', 'Pipe Legend', ChartBar, 5),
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
        commandRibbonItem('mas.showMass', 'Show Mass', Eye, 5),
        largeRibbonItem('mas.inPlaceMass', 'In-Place Mass', Cuboid, { phase: 5 }),
        largeRibbonItem('mas.placeMass', 'Place Mass', Box, { phase: 5 }),
      ],
    },
    {
      label: 'Model by Face',
      items: [
        commandRibbonItem('mas.curtainSystem', 'Curtain System', Grid3x3, 5),
        commandRibbonItem('mas.roof', 'Roof', House, 5),
        commandRibbonItem('mas.wall', 'Wall', BrickWall, 5),
        commandRibbonItem('mas.floor', 'Floor', Layers2, 5),
      ],
    },
    {
      label: 'Model Site',
      items: [
        largeRibbonItem('mas.toposolid', 'Toposolid', Mountain, { phase: 5 }),
        commandRibbonItem('mas.siteComponent', 'Site Component', TreeDeciduous, 5),
        commandRibbonItem('mas.parkingComponent', 'Parking Component', ParkingMeter, 5),
        commandRibbonItem('mas.buildingPad', 'Building Pad', Square, 5),
      ],
    },
    {
      label: 'Modify Site',
      items: [
        commandRibbonItem('mas.splitSurface', 'Split Surface', Split, 5),
        commandRibbonItem('mas.mergeSurfaces', 'Merge Surfaces', Merge, 5),
        commandRibbonItem('mas.subregion', 'Subregion', SquareDashed, 5),
        commandRibbonItem('mas.propertyLine', 'Property Line', Fence, 5),
        commandRibbonItem('mas.gradedRegion', 'Graded Region', MountainSnow, 5),
        commandRibbonItem('mas.labelContours', 'Label Contours', WavesHorizontal, 5),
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
      items: [commandRibbonItem('col.editingRequests', 'Editing Requests', Mail, 5)],
    },
    {
      label: 'Manage Collaboration',
      items: [
        largeRibbonItem('col.collaborate', 'Collaborate', Users, { phase: 5 }),
        largeRibbonItem('col.worksets', 'Worksets', Layers, { phase: 5 }),
        commandRibbonItem('col.activeWorkset', 'Active Workset', LayersPlus, 5),
        commandRibbonItem('col.grayInactive', 'Gray Inactive Worksets', Contrast, 5),
      ],
    },
    {
      label: 'Synchronize',
      items: [
        largeRibbonItem('col.sync', 'Synchronize with Central', RefreshCw, {
          phase: 2,
          action: 'ops',
          write: true,
        }),
        commandRibbonItem('col.reloadLatest', 'Reload Latest', CloudDownload, 5),
        commandRibbonItem('col.relinquish', 'Relinquish All Mine', LockOpen, 5),
      ],
    },
    {
      label: 'Manage Models',
      items: [
        commandRibbonItem('col.showHistory', 'Show History', History, 5),
        commandRibbonItem('col.restoreBackup', 'Restore Backup', DatabaseBackup, 5),
      ],
    },
    {
      label: 'Coordinate',
      items: [
        largeRibbonItem('col.copyMonitor', 'Copy/ Monitor', CopyCheck, { phase: 5 }),
        commandRibbonItem('col.coordinationReview', 'Coordination Review', ClipboardCheck, 5),
        commandRibbonItem('col.coordinationSettings', 'Coordination Settings', Settings2, 5),
        commandRibbonItem('col.reconcileHosting', 'Reconcile Hosting', Anchor, 5),
        largeRibbonItem('col.interferenceCheck', 'Interference Check', SquaresIntersect, { phase: 5 }),
      ],
    },
  ],
};
