import type { PlacementValueName } from '../tools/placement/defaults';
import { isColumnPlacement } from '../tools/placement/values';
import type { SketchTool } from '../tools/sketch/kinds';
import { revitWallLocationLines } from '../tools/wallLocationLines';
import {
  check,
  choices,
  type OptionContext,
  type Options,
  type OptionTable,
  offCheck,
  onlyChoice,
  RULE,
  type ToolOption,
  text,
  valueOptions,
} from './toolOption';

const UNCONNECTED = { id: -1, name: 'Unconnected' };

const TAGS_LATER = 'Tags come in Phase 4';

type HeightName = PlacementValueName<'wall' | 'component'>;

/** Returns the fields for the height, which is defined either by an upper level or by a number. */
function upTo(
  context: OptionContext<'wall' | 'component'>,
  [top, height, offset]: readonly [HeightName, HeightName, HeightName],
  title: string,
): readonly ToolOption[] {
  const { pick, numberOf, mm } = valueOptions(context);
  return [
    onlyChoice('', 'Height', 'Height (Depth: coming soon)'),
    pick('', top, UNCONNECTED.id, [UNCONNECTED, ...context.levelsAbove], title),
    numberOf(top, -1) === -1 ? mm('', height, 3, 'Unconnected height (mm)') : mm('Top Offset', offset),
  ];
}

const chain = ({ placement, set }: OptionContext<'wall' | SketchTool>): (() => void) => {
  const isChaining = placement?.values.chain !== false;
  return () => set('chain', !isChaining);
};

const wall: Options<'wall'> = (context) => {
  const { pick, isOnUnlessOff, mm } = valueOptions(context);
  return [
    ...upTo(context, ['WALL_HEIGHT_TYPE', 'WALL_USER_HEIGHT_PARAM', 'WALL_TOP_OFFSET'], 'Top constraint'),
    RULE,
    pick('Location Line:', 'WALL_KEY_REF_PARAM', 0, revitWallLocationLines),
    check('Chain', isOnUnlessOff('chain'), chain(context)),
    mm('Offset:', 'offset'),
    offCheck('Radius:', 'Arcs (coming soon)'),
    onlyChoice('Join Status:', 'Allow', 'Join Status (coming soon)'),
  ];
};

const opening: Options<'door' | 'window'> = () => [
  onlyChoice('', 'Horizontal', 'Tag orientation (tags come in Phase 4)'),
  offCheck('Tag on Placement', TAGS_LATER),
  offCheck('Leader', TAGS_LATER),
];

const component: Options<'component'> = (context) => {
  const { placement, story, command } = context;
  const { isOn, mm } = valueOptions(context);
  return [
    check('Rotate after placement', isOn('rotateAfter'), () => command('place.rotateAfter')),
    RULE,
    ...(placement && isColumnPlacement(placement)
      ? upTo(context, ['colTop', 'colHeight', 'colTopOffset'], 'Top level of the column')
      : [text(`Level: ${story.name}`), mm('Elevation:', 'INSTANCE_ELEVATION_PARAM')]),
    offCheck('Move With Nearby Elements'),
  ];
};

/** Returns the options shared by all sketch tools. */
export function sketchOptions(
  context: OptionContext<SketchTool>,
  offsetLabel = 'Offset:',
  offsetKey: 'offset' | 'overhang' = 'offset',
): readonly ToolOption[] {
  const { isOnUnlessOff, mm, numberOf } = valueOptions(context);
  const mode = context.sketch?.mode;
  const sides: ToolOption = {
    kind: 'plain',
    label: 'Sides:',
    title: 'Inscribed polygon: number of sides',
    value: numberOf('sides', 6),
    onCommit: (count: number) => context.set('sides', Math.max(3, Math.round(count))),
  };
  return [
    {
      kind: 'check',
      label: 'Chain',
      checked: isOnUnlessOff('chain'),
      ...(mode === 'line' && { onToggle: chain(context) }),
    },
    mm(
      offsetLabel,
      offsetKey,
      0,
      'Pick Walls and Pick Lines: how far the sketch line lies off the picked face or edge',
    ),
    ...(mode === 'polygon' ? [sides] : []),
    offCheck(
      'Extend into wall (to core)',
      'Needs the wall layers from Revit (the plan records do not carry the core yet)',
    ),
  ];
}

