import { numberOr } from '../../../../../shared/read';
import type {
  PlacementValue,
  RevitPlacementRow,
  RevitPlacementRowContext,
  RevitPlacementRowGroup,
  RevitPlacementState,
  RevitRowLevel,
} from '../../editorTypes';
import { revitWallLocationLines } from '../wallLocationLines';
import type { PlacementValueName } from './defaults';
import { isColumnPlacement, valueText } from './values';

/** Rows of the Properties palette for elements that have not been placed yet. */

type Row = RevitPlacementRow;
type Placement = RevitPlacementState;

const group = (label: string, ...rows: readonly Row[]): RevitPlacementRowGroup => ({ label, rows });

const row =
  (kind: Exclude<Row['kind'], 'select' | 'readonly'>) =>
  (key: PlacementValueName, name: string, when?: Row['when']): Row => ({
    key,
    name,
    kind,
    ...(when && { when }),
  });

const mm = row('mm');
const deg = row('deg');
const text = row('text');
const yesNo = row('yesno');

const select = (
  key: PlacementValueName,
  name: string,
  options: NonNullable<Row['options']>,
  when?: Row['when'],
): Row => ({ key, name, kind: 'select', options, ...(when && { when }) });

const shown = (key: string, name: string, display: NonNullable<Row['display']>): Row => ({
  key,
  name,
  kind: 'readonly',
  display,
});

const choices = (...names: readonly string[]) => {
  const options = names.map((name, id) => ({ id, name }));
  return () => options;
};

/** Creates a condition that is true while a placement value equals `value`. */
const hasValue = (key: PlacementValueName, value: PlacementValue) => (placement: Placement) =>
  placement.values[key] === value;
const hasOtherValue = (key: PlacementValueName, value: PlacementValue) => (placement: Placement) =>
  !hasValue(key, value)(placement);
const allOf =
  (...tests: readonly NonNullable<Row['when']>[]) =>
  (placement: Placement) =>
    tests.every((test) => test(placement));

const level = (name = 'Level'): Row => shown('LEVEL', name, (_, context) => context.level?.name ?? '');

function levelsAbove({ levels, level: current }: RevitPlacementRowContext): readonly RevitRowLevel[] {
  const isKnown = levels.some(({ id }) => id === current?.id);
  return current && isKnown ? levels.filter(({ elevation }) => elevation > current.elevation) : levels;
}

const UNCONNECTED = { id: -1, name: 'Unconnected' };

const IDENTITY = group(
  'Identity Data',
  text('ALL_MODEL_INSTANCE_COMMENTS', 'Comments'),
  text('ALL_MODEL_MARK', 'Mark'),
);
const PHASING = group(
  'Phasing',
  shown('PHASE_CREATED', 'Phase Created', (_, context) => context.phase),
);
const END = [IDENTITY, PHASING];
const OWNER = group(
  'Identity Data',
  shown('VIEW', 'Owner View', (_, context) => context.view?.name ?? ''),
);

const JUSTIFICATION = [
  select('justH', 'Horizontal Justification', choices('Left', 'Center', 'Right')),
  select('justV', 'Vertical Justification', choices('Top', 'Middle', 'Bottom')),
];
const MIDDLE = mm('RBS_OFFSET_PARAM', 'Middle Elevation');
const system = (key: PlacementValueName) =>
  group(
    'Mechanical',
    select(key, 'System Type', ({ systems }) => systems),
  );
const LEADER = yesNo('leader', 'Leader Line');

const run = (...rows: readonly Row[]) =>
  group('Constraints', ...JUSTIFICATION, level('Reference Level'), MIDDLE, ...rows);

const isRound = ({ type }: Placement) => type?.shape === 'round';
const isNotRound = (placement: Placement) => !isRound(placement);
const isNoColumn = (placement: Placement) => !isColumnPlacement(placement);

function pipeSlope({ values: { slopeMode, slopePct } }: Placement): string {
  if (slopeMode !== 'up' && slopeMode !== 'down') return '0.00%';
  return `${slopeMode === 'down' ? '-' : ''}${numberOr(slopePct, 1).toFixed(2)}%`;
}

const HOSTED = [group('Constraints', level(), mm('INSTANCE_SILL_HEIGHT_PARAM', 'Sill Height')), ...END];
const ROOM = [
  group(
    'Constraints',
    level(),
    select('ROOM_UPPER_LEVEL', 'Upper Limit', ({ levels }) => levels),
    mm('ROOM_UPPER_OFFSET', 'Limit Offset'),
    mm('ROOM_LOWER_OFFSET', 'Base Offset'),
  ),
  group(
    'Identity Data',
    text('ROOM_NUMBER', 'Number'),
    text('ROOM_NAME', 'Name'),
    text('ALL_MODEL_INSTANCE_COMMENTS', 'Comments'),
  ),
  PHASING,
];

