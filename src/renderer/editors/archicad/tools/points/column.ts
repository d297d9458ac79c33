import type { PlanPoint } from '../../../../../shared/cad/plan';
import { rotatedRectangle } from '../../../../plans/rooms/wallHits';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import { ColumnToolIcon } from '../../chrome/icons/tools';
import type { ArchicadToolSpec } from '../../editorTypes';
import { boolValue, numberValue } from '../../fields/values';
import type { PayloadContext } from '../creating/createElements';
import { heightOf, layerAndFavorite, roundedPoint } from '../creating/payloads';
import { LAYER_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { PLACING_METHODS, pointTool } from './pointTool';

type Fields = Readonly<Record<string, unknown>>;

const USUAL_SIZE = 0.3;

export const columnTool: ArchicadToolSpec = {
  tool: 'column',
  ribbonId: 'tool.column',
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
  create: pointTool({ noun: 'column', payload: columnPayload, ghost: columnGhost }),
};

function columnGhost(at: PlanPoint, angle: number, values: Fields): readonly PreviewShape[] {
  const width = numberValue(values.width) ?? USUAL_SIZE;
  if (values.circle === true) return [{ kind: 'circle', center: at, r: width / 2 }];
  return [{ kind: 'poly', rings: [rotatedRectangle(at, width, numberValue(values.depth) ?? width, angle)] }];
}

/** With one size given, it is square. */
function columnPayload(context: PayloadContext, at: PlanPoint, facing?: number): Fields {
  const { story, values } = context;
  const [width, depth] = [numberValue(values.width), numberValue(values.depth)];
  return {
    coordinates: { ...roundedPoint(at), z: heightOf(context, 'bottomOffset') },
    floorIndex: story.index,
    height: numberValue(values.height),
    width: width ?? depth,
    depth: depth ?? width,
    ...((width ?? depth) !== undefined && { isWidthAndHeightLinked: false }),
    circleBased: boolValue(values.circle),
    axisRotationAngle: facing ?? numberValue(values.angle),
    ...layerAndFavorite(context),
  };
}
