import {
  AirVent,
  Armchair,
  Bath,
  Blinds,
  Bolt,
  BoxDashed,
  BrickWall,
  Cable,
  Columns3,
  CornerDownRight,
  Cylinder,
  DoorOpen,
  Elevator,
  Equal,
  Eye,
  Fan,
  Faucet,
  Fence,
  Grid2x2,
  Grid3x2,
  Grid3x3,
  GridLines,
  Group,
  Hash,
  House,
  HousePlus,
  LampCeiling,
  LandPlot,
  Layers2,
  LineSquiggle,
  Minus,
  PanelTop,
  PenLine,
  Plug,
  Repeat2,
  Route,
  Rows2,
  Rows3,
  Ruler,
  ScanEye,
  SeparatorHorizontal,
  SeparatorVertical,
  Settings2,
  ShowerHead,
  Slash,
  Spline,
  Square,
  SquareArrowDown,
  SquareBottomDashedScissors,
  SquareDashed,
  SquareDashedBottom,
  SquareMousePointer,
  StairsArrowUpRight,
  Tag,
  Triangle,
  TriangleRight,
  TypeOutline,
  Wind,
  Zap,
} from 'lucide-react';
import type { RibbonTab } from '../../editorTypes';
import { beamTool } from '../../tools/beam';
import { componentTools } from '../../tools/component';
import { doorTool, windowTool } from '../../tools/doorWindow';
import { gridTools } from '../../tools/grid';
import { levelTools } from '../../tools/level';
import { fittingTools } from '../../tools/mep/fitting';
import { runTools } from '../../tools/mep/run';
import { roomTools } from '../../tools/room';
import { sketchTools } from '../../tools/sketch/sketchTool';
import { stairTool } from '../../tools/stair/stairTool';
import { structuralWallTool, wallTool } from '../../tools/wall';
import { largeRibbonItem, ribbonItem, toolRibbonItem } from './items';

export const architectureTab: RibbonTab = {
  id: 'architecture',
  label: 'Architecture',
  groups: [
    {
      label: 'Build',
      items: [
        toolRibbonItem(wallTool, 'Wall', BrickWall, { shortcut: 'WA' }),
        toolRibbonItem(doorTool, 'Door', DoorOpen, { shortcut: 'DR' }),
        toolRibbonItem(windowTool, 'Window', Grid2x2, { shortcut: 'WN' }),
        toolRibbonItem(componentTools.component, 'Component', Armchair, { shortcut: 'CM' }),
        toolRibbonItem(componentTools.column, 'Column', Cylinder, { shortcut: 'CL' }),
        toolRibbonItem(sketchTools.roof, 'Roof', House),
        toolRibbonItem(sketchTools.ceiling, 'Ceiling', PanelTop),
        toolRibbonItem(sketchTools.floor, 'Floor', Layers2),
        ribbonItem('arch.curtainSystem', 'Curtain System', Grid3x3),
        ribbonItem('arch.curtainGrid', 'Curtain Grid', Grid3x2),
        ribbonItem('arch.mullion', 'Mullion', Columns3),
      ],
    },
    {
      label: 'Circulation',
      items: [
        toolRibbonItem(sketchTools.railing, 'Railing', Fence),
        ribbonItem('arch.ramp', 'Ramp', TriangleRight),
        toolRibbonItem(stairTool, 'Stair', StairsArrowUpRight),
      ],
    },
    {
      label: 'Model',
      items: [
        ribbonItem('arch.modelText', 'Model Text', TypeOutline),
        ribbonItem('arch.modelLine', 'Model Line', PenLine),
        ribbonItem('arch.modelGroup', 'Model Group', Group),
      ],
    },
    {
      label: 'Room & Area',
      items: [
        toolRibbonItem(roomTools.room, 'Room', SquareDashed, { shortcut: 'RM' }),
        ribbonItem('arch.roomSeparator', 'Room Separator', SeparatorVertical),
        ribbonItem('arch.tagRoom', 'Tag Room', Tag, { shortcut: 'RT' }),
        ribbonItem('arch.area', 'Area', LandPlot),
        ribbonItem('arch.areaBoundary', 'Area Boundary', SquareDashedBottom),
        ribbonItem('arch.tagArea', 'Tag Area', Tag),
      ],
    },
    {
      label: 'Opening',
      items: [
        ribbonItem('arch.openingByFace', 'By Face', SquareBottomDashedScissors),
        ribbonItem('arch.openingShaft', 'Shaft', Elevator),
        ribbonItem('arch.openingWall', 'Wall', SquareBottomDashedScissors),
        ribbonItem('arch.openingVertical', 'Vertical', SquareArrowDown),
        ribbonItem('arch.openingDormer', 'Dormer', HousePlus),
      ],
    },
    {
      label: 'Datum',
      items: [
        toolRibbonItem(levelTools.architecture, 'Level', SeparatorHorizontal, { shortcut: 'LL' }),
        toolRibbonItem(gridTools.architecture, 'Grid', GridLines, { shortcut: 'GR' }),
      ],
    },
    {
      label: 'Work Plane',
      items: [
        ribbonItem('arch.setWorkPlane', 'Set', SquareMousePointer),
        ribbonItem('arch.showWorkPlane', 'Show', Eye),
        ribbonItem('arch.refPlane', 'Ref Plane', Slash, { shortcut: 'RP' }),
        ribbonItem('arch.viewer', 'Viewer', ScanEye),
      ],
    },
  ],
};