export const PLACEMENT_ROWS = {
  wall: [
    group(
      'Constraints',
      select('WALL_KEY_REF_PARAM', 'Location Line', () => revitWallLocationLines),
      level('Base Constraint'),
      mm('WALL_BASE_OFFSET', 'Base Offset'),
      select('WALL_HEIGHT_TYPE', 'Top Constraint', (context) => [
        UNCONNECTED,
        ...levelsAbove(context).map(({ id, name }) => ({ id, name: `Up to level: ${name}` })),
      ]),
      mm('WALL_USER_HEIGHT_PARAM', 'Unconnected Height', hasValue('WALL_HEIGHT_TYPE', -1)),
      mm('WALL_TOP_OFFSET', 'Top Offset', hasOtherValue('WALL_HEIGHT_TYPE', -1)),
    ),
    group('Structural', yesNo('structural', 'Structural')),
    ...END,
  ],
  door: HOSTED,
  window: HOSTED,
  component: [
    group(
      'Constraints',
      level(),
      mm('INSTANCE_ELEVATION_PARAM', 'Elevation from Level', isNoColumn),
      mm('INSTANCE_ELEVATION_PARAM', 'Base Offset', isColumnPlacement),
      select('colTop', 'Top Level', (context) => [UNCONNECTED, ...levelsAbove(context)], isColumnPlacement),
      mm('colHeight', 'Unconnected Height', allOf(isColumnPlacement, hasValue('colTop', -1))),
      mm('colTopOffset', 'Top Offset', allOf(isColumnPlacement, hasOtherValue('colTop', -1))),
      deg('rotation', 'Rotation'),
    ),
    ...END,
  ],
  duct: [
    run(),
    system('RBS_DUCT_SYSTEM_TYPE_PARAM'),
    group(
      'Dimensions',
      mm('RBS_CURVE_WIDTH_PARAM', 'Width', isNotRound),
      mm('RBS_CURVE_HEIGHT_PARAM', 'Height', isNotRound),
      mm('RBS_CURVE_DIAMETER_PARAM', 'Diameter', isRound),
    ),
    ...END,
  ],
  pipe: [
    run(shown('RBS_PIPE_SLOPE', 'Slope', pipeSlope)),
    system('RBS_PIPING_SYSTEM_TYPE_PARAM'),
    group('Dimensions', mm('RBS_PIPE_DIAMETER_PARAM', 'Diameter')),
    ...END,
  ],
  cableTray: [
    run(),
    group('Dimensions', mm('RBS_CABLETRAY_WIDTH_PARAM', 'Width'), mm('RBS_CABLETRAY_HEIGHT_PARAM', 'Height')),
    ...END,
  ],
  conduit: [run(), group('Dimensions', mm('RBS_CONDUIT_DIAMETER_PARAM', 'Diameter (Trade Size)')), ...END],
  fitting: [group('Constraints', level()), ...END],
  room: ROOM,
  space: ROOM,
  floor: [
    group('Constraints', level(), mm('FLOOR_HEIGHTABOVELEVEL_PARAM', 'Height Offset From Level')),
    group('Structural', yesNo('structural', 'Structural')),
    ...END,
  ],
  roof: [
    group('Constraints', level(), mm('ROOF_LEVEL_OFFSET_PARAM', 'Base Offset From Level')),
    group('Dimensions', deg('slopeDeg', 'Slope')),
    ...END,
  ],
  ceiling: [
    group('Constraints', level(), mm('CEILING_HEIGHTABOVELEVEL_PARAM', 'Height Offset From Level')),
    ...END,
  ],
  railing: [group('Constraints', level(), mm('base_offset', 'Base Offset')), ...END],
  beam: [
    group('Constraints', level('Reference Level'), mm('offset', 'Start / End Level Offset')),
    group(
      'Structural',
      shown('STRUCTURAL_BEAM_USAGE', 'Structural Usage', () => '<Automatic>'),
    ),
    ...END,
  ],
  stair: [
    group(
      'Constraints',
      select('stairJust', 'Location Line', choices('Run: Left', 'Run: Center', 'Run: Right')),
      level('Base Level'),
      mm('base_offset', 'Base Offset'),
      select('stairTop', 'Top Level', levelsAbove),
      mm('top_offset', 'Top Offset'),
    ),
    group('Dimensions', mm('width', 'Actual Run Width')),
    ...END,
  ],
  grid: [group('Identity Data', text('DATUM_TEXT', 'Name'))],
  level: [
    group('Constraints', mm('LEVEL_ELEV', 'Elevation')),
    group('Identity Data', text('DATUM_TEXT', 'Name')),
  ],
  text: [
    group(
      'Graphics',
      select('align', 'Horizontal Align', choices('Left', 'Center', 'Right')),
      yesNo('leader', 'Leader'),
    ),
    OWNER,
  ],
  detailLine: [group('Graphics', shownLineStyle('Line Style')), OWNER],
  region: [group('Graphics', shownLineStyle('Boundary Line Style')), OWNER],
  cloud: [
    group(
      'Identity Data',
      shown('revision', 'Revision', ({ values }) => valueText(values.revisionName) || 'The latest revision'),
    ),
    OWNER,
  ],
  tag: [
    group(
      'Graphics',
      LEADER,
      shown('orientation', 'Orientation', (placement) =>
        hasValue('orientation', 'vertical')(placement) ? 'Vertical' : 'Horizontal',
      ),
    ),
    OWNER,
  ],
  tagAll: [OWNER],
  roomTag: [group('Graphics', LEADER), OWNER],
  keynote: [
    group(
      'Graphics',
      LEADER,
      shown('source', 'Key Source', (placement) =>
        hasValue('source', 'user')(placement) ? 'User' : 'Element',
      ),
      text('key', 'Key Value', hasValue('source', 'user')),
    ),
    OWNER,
  ],
  dimension: [
    group(
      'Graphics',
      shown('refs', 'References', () => 'Individual References'),
    ),
    OWNER,
  ],
  spot: [
    group(
      'Graphics',
      yesNo('leader', 'Leader'),
      shown('face', 'Display Elevations', (placement) =>
        hasValue('face', 'bottom')(placement) ? 'Bottom Elevation' : 'Top Elevation',
      ),
    ),
    OWNER,
  ],
} satisfies Readonly<Record<string, readonly RevitPlacementRowGroup[]>>;

function shownLineStyle(name: string): Row {
  return shown('lineStyle', name, ({ values }) => valueText(values.lineStyle) || 'Thin Lines');
}
