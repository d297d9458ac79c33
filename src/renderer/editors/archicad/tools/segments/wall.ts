import { arcOffsetBand, segmentNormal } from '../../../../../shared/geometry/arcs';
import { isRecord } from '../../../../../shared/isRecord';
import { filledText, flag, number } from '../../../../../shared/read';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import { WallToolIcon } from '../../chrome/icons/tools';
import { FLOOR_PLAN_DISPLAY_OPTIONS, SHOW_PROJECTION_OPTIONS, topLinkChoices } from '../../fields/choices';
import { wallFaceOffsets } from '../../geometry/openings';
import { roundCoord, roundPoint } from '../../geometry/points';
import { layerAndFavorite, structurePayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import {
  LAYER_SETTING,
  penSetting,
  sizeSetting,
  structureSetting,
  toolSetting,
} from '../settings/toolSettings';
import type { DrawnSegment } from './segments';
import { segmentTool } from './segmentTool';
import { joinedPlace, warnOfJoinGroups } from './wallEnds';

type Fields = Readonly<Record<string, unknown>>;

const USUAL_THICKNESS = 0.3;

export const wallTool = drawTool({
  tool: 'wall',
  label: 'Wall',
  draws: {
    icon: WallToolIcon,
    keys: ['W'],
    kind: 'Wall',
    defaultsType: 'Wall',
    methods: [
      { id: 'chain', label: 'Chained' },
      { id: 'single', label: 'Single' },
      { id: 'rectangle', label: 'Rectangle' },
      { id: 'rotatedRect', label: 'Rotated Rectangle' },
      { id: 'arcCentre', label: 'Arc: Centre' },
      { id: 'arc3', label: 'Arc: 3 Points' },
    ],
    settings: [
      structureSetting('Wall'),
      sizeSetting('thickness', 'Thickness', { info: true, from: 'begThickness' }),
      sizeSetting('height', 'Height', { info: true, from: 'height' }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset', { info: true, from: 'bottomOffset' }),
      toolSetting('select', 'topLink', 'Top Link', {
        info: true,
        options: (plan, story) => topLinkChoices(plan, story === null ? [] : [story]),
        fromDefaults: ({ details }) => {
          const link = isRecord(details) ? number(details.relativeTopStory) : undefined;
          return link?.toString();
        },
      }),
      toolSetting('length', 'topOffset', 'Top Offset', { from: 'topOffset' }),
      toolSetting('refLine', 'referenceLineLocation', 'Reference Line', {
        info: true,
        from: 'referenceLineLocation',
      }),
      toolSetting('length', 'offset', 'Reference Line Offset', { from: 'offset' }),
      toolSetting('bool', 'flipped', 'Flipped', { info: true, from: 'flipped' }),
      toolSetting('select', 'displayOption', 'Floor Plan Display', {
        options: () => FLOOR_PLAN_DISPLAY_OPTIONS,
        from: 'displayOption',
      }),
      toolSetting('select', 'viewDepthLimitation', 'Show Projection', {
        options: () => SHOW_PROJECTION_OPTIONS,
        from: 'viewDepthLimitation',
      }),
      penSetting('contourPen', 'Cut Line Pen', { info: false }),
      LAYER_SETTING,
    ],
  },
  create: segmentTool({
    noun: 'wall',
    curves: true,
    // Archicad's curved walls always turn left. For a right turn, the ends and the sides are swapped.
    payload(context, { a, b, arcAngle }) {
      const { story, values, resolved } = context;
      const isTurned = arcAngle < 0;
      const flipped = flag(values.flipped) ?? flag(resolved.flipped) ?? false;
      const thickness = number(values.thickness);
      const topLink = Number(filledText(values.topLink) ?? 0) || 0;
      return {
        begCoordinate: roundPoint(isTurned ? b : a),
        endCoordinate: roundPoint(isTurned ? a : b),
        ...(arcAngle !== 0 && { arcAngle: roundCoord(Math.abs(arcAngle)) }),
        floorIndex: story.index,
        flipped: flipped !== isTurned,
        zCoordinate: number(values.bottomOffset),
        height: number(values.height),
        thickness,
        referenceLineLocation: filledText(values.referenceLineLocation),
        offset: number(values.offset),
        displayOption: filledText(values.displayOption),
        viewDepthLimitation: filledText(values.viewDepthLimitation),
        contourPen: number(values.contourPen),
        ...structurePayload(values.structure, thickness),
        ...layerAndFavorite(context),
        ...(topLink !== 0 && {
          post: { modify: { relativeTopStory: topLink, topOffset: number(values.topOffset) } },
        }),
      };
    },
    ghost: wallGhost,
    place(context, pointer, from, isClick) {
      const placed = joinedPlace(context, pointer, from);
      if (isClick) warnOfJoinGroups(context, context.values().layerIndex, placed);
      return placed;
    },
    prompt: (label, hasPoints) => (hasPoints ? 'Complete Wall.' : `Enter First Node of ${label}.`),
  }),
});

/** Returns the outline between the two faces that a wall with these settings would have. */
export function wallGhost({ a, b, arcAngle }: DrawnSegment, values: Fields): PreviewShape {
  const { left, right } = wallFaceOffsets(
    filledText(values.referenceLineLocation),
    values.flipped === true,
    number(values.thickness) ?? USUAL_THICKNESS,
    number(values.offset),
  );
  const curved = arcOffsetBand(a, b, arcAngle, left, right);
  if (curved.length > 0) return { kind: 'poly', rings: [curved] };
  const normal = segmentNormal(a, b);
  const offsetSideways = ({ x, y }: DrawnSegment['a'], distance: number) => ({
    x: x + normal.x * distance,
    y: y + normal.y * distance,
  });
  const from = offsetSideways(a, left);
  return {
    kind: 'poly',
    rings: [[from, offsetSideways(b, left), offsetSideways(b, -right), offsetSideways(a, -right), from]],
  };
}
