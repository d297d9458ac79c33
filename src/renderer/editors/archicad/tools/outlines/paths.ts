import { number } from '../../../../../shared/read';
import { CurtainWallToolIcon, RailingToolIcon, StairToolIcon } from '../../chrome/icons/tools';
import { roundPoint } from '../../geometry/points';
import { heightOf, layerAndFavorite } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { type DrawnOutline, outlineTool } from './outlineTool';

/** Returns the points of a path. A closed path repeats its first point at the end. */
const onPath = ({ points, isClosed }: DrawnOutline) =>
  (isClosed ? [...points, ...points.slice(0, 1)] : points).map(roundPoint);

export const curtainWallTool = drawTool({
  tool: 'curtainWall',
  label: 'Curtain Wall',
  draws: {
    icon: CurtainWallToolIcon,
    kind: 'CurtainWall',
    defaultsType: 'CurtainWall',
    methods: [{ id: 'polygon', label: 'Chained' }],
    settings: [
      sizeSetting('height', 'Height', { info: true, from: 'height' }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset', { info: true, from: 'zCoordinate' }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'curtain wall',
    path: 'closable',
    payload: (context, outline) => ({
      coordinates: onPath(outline),
      floorIndex: context.story.index,
      zCoordinate: heightOf(context, 'bottomOffset'),
      height: number(context.values.height),
      ...layerAndFavorite(context),
    }),
  })),
});

export const stairTool = drawTool({
  tool: 'stair',
  label: 'Stair',
  draws: {
    icon: StairToolIcon,
    kind: 'Stair',
    defaultsType: 'Stair',
    methods: [{ id: 'polygon', label: 'Baseline' }],
    settings: [
      sizeSetting('totalHeight', 'Total Height', { info: true, from: 'totalHeight' }),
      sizeSetting('flightWidth', 'Flight Width', { info: true, from: 'flightWidth' }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset', { from: 'zCoordinate' }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'stair',
    path: 'open',
    prompt: (_method, points) =>
      points === 0 ? 'Click the start of the stair’s baseline · Esc cancels' : undefined,
    payload: (context, outline) => ({
      baseLinePoints: onPath(outline),
      floorIndex: context.story.index,
      zCoordinate: heightOf(context, 'bottomOffset'),
      totalHeight: number(context.values.totalHeight) ?? context.story.height,
      flightWidth: number(context.values.flightWidth),
      ...layerAndFavorite(context),
    }),
  })),
});

export const railingTool = drawTool({
  tool: 'railing',
  label: 'Railing',
  draws: {
    icon: RailingToolIcon,
    kind: 'Railing',
    defaultsType: 'Railing',
    methods: [{ id: 'polygon', label: 'Path' }],
    settings: [
      sizeSetting('height', 'Height', { info: true, from: 'height' }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset', { info: true, from: 'bottomOffset' }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'railing',
    path: 'closable',
    payload: (context, outline) => ({
      coordinates: onPath(outline),
      floorIndex: context.story.index,
      height: number(context.values.height),
      bottomOffset: number(context.values.bottomOffset),
      ...layerAndFavorite(context),
    }),
  })),
});
