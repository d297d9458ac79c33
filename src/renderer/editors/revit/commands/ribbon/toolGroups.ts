import {
  Angle,
  ArrowUpDown,
  BrickWall,
  Cable,
  Check,
  Circle,
  CircleCheck,
  Columns2,
  CornerDownRight,
  Crosshair,
  Eye,
  GitCommitHorizontal,
  GridLines,
  Hexagon,
  KeySquare,
  LayoutPanelTop,
  LineSquiggle,
  Magnet,
  Map as MapIcon,
  MousePointer2,
  MousePointerClick,
  PackagePlus,
  PanelTop,
  PenLine,
  Rainbow,
  RectangleHorizontal,
  Replace,
  Ruler,
  SeparatorHorizontal,
  SpellCheck,
  Square,
  StairsArrowUpRight,
  SwatchBook,
  Tag,
  Tags,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignStart,
  TrendingDown,
  TrendingUp,
  UserPen,
  X,
} from 'lucide-react';
import type { RibbonTab } from '../../editorTypes';
import { ribbonGroup as group, largeRibbonItem, placeRibbonItem as place, ribbonItem } from './items';

type Group = RibbonTab['groups'][number];

const LARGE = { large: true } as const;

const MODE = group(
  'Mode',
  place('place.finish', 'Finish Edit Mode', Check, LARGE),
  place('place.cancel', 'Cancel Edit Mode', X, LARGE),
);

const LINE = place('place.line', 'Line', PenLine, LARGE);
const RECTANGLE = place('place.rectangle', 'Rectangle', RectangleHorizontal, LARGE);
const POLYGON = ribbonItem('place.polygon', 'Polygon', Hexagon);
const CIRCLE = ribbonItem('place.circle', 'Circle', Circle);
const ARC = ribbonItem('place.arc', 'Arc', Rainbow);
const PICK_LINES = ribbonItem('place.pickLines', 'Pick Lines', MousePointerClick);
const ON_GRIDS = ribbonItem('place.onGrids', 'On Grids', GridLines);
const LOAD_FAMILY = group('Mode', ribbonItem('place.loadFamily', 'Load Family', PackagePlus));
const TAG_ON_PLACEMENT = ribbonItem('place.tagOnPlacement', 'Tag on Placement', Tag);
const TAG = group('Tag', TAG_ON_PLACEMENT);
const LEADER = place('place.leader', 'Leader', CornerDownRight, LARGE);

/** Returns the groups for drawing a sketch, which is either an open path or a closed boundary. */
export const sketchGroups = (isOpen = false): readonly Group[] => [
  MODE,
  group(
    'Draw',
    place('place.select', 'Modify Lines', MousePointer2),
    place('place.line', isOpen ? 'Path: Line' : 'Boundary: Line', PenLine, LARGE),
    place('place.rectangle', 'Rectangle', RectangleHorizontal),
    place('place.polygon', 'Inscribed Polygon', Hexagon),
    CIRCLE,
    ARC,
    place('place.pickWalls', 'Pick Walls', BrickWall),
    place('place.pickLines', 'Pick Lines', MousePointerClick),
  ),
];

const DRAW_LINES = group('Draw', LINE, RECTANGLE, POLYGON, CIRCLE, ARC, PICK_LINES);

const runGroups = (isPipe = false): readonly Group[] => [
  group(
    'Placement Tools',
    place('place.autoConnect', 'Automatically Connect', Magnet),
    place('place.inheritElevation', 'Inherit Elevation', ArrowUpDown),
    place('place.inheritSize', 'Inherit Size', Ruler),
  ),
  group('Justification', place('place.justification', 'Justification', SeparatorHorizontal, LARGE)),
  ...(isPipe
    ? [
        group(
          'Sloped Piping',
          place('place.slopeUp', 'Slope Up', TrendingUp),
          place('place.slopeDown', 'Slope Down', TrendingDown),
          place('place.slopeOff', 'Slope Off', X),
        ),
      ]
    : []),
  TAG,
];

const roomGroups = (label: string): readonly Group[] => [
  group(label, place('place.highlightBoundaries', 'Highlight Boundaries', Eye, LARGE), TAG_ON_PLACEMENT),
];

const TAGGING = [group('Tag', LEADER, ribbonItem('place.loadedTags', 'Loaded Tags And Symbols', Tags))];

