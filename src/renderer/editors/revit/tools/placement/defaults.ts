import type { RevitPlacementState, RevitToolSettings } from '../../editorTypes';

type Values = RevitPlacementState['values'];

/** What the model suggests for new elements. */
export interface PlacementDefaults {
  readonly levelId: number | null;
  /** The nearest first. */
  readonly levelsAbove: readonly number[];
  readonly storyHeight: number;
  readonly gridName: string;
  readonly roomNumber: string;
  readonly spaceNumber: string;
  readonly levelName: string;
  readonly levelElevation: number;
}

const IDENTITY: Values = { ALL_MODEL_INSTANCE_COMMENTS: '', ALL_MODEL_MARK: '' };
const SKETCH: Values = { offset: 0, chain: true, sides: 6 };
const RUN: Values = {
  autoConnect: true,
  inheritSize: true,
  inheritElevation: true,
  justH: 1,
  justV: 1,
  ...IDENTITY,
};
const TAG: Values = { leader: false, orientation: 'horizontal' };

const roomValues = ({ levelId }: PlacementDefaults, name: string, number: string): Values => ({
  ROOM_UPPER_LEVEL: levelId,
  ROOM_UPPER_OFFSET: 2.5,
  ROOM_LOWER_OFFSET: 0,
  ROOM_NAME: name,
  ROOM_NUMBER: number,
  ALL_MODEL_INSTANCE_COMMENTS: '',
});

/** What the elements of a tool begin with. */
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
  }),
  text: () => ({ align: 0, leader: false }),
  detailLine: () => ({ lineStyle: 'Thin Lines', drawMode: 'line', chain: true }),
  region: () => ({ lineStyle: 'Thin Lines', ...SKETCH }),
  cloud: () => ({ revision: null, revisionName: '', ...SKETCH }),
  tag: () => TAG,
  roomTag: () => TAG,
  tagAll: () => TAG,
  keynote: () => ({ leader: true, orientation: 'horizontal', source: 'element', key: '' }),
  spot: () => ({ leader: true, face: 'top' }),
} satisfies Readonly<Record<string, RevitToolSettings['values']>>;
