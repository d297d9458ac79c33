import { filledText, number } from '../../../../../shared/read';
import { SlabToolIcon } from '../../chrome/icons/tools';
import { REFERENCE_PLANE_OPTIONS } from '../../fields/choices';
import { heightOf, layerAndFavorite, polygonPayload, structurePayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, structureSetting, toolSetting } from '../settings/toolSettings';
import { POLYGON_METHODS } from './methods';
import { outlineTool } from './outlineTool';

export const slabTool = drawTool({
  tool: 'slab',
  label: 'Slab',
  draws: {
    icon: SlabToolIcon,
    keys: ['S'],
    kind: 'Slab',
    defaultsType: 'Slab',
    methods: POLYGON_METHODS,
    settings: [
      structureSetting('Slab'),
      sizeSetting('thickness', 'Thickness', { info: true, from: 'thickness' }),
      toolSetting('length', 'level', 'Top Offset to Story', { info: true, from: 'level' }),
      toolSetting('select', 'referencePlaneLocation', 'Reference Plane Location', {
        info: true,
        from: 'referencePlaneLocation',
        options: () => REFERENCE_PLANE_OPTIONS,
      }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'slab',
    curves: true,
    wand: true,
    payload(context, { points, arcs }) {
      const { story, values } = context;
      const thickness = number(values.thickness);
      return {
        level: heightOf(context, 'level'),
        floorIndex: story.index,
        thickness,
        ...polygonPayload(points, arcs),
        referencePlaneLocation: filledText(values.referencePlaneLocation),
        ...structurePayload(values.structure, thickness),
        ...layerAndFavorite(context),
      };
    },
  })),
});