export const structureTab: RibbonTab = {
  id: 'structure',
  label: 'Structure',
  groups: [
    {
      label: 'Structure',
      items: [
        toolRibbonItem(beamTool, 'Beam', Ruler, { shortcut: 'BM' }),
        toolRibbonItem(structuralWallTool, 'Wall', BrickWall),
        toolRibbonItem(componentTools.structuralColumn, 'Column', Cylinder),
        toolRibbonItem(sketchTools.structuralFloor, 'Floor', Layers2),
        ribbonItem('str.truss', 'Truss', Triangle),
        ribbonItem('str.brace', 'Brace', Slash, { shortcut: 'BR' }),
        ribbonItem('str.beamSystem', 'Beam System', Rows3, { shortcut: 'BS' }),
      ],
    },
    {
      label: 'Connection',
      items: [ribbonItem('str.connection', 'Connection', Bolt)],
    },
    {
      label: 'Foundation',
      items: [
        ribbonItem('str.isolated', 'Isolated', Square),
        ribbonItem('str.wallFoundation', 'Wall', BrickWall),
        ribbonItem('str.slab', 'Slab', Layers2),
      ],
    },
    {
      label: 'Reinforcement',
      items: [
        ribbonItem('str.rebar', 'Rebar', Spline),
        ribbonItem('str.areaReinf', 'Area', Hash),
        ribbonItem('str.pathReinf', 'Path', Route),
        ribbonItem('str.fabricArea', 'Fabric Area', Hash),
      ],
    },
    {
      label: 'Model',
      items: [
        ribbonItem('str.modelText', 'Model Text', TypeOutline),
        ribbonItem('str.modelLine', 'Model Line', PenLine),
        ribbonItem('str.modelGroup', 'Model Group', Group),
      ],
    },
    {
      label: 'Opening',
      items: [
        ribbonItem('str.openingByFace', 'By Face', SquareBottomDashedScissors),
        ribbonItem('str.openingShaft', 'Shaft', Elevator),
        ribbonItem('str.openingWall', 'Wall', SquareBottomDashedScissors),
        ribbonItem('str.openingVertical', 'Vertical', SquareArrowDown),
      ],
    },
    {
      label: 'Datum',
      items: [
        toolRibbonItem(levelTools.structure, 'Level', SeparatorHorizontal),
        toolRibbonItem(gridTools.structure, 'Grid', GridLines),
      ],
    },
    {
      label: 'Work Plane',
      items: [
        ribbonItem('str.setWorkPlane', 'Set', SquareMousePointer),
        ribbonItem('str.showWorkPlane', 'Show', Eye),
        ribbonItem('str.refPlane', 'Ref Plane', Slash),
      ],
    },
  ],
};