const outline: Options<'floor' | 'ceiling' | 'railing'> = (context) =>
  context.sketch
    ? sketchOptions(context)
    : [text('Automatic Ceiling: click inside a room · Sketch Ceiling draws the boundary')];

const roof: Options<'roof'> = (context) => {
  const { sketch, command, set, setSlope } = context;
  const { numberOf, isOnUnlessOff } = valueOptions(context);
  const edge = sketch?.segments.find(({ id }) => id === sketch.selected);
  const toggle = () => command('place.definesSlope');
  const slope = (value: number, onCommit: (angle: number) => void): ToolOption => ({
    kind: 'deg',
    label: 'Slope:',
    value,
    onCommit,
  });
  const ofEdge = edge && [
    text('Selected edge:'),
    check('Defines Slope', edge.slope === true, toggle),
    ...(edge.slope ? [slope(edge.angle ?? 30, (angle) => setSlope(edge.id, angle))] : []),
  ];
  return [
    ...(ofEdge ?? [
      check('Defines slope', isOnUnlessOff('definesSlope'), toggle, 'New lines define a slope'),
      slope(numberOf('slopeDeg', 30), (angle) => set('slopeDeg', angle)),
    ]),
    RULE,
    ...sketchOptions(context, 'Overhang:', 'overhang'),
  ];
};

const beam: Options<'beam'> = (context) => {
  const { mm, isOn } = valueOptions(context);
  return [
    text(`Placement Plane: Level : ${context.story.name}`),
    mm('Offset:', 'offset', 0, 'Start and End Level Offset'),
    onlyChoice('Structural Usage:', '<Automatic>'),
    offCheck('3D Snapping'),
    check('Chain', isOn('chain'), () => context.command('place.chain')),
  ];
};

const stair: Options<'stair'> = (context) => {
  const { mm, pick } = valueOptions(context);
  const { levelsAbove, story } = context;
  return [
    pick('Location Line:', 'stairJust', 1, choices('Run: Left', 'Run: Center', 'Run: Right')),
    mm('Actual Run Width:', 'width', 1.2),
    offCheck('Automatic Landing', 'Landings are made between consecutive runs', true),
    RULE,
    text(`Base: ${story.name}`),
    mm('Base Offset:', 'base_offset'),
    pick(
      'Top Level:',
      'stairTop',
      -1,
      levelsAbove.length > 0 ? levelsAbove : [{ id: -1, name: 'None above' }],
    ),
    mm('Top Offset:', 'top_offset'),
  ];
};

const room: Options<'room' | 'space'> = (context) => {
  const { mm, pick } = valueOptions(context);
  return [
    pick('Upper Limit:', 'ROOM_UPPER_LEVEL', context.story.levelId ?? -1, context.levels),
    mm('Offset:', 'ROOM_UPPER_OFFSET', 2.5),
    offCheck('Tag on Placement', TAGS_LATER),
    onlyChoice('Room:', 'New', 'Placing an unplaced room: coming soon'),
  ];
};

const level: Options<'level'> = (context) => {
  const { isOn, isOnUnlessOff } = valueOptions(context);
  const { command } = context;
  return [
    check('Make Plan View', isOnUnlessOff('makePlanView'), () => command('place.makePlanView')),
    check(
      'Ceiling Plan',
      isOn('makeCeilingPlan'),
      () => command('place.makeCeilingPlan'),
      "Plan View Types: make the level's reflected ceiling plan too",
    ),
    { kind: 'mm', label: 'Offset:', title: 'Coming soon', value: 0 },
  ];
};

/** Options of building tools, keyed by tool. */
export const BUILDING_OPTIONS = {
  wall,
  door: opening,
  window: opening,
  component,
  beam,
  stair,
  level,
  floor: outline,
  ceiling: outline,
  railing: outline,
  roof,
  room,
  space: room,
  grid: (context) => [valueOptions(context).mm('Offset:', 'offset')],
} satisfies OptionTable;
