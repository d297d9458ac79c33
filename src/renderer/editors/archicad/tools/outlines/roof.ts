import type { PlanRing } from '../../../../../shared/cad/plan';
import { number } from '../../../../../shared/read';
import { RoofToolIcon } from '../../chrome/icons/tools';
import type { SettingValues } from '../../editorTypes';
import { PITCH } from '../../fields/choices';
import { roundPoint } from '../../geometry/points';
import { heightOf, polygonPayload, structurePayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, structureSetting, toolSetting } from '../settings/toolSettings';
import { type DrawnOutline, outlineTool } from './outlineTool';

const USUAL_PITCH = Math.PI / 6;

export const roofTool = drawTool({
  tool: 'roof',
  label: 'Roof',
  draws: {
    icon: RoofToolIcon,
    keys: ['R'],
    kind: 'Roof',
    defaultsType: 'Roof',
    methods: [
      { id: 'singlePlane', label: 'Single-plane' },
      { id: 'multiPlane', label: 'Multi-plane' },
    ],
    settings: [
      structureSetting('Roof'),
      sizeSetting('thickness', 'Thickness', { info: true, from: 'thickness' }),
      toolSetting('length', 'level', 'Pivot Line Offset to Story', { info: true, from: 'level' }),
      toolSetting('angle', 'angle', 'Pitch', { info: true, ...PITCH }),
      toolSetting('length', 'overhang', 'Eaves Overhang'),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'roof',
    curves: true,
    firstLine: {
      method: 'singlePlane',
      hints: ['Click the start of the roof’s pivot line', 'Click the end of the pivot line'],
    },
    payload(context, { points, arcs, line }) {
      const { story, values } = context;
      const thickness = number(values.thickness);
      const pitch = number(values.angle) ?? USUAL_PITCH;
      const layerIndex = number(values.layerIndex);
      // No field offers this setting, but stored settings may contain it.
      const { levelHeight }: SettingValues = values;
      return {
        level: heightOf(context, 'level'),
        floorIndex: story.index,
        thickness,
        ...polygonPayload(points, arcs),
        eavesOverhang: number(values.overhang),
        ...structurePayload(values.structure, thickness),
        ...(line
          ? { pivotLine: pivotOf(line, points), angle: pitch }
          : { levels: [{ levelHeight: number(levelHeight) ?? 1, levelAngle: pitch }] }),
        ...(layerIndex !== undefined && { post: { header: { layerIndex } } }),
      };
    },
  })),
});

/** Orders the ends of the pivot line so that the roof rises to its left. */
function pivotOf([a, b]: NonNullable<DrawnOutline['line']>, ring: PlanRing) {
  const middle = (axis: 'x' | 'y') => ring.reduce((sum, point) => sum + point[axis], 0) / ring.length;
  const isLeft = (b.x - a.x) * (middle('y') - a.y) - (b.y - a.y) * (middle('x') - a.x) > 0;
  const [begin, end] = isLeft ? [a, b] : [b, a];
  return { begCoordinate: roundPoint(begin), endCoordinate: roundPoint(end) };
}
