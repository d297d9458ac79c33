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
import { commandRibbonItem, largeRibbonItem } from './items';

export const architectureTab: RibbonTab = {
  id: 'architecture',
  label: 'Architecture',
  groups: [
    {
      label: 'Build',
      items: [
        largeRibbonItem('arch.wall', 'Wall', BrickWall, { action: 'tool', shortcut: 'WA' }),
        largeRibbonItem('arch.door', 'Door', DoorOpen, { action: 'tool', shortcut: 'DR' }),
        largeRibbonItem('arch.window', 'Window', Grid2x2, { action: 'tool', shortcut: 'WN' }),
        largeRibbonItem('arch.component', 'Component', Armchair, { action: 'tool', shortcut: 'CM' }),
        largeRibbonItem('arch.column', 'Column', Cylinder, { action: 'tool', shortcut: 'CL' }),
        largeRibbonItem('arch.roof', 'Roof', House, { action: 'tool' }),
        largeRibbonItem('arch.ceiling', 'Ceiling', PanelTop, { action: 'tool' }),
        largeRibbonItem('arch.floor', 'Floor', Layers2, { action: 'tool' }),
        commandRibbonItem('arch.curtainSystem', 'Curtain System', Grid3x3, 5),
        commandRibbonItem('arch.curtainGrid', 'Curtain Grid', Grid3x2, 5),
        commandRibbonItem('arch.mullion', 'Mullion', Columns3, 5),
      ],
    },
    {
      label: 'Circulation',
      items: [
        largeRibbonItem('arch.railing', 'Railing', Fence, { action: 'tool' }),
        commandRibbonItem('arch.ramp', 'Ramp', TriangleRight, 5),
        largeRibbonItem('arch.stair', 'Stair', StairsArrowUpRight, { action: 'tool' }),
      ],
    },
    {
      label: 'Model',
      items: [
        commandRibbonItem('arch.modelText', 'Model Text', TypeOutline),
        commandRibbonItem('arch.modelLine', 'Model Line', PenLine),
        commandRibbonItem('arch.modelGroup', 'Model Group', Group),
      ],
    },
    {
      label: 'Room & Area',
      items: [
        largeRibbonItem('arch.room', 'Room', SquareDashed, { action: 'tool', shortcut: 'RM' }),
        commandRibbonItem('arch.roomSeparator', 'Room Separator', SeparatorVertical),
        commandRibbonItem('arch.tagRoom', 'Tag Room', Tag, 5, { shortcut: 'RT' }),
        commandRibbonItem('arch.area', 'Area', LandPlot),
        commandRibbonItem('arch.areaBoundary', 'Area Boundary', SquareDashedBottom),
        commandRibbonItem('arch.tagArea', 'Tag Area', Tag, 5),
      ],
    },
    {
      label: 'Opening',
      items: [
        commandRibbonItem('arch.openingByFace', 'By Face', SquareBottomDashedScissors),
        commandRibbonItem('arch.openingShaft', 'Shaft', Elevator),
        commandRibbonItem('arch.openingWall', 'Wall', SquareBottomDashedScissors),
        commandRibbonItem('arch.openingVertical', 'Vertical', SquareArrowDown),
        commandRibbonItem('arch.openingDormer', 'Dormer', HousePlus),
      ],
    },
    {
      label: 'Datum',
      items: [
        largeRibbonItem('arch.level', 'Level', SeparatorHorizontal, { action: 'tool', shortcut: 'LL' }),
        largeRibbonItem('arch.grid', 'Grid', GridLines, { action: 'tool', shortcut: 'GR' }),
      ],
    },
    {
      label: 'Work Plane',
      items: [
        commandRibbonItem('arch.setWorkPlane', 'Set', SquareMousePointer, 5),
        commandRibbonItem('arch.showWorkPlane', 'Show', Eye, 5),
        commandRibbonItem('arch.refPlane', 'Ref Plane', Slash, 5, { shortcut: 'RP' }),
        commandRibbonItem('arch.viewer', 'Viewer', ScanEye, 5),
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
        largeRibbonItem('str.beam', 'Beam', Ruler, { action: 'tool', shortcut: 'BM' }),
        largeRibbonItem('str.wall', 'Wall', BrickWall, { action: 'tool' }),
        largeRibbonItem('str.column', 'Column', Cylinder, { action: 'tool' }),
        largeRibbonItem('str.floor', 'Floor', Layers2, { action: 'tool' }),
        commandRibbonItem('str.truss', 'Truss', Triangle),
        commandRibbonItem('str.brace', 'Brace', Slash, 3, { shortcut: 'BR' }),
        commandRibbonItem('str.beamSystem', 'Beam System', Rows3, 3, { shortcut: 'BS' }),
      ],
    },
    {
      label: 'Connection',
      items: [commandRibbonItem('str.connection', 'Connection', Bolt, 5)],
    },
    {
      label: 'Foundation',
      items: [
        commandRibbonItem('str.isolated', 'Isolated', Square),
        commandRibbonItem('str.wallFoundation', 'Wall', BrickWall),
        commandRibbonItem('str.slab', 'Slab', Layers2),
      ],
    },
    {
      label: 'Reinforcement',
      items: [
        commandRibbonItem('str.rebar', 'Rebar', Spline, 5),
        commandRibbonItem('str.areaReinf', 'Area', Hash, 5),
        commandRibbonItem('str.pathReinf', 'Path', Route, 5),
        commandRibbonItem('str.fabricArea', 'Fabric Area', Hash, 5),
      ],
    },
    {
      label: 'Model',
      items: [
        commandRibbonItem('str.modelText', 'Model Text', TypeOutline),
        commandRibbonItem('str.modelLine', 'Model Line', PenLine),
        commandRibbonItem('str.modelGroup', 'Model Group', Group),
      ],
    },
    {
      label: 'Opening',
      items: [
        commandRibbonItem('str.openingByFace', 'By Face', SquareBottomDashedScissors),
        commandRibbonItem('str.openingShaft', 'Shaft', Elevator),
        commandRibbonItem('str.openingWall', 'Wall', SquareBottomDashedScissors),
        commandRibbonItem('str.openingVertical', 'Vertical', SquareArrowDown),
      ],
    },
    {
      label: 'Datum',
      items: [
        largeRibbonItem('str.level', 'Level', SeparatorHorizontal, { action: 'tool' }),
        largeRibbonItem('str.grid', 'Grid', GridLines, { action: 'tool' }),
      ],
    },
    {
      label: 'Work Plane',
      items: [
        commandRibbonItem('str.setWorkPlane', 'Set', SquareMousePointer, 5),
        commandRibbonItem('str.showWorkPlane', 'Show', Eye, 5),
        commandRibbonItem('str.refPlane', 'Ref Plane', Slash, 5),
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
        largeRibbonItem('sys.duct', 'Duct', Wind, { action: 'tool', shortcut: 'DT' }),
        commandRibbonItem('sys.ductPlaceholder', 'Duct Placeholder', BoxDashed),
        largeRibbonItem('sys.flexDuct', 'Flex Duct', LineSquiggle, { action: 'tool', shortcut: 'FD' }),
        commandRibbonItem('sys.ductAccessory', 'Duct Accessory', Blinds, 3, { shortcut: 'DA' }),
        largeRibbonItem('sys.ductFitting', 'Duct Fitting', CornerDownRight, {
          action: 'tool',
          shortcut: 'DF',
        }),
        largeRibbonItem('sys.airTerminal', 'Air Terminal', AirVent, { action: 'tool', shortcut: 'AT' }),
        commandRibbonItem('sys.convertFlex', 'Convert to Flex Duct', Repeat2),
        largeRibbonItem('sys.mechEquipment', 'Mechanical Equipment', Fan, { action: 'tool', shortcut: 'ME' }),
      ],
    },
    {
      label: 'Mechanical',
      items: [commandRibbonItem('sys.mechSettings', 'Mechanical Settings', Settings2, 5)],
    },
    {
      label: 'Plumbing & Piping',
      items: [
        largeRibbonItem('sys.pipe', 'Pipe', Cylinder, { action: 'tool', shortcut: 'PI' }),
        commandRibbonItem('sys.pipePlaceholder', 'Pipe Placeholder', BoxDashed),
        commandRibbonItem('sys.parallelPipes', 'Parallel Pipes', Equal),
        commandRibbonItem('sys.flexPipe', 'Flex Pipe', LineSquiggle, 3, { shortcut: 'FP' }),
        commandRibbonItem('sys.pipeAccessory', 'Pipe Accessory', Faucet, 3, { shortcut: 'PA' }),
        largeRibbonItem('sys.pipeFitting', 'Pipe Fitting', CornerDownRight, {
          action: 'tool',
          shortcut: 'PF',
        }),
        largeRibbonItem('sys.plumbingFixture', 'Plumbing Fixture', Bath, { action: 'tool', shortcut: 'PX' }),
        commandRibbonItem('sys.sprinkler', 'Sprinkler', ShowerHead, 3, { shortcut: 'SK' }),
      ],
    },
    {
      label: 'Electrical',
      items: [
        commandRibbonItem('sys.wire', 'Wire', Cable, 3, { shortcut: 'EW' }),
        largeRibbonItem('sys.cableTray', 'Cable Tray', Rows2, { action: 'tool', shortcut: 'CT' }),
        largeRibbonItem('sys.conduit', 'Conduit', Minus, { action: 'tool', shortcut: 'CN' }),
        commandRibbonItem('sys.parallelConduits', 'Parallel Conduits', Equal),
        largeRibbonItem('sys.cableTrayFitting', 'Cable Tray Fitting', CornerDownRight, {
          action: 'tool',
          shortcut: 'TF',
        }),
        largeRibbonItem('sys.conduitFitting', 'Conduit Fitting', CornerDownRight, {
          action: 'tool',
          shortcut: 'NF',
        }),
        largeRibbonItem('sys.electricalEquipment', 'Electrical Equipment', Zap, {
          action: 'tool',
          shortcut: 'EE',
        }),
        commandRibbonItem('sys.device', 'Device', Plug),
        largeRibbonItem('sys.lightingFixture', 'Lighting Fixture', LampCeiling, {
          action: 'tool',
          shortcut: 'LF',
        }),
      ],
    },
    {
      label: 'Model',
      items: [
        largeRibbonItem('sys.component', 'Component', Armchair, { action: 'tool', shortcut: 'CM' }),
        commandRibbonItem('sys.modelText', 'Model Text', TypeOutline),
        commandRibbonItem('sys.modelLine', 'Model Line', PenLine),
        commandRibbonItem('sys.modelGroup', 'Model Group', Group),
      ],
    },
    {
      label: 'Work Plane',
      items: [
        commandRibbonItem('sys.setWorkPlane', 'Set', SquareMousePointer, 5),
        commandRibbonItem('sys.showWorkPlane', 'Show', Eye, 5),
        commandRibbonItem('sys.refPlane', 'Ref Plane', Slash, 5),
      ],
    },
  ],
};