/** Ribbon groups shown while a tool runs, keyed by tool. */
export const TOOL_GROUPS = {
  wall: [
    group(
      'Draw',
      LINE,
      RECTANGLE,
      POLYGON,
      CIRCLE,
      ARC,
      PICK_LINES,
      ribbonItem('place.pickFaces', 'Pick Faces', Square),
    ),
  ],
  door: [LOAD_FAMILY, TAG],
  window: [LOAD_FAMILY, TAG],
  component: [
    LOAD_FAMILY,
    group(
      'Placement',
      place('place.onLevel', 'Place on Level', SeparatorHorizontal, LARGE),
      ribbonItem('place.verticalFace', 'Place on Vertical Face', Columns2),
      ribbonItem('place.face', 'Place on Face', Square),
      ribbonItem('place.workPlane', 'Place on Work Plane', LayoutPanelTop),
    ),
    TAG,
  ],
  duct: runGroups(),
  pipe: runGroups(true),
  cableTray: runGroups(),
  conduit: runGroups(),
  fitting: [LOAD_FAMILY, group('Connect', place('place.finish', 'Connect Ends', Cable, LARGE))],
  beam: [group('Draw', LINE, ARC, PICK_LINES, ON_GRIDS), group('Multiple', ON_GRIDS), TAG],
  floor: sketchGroups(),
  roof: sketchGroups(),
  railing: sketchGroups(true),
  region: sketchGroups(),
  cloud: sketchGroups(),
  stair: [
    MODE,
    group(
      'Components',
      place('place.stairRun', 'Run', StairsArrowUpRight, LARGE),
      ribbonItem('place.stairLanding', 'Landing', Square),
      ribbonItem('place.stairSupport', 'Support', Columns2),
    ),
    group(
      'Draw',
      place('place.straight', 'Straight', PenLine),
      ribbonItem('place.spiral', 'Full-Step Spiral', LineSquiggle),
      ribbonItem('place.lShape', 'L-Shape Winder', CornerDownRight),
      ribbonItem('place.sketchStair', 'Create Sketch', PenLine),
    ),
  ],
  ceiling: [
    group(
      'Ceiling',
      place('place.autoCeiling', 'Automatic Ceiling', PanelTop, LARGE),
      place('place.sketchCeiling', 'Sketch Ceiling', PenLine, LARGE),
    ),
  ],
  room: roomGroups('Room'),
  space: roomGroups('Space'),
  grid: [
    group(
      'Draw',
      LINE,
      ARC,
      PICK_LINES,
      ribbonItem('place.multiSegment', 'Multi-Segment', GitCommitHorizontal),
    ),
  ],
  text: [
    group(
      'Format',
      LEADER,
      place('place.alignLeft', 'Align Left', TextAlignStart),
      place('place.alignCenter', 'Align Center', TextAlignCenter),
      place('place.alignRight', 'Align Right', TextAlignEnd),
    ),
    group(
      'Tools',
      ribbonItem('place.checkSpelling', 'Check Spelling', SpellCheck),
      ribbonItem('place.findReplace', 'Find/ Replace', Replace),
    ),
  ],
  detailLine: [DRAW_LINES],
  tag: TAGGING,
  roomTag: TAGGING,
  tagAll: [
    group('Tag All', largeRibbonItem('place.ok', 'Tag', CircleCheck, { run: ({ tools }) => tools.ok() })),
  ],
  keynote: [
    group(
      'Keynote',
      place('place.keynoteElement', 'Element Keynote', KeySquare, LARGE),
      ribbonItem('place.keynoteMaterial', 'Material Keynote', SwatchBook),
      place('place.keynoteUser', 'User Keynote', UserPen, LARGE),
      place('place.leader', 'Leader', CornerDownRight),
    ),
  ],
  dimension: [
    group(
      'Dimension',
      ribbonItem('place.pickEntireWalls', 'Entire Walls', BrickWall),
      place('place.individualReferences', 'Individual References', Crosshair, LARGE),
    ),
  ],
  spot: [
    group(
      'Spot',
      LEADER,
      place('place.spotTop', 'Top', TrendingUp),
      place('place.spotBottom', 'Bottom', TrendingDown),
    ),
  ],
  level: [
    group('Draw', LINE, PICK_LINES),
    group(
      'Plan Views',
      place('place.makePlanView', 'Make Plan View', MapIcon, LARGE),
      place('place.makeCeilingPlan', 'Ceiling Plan', PanelTop),
    ),
  ],
} satisfies Readonly<Record<string, readonly Group[]>>;

/** Ribbon groups added while the user draws a sketch for the tool. */
export const SKETCH_GROUPS = {
  roof: [
    group(
      'Roof',
      place('place.definesSlope', 'Defines Slope', Angle),
      ribbonItem('place.slopeArrow', 'Slope Arrow', TrendingUp),
    ),
  ],
  railing: [
    group(
      'Tools',
      ribbonItem('place.pickNewHost', 'Pick New Host', MousePointerClick),
      ribbonItem('place.editJoins', 'Edit Joins', CornerDownRight),
    ),
  ],
} satisfies Readonly<Record<string, readonly Group[]>>;
