import type { PlacementValue, RevitTypeSizes } from '../../editorTypes';

/** Defaults for new elements, derived from the model. */
export interface PlacementDefaults {
  readonly levelId: number | null;
  /** Ids of the levels above the current one, nearest first. */
  readonly levelsAbove: readonly number[];
  readonly storyHeight: number;
  readonly gridName: string;
  readonly roomNumber: string;
  readonly spaceNumber: string;
  readonly levelName: string;
  readonly levelElevation: number;
}

export type ValuesFor = (
  model: PlacementDefaults,
  sizes: RevitTypeSizes,
) => Readonly<Record<string, PlacementValue>>;

const IDENTITY = { ALL_MODEL_INSTANCE_COMMENTS: '', ALL_MODEL_MARK: '' };
const SKETCH = { offset: 0, chain: true, sides: 6 };
const RUN = {
  autoConnect: true,
  inheritSize: true,
  inheritElevation: true,
  justH: 1,
  justV: 1,
  justOpen: false,
  ...IDENTITY,
};
const TAG = { leader: false, orientation: 'horizontal' };
const TAG_ALL = { ...TAG, problem: null };
/** Whether each category is selected, keyed by `tagAllKey`. */
type TickedCategories = Readonly<Record<`tagAll:${string}`, boolean>>;

const roomValues = ({ levelId }: PlacementDefaults, name: string, number: string) => ({
  ROOM_UPPER_LEVEL: levelId,
  ROOM_UPPER_OFFSET: 2.5,
  ROOM_LOWER_OFFSET: 0,
  ROOM_NAME: name,
  ROOM_NUMBER: number,
  ALL_MODEL_INSTANCE_COMMENTS: '',
  highlightBoundaries: false,
});

/**
 * Initial settings for each kind of element. Values of a single tool are defined in the file of that tool.
 */
export const PLACEMENT_VALUES = {
  wall: ({ storyHeight }) => ({
    WALL_KEY_REF_PARAM: 0,
    WALL_BASE_OFFSET: 0,
    WALL_HEIGHT_TYPE: -1,
    WALL_USER_HEIGHT_PARAM: storyHeight,
    WALL_TOP_OFFSET: 0,
    chain: true,
    offset: 0,
    drawMode: 'line',
    structural: false,
    ...IDENTITY,
  }),
  floor: () => ({ FLOOR_HEIGHTABOVELEVEL_PARAM: 0, structural: false, ...SKETCH, ...IDENTITY }),
  roof: () => ({
    ROOF_LEVEL_OFFSET_PARAM: 0,
    overhang: 0,
    definesSlope: true,
    slopeDeg: 30,
    ...SKETCH,
    ...IDENTITY,
  }),
  ceiling: () => ({ CEILING_HEIGHTABOVELEVEL_PARAM: 2.6, ...SKETCH, ...IDENTITY }),
  railing: () => ({ base_offset: 0, ...SKETCH, ...IDENTITY }),
  beam: () => ({ offset: 0, chain: false, ...IDENTITY }),
  duct: (_, { width_m = 0.4, height_m = 0.3, diameter_m = 0.3 }) => ({
    RBS_CURVE_WIDTH_PARAM: width_m,
    RBS_CURVE_HEIGHT_PARAM: height_m,
    RBS_CURVE_DIAMETER_PARAM: diameter_m,
    RBS_OFFSET_PARAM: 2.75,
    RBS_DUCT_SYSTEM_TYPE_PARAM: null,
    ...RUN,
  }),
  pipe: (_, { diameter_m = 0.05 }) => ({
    RBS_PIPE_DIAMETER_PARAM: diameter_m,
    RBS_OFFSET_PARAM: 2.75,
    RBS_PIPING_SYSTEM_TYPE_PARAM: null,
    slopeMode: 'off',
    slopePct: 1,
    ...RUN,
  }),
  cableTray: (_, { width_m = 0.3, height_m = 0.1 }) => ({
    RBS_CABLETRAY_WIDTH_PARAM: width_m,
    RBS_CABLETRAY_HEIGHT_PARAM: height_m,
    RBS_OFFSET_PARAM: 3,
    ...RUN,
  }),
  conduit: (_, { diameter_m = 0.025 }) => ({
    RBS_CONDUIT_DIAMETER_PARAM: diameter_m,
    RBS_OFFSET_PARAM: 3,
    ...RUN,
  }),
  fitting: () => IDENTITY,
  door: (_, { sill_m = 0 }) => ({ INSTANCE_SILL_HEIGHT_PARAM: sill_m, ...IDENTITY }),
  window: (_, { sill_m = 0.9 }) => ({ INSTANCE_SILL_HEIGHT_PARAM: sill_m, ...IDENTITY }),
  component: ({ levelsAbove, storyHeight }) => ({
    INSTANCE_ELEVATION_PARAM: 0,
    rotation: 0,
    rotateAfter: false,
    colTop: levelsAbove[0] ?? -1,
    colHeight: storyHeight,
    colTopOffset: 0,
    ...IDENTITY,
  }),
  stair: ({ levelsAbove }) => ({
    base_offset: 0,
    top_offset: 0,
    stairTop: levelsAbove[0] ?? null,
    width: 1.2,
    stairJust: 1,
    ...IDENTITY,
  }),
  room: (model) => roomValues(model, 'Room', model.roomNumber),
  space: (model) => roomValues(model, 'Space', model.spaceNumber),
  grid: ({ gridName }) => ({ DATUM_TEXT: gridName, offset: 0 }),
  level: ({ levelElevation, levelName }) => ({
    LEVEL_ELEV: levelElevation,
    DATUM_TEXT: levelName,
    makePlanView: true,
    makeCeilingPlan: false,
  }),
  text: () => ({ align: 0, leader: false }),
  detailLine: () => ({ lineStyle: 'Thin Lines', drawMode: 'line', chain: true }),
  region: () => ({ lineStyle: 'Thin Lines', ...SKETCH }),
  cloud: () => ({ revision: null, revisionName: '', ...SKETCH }),
  tag: () => TAG,
  roomTag: () => TAG,
  tagAll: (): typeof TAG_ALL & TickedCategories => TAG_ALL,
  keynote: () => ({ leader: true, orientation: 'horizontal', source: 'element', key: '' }),
  dimension: () => ({}),
  spot: () => ({ leader: true, face: 'top' }),
} satisfies Readonly<Record<string, ValuesFor>>;

/** Name of an entry in `PLACEMENT_VALUES`. */
export type PlacementKind = keyof typeof PLACEMENT_VALUES;

type RowNames = { readonly [Kind in PlacementKind]: keyof ReturnType<(typeof PLACEMENT_VALUES)[Kind]> };

/** Source of the value names of a tool: an entry of `PLACEMENT_VALUES`, or the type of a similar function. */
export type ValueSource = PlacementKind | ValuesFor;

/** Names of the values that a source defines. For a union of sources, the names of all of them. */
export type PlacementValueName<Source extends ValueSource = PlacementKind> = Source extends PlacementKind
  ? RowNames[Source]
  : keyof ReturnType<Exclude<Source, PlacementKind>>;

export type PlacementValues<Source extends ValueSource = PlacementKind> = Readonly<
  Partial<Record<PlacementValueName<Source>, PlacementValue>>
>;
