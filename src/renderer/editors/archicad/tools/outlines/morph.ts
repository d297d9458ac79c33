import { EMPTY_BOUNDS, extendBounds } from '../../../../../shared/geometry/bounds';
import { number } from '../../../../../shared/read';
import { MorphToolIcon } from '../../chrome/icons/tools';
import { roundCoord } from '../../geometry/points';
import { heightOf, layerAndFavorite } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { outlineTool } from './outlineTool';

const USUAL_HEIGHT = 3;

/** Draws a morph as a box on a rectangle. */
export const morphTool = drawTool({
  tool: 'morph',
  label: 'Morph',
  draws: {
    icon: MorphToolIcon,
    kind: 'Morph',
    defaultsType: 'Morph',
    methods: [{ id: 'rectangle', label: 'Box' }],
    settings: [
      sizeSetting('height', 'Height', { info: true }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset', { info: true }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'morph',
    payload(context, { points }) {
      const { minX, minY, maxX, maxY } = extendBounds(EMPTY_BOUNDS, points);
      return {
        basePoint: { x: roundCoord(minX), y: roundCoord(minY), z: heightOf(context, 'bottomOffset') },
        size: {
          x: roundCoord(maxX - minX),
          y: roundCoord(maxY - minY),
          z: number(context.values.height) ?? USUAL_HEIGHT,
        },
        floorIndex: context.story.index,
        ...layerAndFavorite(context),
      };
    },
  })),
});
