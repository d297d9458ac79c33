import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { number } from '../../../../../shared/read';
import { wallPolygon } from '../../../../plans/rooms/wallHits';
import { ShellToolIcon } from '../../chrome/icons/tools';
import { roundCoord, roundPoint } from '../../geometry/points';
import { heightOf, layerAndFavorite, structurePayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { segmentTool } from './segmentTool';

const USUAL_SPAN = 4;

/** Draws a shell as an arch along a line. */
export const shellTool = drawTool({
  tool: 'shell',
  label: 'Shell',
  draws: {
    icon: ShellToolIcon,
    kind: 'Shell',
    defaultsType: 'Shell',
    methods: [{ id: 'extruded', label: 'Extruded' }],
    settings: [
      sizeSetting('span', 'Span', { info: true }),
      sizeSetting('rise', 'Rise', { info: true }),
      sizeSetting('thickness', 'Thickness', { info: true, from: 'thickness' }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset'),
      LAYER_SETTING,
    ],
  },
  create: segmentTool({
    noun: 'shell',
    curves: false,
    method: 'single',
    prompt: (_label, hasPoints) =>
      hasPoints
        ? 'Click the end of the shell’s axis · Esc steps back'
        : 'Click the start of the shell’s axis (the arch spans across it)',
    payload(context, { a, b }) {
      const { story, values } = context;
      const half = spanOf(values.span) / 2;
      const rise = Math.min(half, number(values.rise) ?? half);
      const thickness = number(values.thickness);
      const arcAngle = roundCoord(4 * Math.atan(rise / half));
      return {
        floorIndex: story.index,
        begCoordinate: { ...roundPoint(a), z: heightOf(context, 'bottomOffset') },
        extrusionVector: { x: roundCoord(b.x - a.x), y: roundCoord(b.y - a.y), z: 0 },
        shapeDirection: roundPoint(segmentNormal(a, b)),
        profile: {
          coordinates: [
            { x: half, y: 0 },
            { x: -half, y: 0 },
          ],
          arcs: [{ begIndex: 0, endIndex: 1, arcAngle }],
        },
        thickness,
        ...structurePayload(undefined, thickness),
        ...layerAndFavorite(context),
      };
    },
    ghost: ({ a, b }, values) => ({ kind: 'poly', rings: [wallPolygon(a, b, spanOf(values.span))] }),
  }),
});

/**
 * Returns the span in metres. Values that aren't positive would leave no arch, so the default replaces them.
 */
function spanOf(span: unknown): number {
  const chosen = number(span) ?? USUAL_SPAN;
  return chosen > 0 ? chosen : USUAL_SPAN;
}
