import { arcFromChord, arcToPrimitive } from '../../../../../shared/geometry/arcs';
import { number } from '../../../../../shared/read';
import { wallPolygon } from '../../../../plans/rooms/wallHits';
import { BeamToolIcon } from '../../chrome/icons/tools';
import { roundCoord, roundPoint } from '../../geometry/points';
import { heightOf, layerAndFavorite } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { segmentTool } from './segmentTool';

const USUAL_WIDTH = 0.3;

export const beamTool = drawTool({
  tool: 'beam',
  label: 'Beam',
  draws: {
    icon: BeamToolIcon,
    keys: ['B'],
    kind: 'Beam',
    defaultsType: 'Beam',
    methods: [
      { id: 'chain', label: 'Chained' },
      { id: 'single', label: 'Single' },
      { id: 'arcCentre', label: 'Arc: Centre' },
      { id: 'arc3', label: 'Arc: 3 Points' },
    ],
    settings: [
      sizeSetting('width', 'Width', { info: true, from: 'width' }),
      sizeSetting('height', 'Height', { info: true, from: 'height' }),
      toolSetting('length', 'level', 'Reference Line Offset to Story', { info: true, from: 'level' }),
      LAYER_SETTING,
    ],
  },
  create: segmentTool({
    noun: 'beam',
    curves: true,
    // Archicad's curved beams always turn left, as its walls do, so the ends are swapped for a right turn.
    payload(context, { a, b, arcAngle }) {
      const { story, values } = context;
      const isTurned = arcAngle < 0;
      return {
        begCoordinate: roundPoint(isTurned ? b : a),
        endCoordinate: roundPoint(isTurned ? a : b),
        zCoordinate: heightOf(context, 'level'),
        floorIndex: story.index,
        width: number(values.width),
        height: number(values.height),
        ...(arcAngle !== 0 && { arcAngle: roundCoord(Math.abs(arcAngle)) }),
        ...layerAndFavorite(context),
      };
    },
    ghost({ a, b, arcAngle }, { width }) {
      const arc = arcFromChord(a, b, arcAngle);
      return arc
        ? arcToPrimitive(arc)
        : { kind: 'poly', rings: [wallPolygon(a, b, number(width) ?? USUAL_WIDTH)] };
    },
  }),
});