export const systemsTab: RibbonTab = {
  id: 'systems',
  label: 'Systems',
  groups: [
    {
      label: 'HVAC',
      items: [
        toolRibbonItem(runTools.duct, 'Duct', Wind, { shortcut: 'DT' }),
        ribbonItem('sys.ductPlaceholder', 'Duct Placeholder', BoxDashed),
        largeRibbonItem('sys.flexDuct', 'Flex Duct', LineSquiggle, { shortcut: 'FD' }),
        ribbonItem('sys.ductAccessory', 'Duct Accessory', Blinds, { shortcut: 'DA' }),
        toolRibbonItem(fittingTools.duct, 'Duct Fitting', CornerDownRight, { shortcut: 'DF' }),
        toolRibbonItem(componentTools.airTerminal, 'Air Terminal', AirVent, { shortcut: 'AT' }),
        ribbonItem('sys.convertFlex', 'Convert to Flex Duct', Repeat2),
        toolRibbonItem(componentTools.mechanicalEquipment, 'Mechanical Equipment', Fan, { shortcut: 'ME' }),
      ],
    },
    {
      label: 'Mechanical',
      items: [ribbonItem('sys.mechSettings', 'Mechanical Settings', Settings2)],
    },
    {
      label: 'Plumbing & Piping',
      items: [
        toolRibbonItem(runTools.pipe, 'Pipe', Cylinder, { shortcut: 'PI' }),
        ribbonItem('sys.pipePlaceholder', 'Pipe Placeholder', BoxDashed),
        ribbonItem('sys.parallelPipes', 'Parallel Pipes', Equal),
        ribbonItem('sys.flexPipe', 'Flex Pipe', LineSquiggle, { shortcut: 'FP' }),
        ribbonItem('sys.pipeAccessory', 'Pipe Accessory', Faucet, { shortcut: 'PA' }),
        toolRibbonItem(fittingTools.pipe, 'Pipe Fitting', CornerDownRight, { shortcut: 'PF' }),
        toolRibbonItem(componentTools.plumbingFixture, 'Plumbing Fixture', Bath, { shortcut: 'PX' }),
        ribbonItem('sys.sprinkler', 'Sprinkler', ShowerHead, { shortcut: 'SK' }),
      ],
    },
    {
      label: 'Electrical',
      items: [
        ribbonItem('sys.wire', 'Wire', Cable, { shortcut: 'EW' }),
        toolRibbonItem(runTools.cableTray, 'Cable Tray', Rows2, { shortcut: 'CT' }),
        toolRibbonItem(runTools.conduit, 'Conduit', Minus, { shortcut: 'CN' }),
        ribbonItem('sys.parallelConduits', 'Parallel Conduits', Equal),
        toolRibbonItem(fittingTools.cableTray, 'Cable Tray Fitting', CornerDownRight, { shortcut: 'TF' }),
        toolRibbonItem(fittingTools.conduit, 'Conduit Fitting', CornerDownRight, { shortcut: 'NF' }),
        toolRibbonItem(componentTools.electricalEquipment, 'Electrical Equipment', Zap, { shortcut: 'EE' }),
        ribbonItem('sys.device', 'Device', Plug),
        toolRibbonItem(componentTools.lightingFixture, 'Lighting Fixture', LampCeiling, { shortcut: 'LF' }),
      ],
    },
    {
      label: 'Model',
      items: [
        toolRibbonItem(componentTools.systemsComponent, 'Component', Armchair, { shortcut: 'CM' }),
        ribbonItem('sys.modelText', 'Model Text', TypeOutline),
        ribbonItem('sys.modelLine', 'Model Line', PenLine),
        ribbonItem('sys.modelGroup', 'Model Group', Group),
      ],
    },
    {
      label: 'Work Plane',
      items: [
        ribbonItem('sys.setWorkPlane', 'Set', SquareMousePointer),
        ribbonItem('sys.showWorkPlane', 'Show', Eye),
        ribbonItem('sys.refPlane', 'Ref Plane', Slash),
      ],
    },
  ],
};
