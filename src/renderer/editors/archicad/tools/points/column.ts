import { flag, number } from '../../../../../shared/read';
import { rotatedRectangle } from '../../../../plans/rooms/wallHits';
import { ColumnToolIcon } from '../../chrome/icons/tools';
import { roundPoint } from '../../geometry/points';
import { heightOf, layerAndFavorite } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { PLACING_METHODS, pointTool } from './pointTool';

const USUAL_SIZE = 0.3;

export const columnTool = drawTool({
  tool: 'column',
  label: 'Column',
  draws: {
    icon: ColumnToolIcon,
    keys: ['C'],
    kind: 'Column',
    defaultsType: 'Column',
    methods: PLACING_METHODS,
    settings: [
      sizeSetting('width', 'Width', { info: true, from: 'width' }),
      sizeSetting('depth', 'Depth', { info: true, from: 'depth' }),
      sizeSetting('height', 'Height', { info: true, from: 'height' }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset', { from: 'bottomOffset' }),
      toolSetting('angle', 'angle', 'Rotation', { from: 'axisRotationAngle' }),
      toolSetting('bool', 'circle', 'Circular', { from: 'circleBased' }),
      LAYER_SETTING,
    ],
  },
  create: pointTool({
    noun: 'column',
    // A column with only one given size is square.
    payload(context, at, facing) {
      const { story, values } = context;
      const width = number(values.width);
      const depth = number(values.depth);
      return {
        coordinates: { ...roundPoint(at), z: heightOf(context, 'bottomOffset') },
        floorIndex: story.index,
        height: number(values.height),
        width: width ?? depth,
        depth: depth ?? width,
        ...((width ?? depth) !== undefined && { isWidthAndHeightLinked: false }),
        circleBased: flag(values.circle),
        axisRotationAngle: facing ?? number(values.angle),
        ...layerAndFavorite(context),
      };
    },
    ghost(at, angle, values) {
      const width = number(values.width) ?? USUAL_SIZE;
      if (values.circle === true) return [{ kind: 'circle', center: at, r: width / 2 }];
      const depth = number(values.depth) ?? width;
      return [{ kind: 'poly', rings: [rotatedRectangle(at, width, depth, angle)] }];
    },
  }),
});
