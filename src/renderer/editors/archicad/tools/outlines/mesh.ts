import { MeshToolIcon } from '../../chrome/icons/tools';
import { roundPoint } from '../../geometry/points';
import { heightOf, layerAndFavorite } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, toolSetting } from '../settings/toolSettings';
import { POLYGON_METHODS } from './methods';
import { outlineTool } from './outlineTool';

export const meshTool = drawTool({
  tool: 'mesh',
  label: 'Mesh',
  draws: {
    icon: MeshToolIcon,
    kind: 'Mesh',
    defaultsType: 'Mesh',
    methods: POLYGON_METHODS,
    settings: [
      toolSetting('length', 'level', 'Level (to Story)', { info: true, from: 'level' }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'mesh',
    wand: true,
    payload: (context, { points }) => ({
      floorIndex: context.story.index,
      level: heightOf(context, 'level'),
      polygonCoordinates: [...points, ...points.slice(0, 1)].map((point) => ({
        ...roundPoint(point),
        z: 0,
      })),
      ...layerAndFavorite(context),
    }),
  })),
});
