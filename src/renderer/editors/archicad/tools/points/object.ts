import type { PlanPoint } from '../../../../../shared/cad/plan';
import { isRecord } from '../../../../../shared/isRecord';
import { filledText, flag, number } from '../../../../../shared/read';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import { LampToolIcon, ObjectToolIcon } from '../../chrome/icons/tools';
import type { ArchicadToolSpec } from '../../editorTypes';
import { pointValue, roundCoord, roundPoint } from '../../geometry/points';
import { heightOf, layerPayload } from '../creating/payloads';
import type { PayloadContext } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, LIBRARY_PART_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { PLACING_METHODS, pointTool } from './pointTool';

type Fields = Readonly<Record<string, unknown>>;

const USUAL_SIZE = 0.6;

const size =
  (axis: 'x' | 'y') =>
  ({ details }: Fields) =>
    isRecord(details) ? pointValue(details.dimensions)?.[axis] : undefined;

export const objectTool = drawTool({
  tool: 'object',
  label: 'Object',
  draws: {
    icon: ObjectToolIcon,
    keys: ['O'],
    kind: 'Object',
    defaultsType: 'Object',
    methods: PLACING_METHODS,
    worksheets: 'Object: Dolva places objects on floor plans only for now.',
    settings: [
      LIBRARY_PART_SETTING,
      sizeSetting('A', 'Width (A)', { info: true, fromDefaults: size('x') }),
      sizeSetting('B', 'Depth (B)', { info: true, fromDefaults: size('y') }),
      toolSetting('length', 'elevation', 'Elevation'),
      toolSetting('angle', 'angle', 'Rotation', { info: true, from: 'angle' }),
      toolSetting('bool', 'reflected', 'Mirrored'),
      LAYER_SETTING,
    ],
  },
  create: placesObjects('object'),
});

export const lampTool = drawTool({
  tool: 'lamp',
  label: 'Lamp',
  draws: {
    icon: LampToolIcon,
    kind: 'Lamp',
    defaultsType: 'Lamp',
    methods: PLACING_METHODS,
    settings: [
      LIBRARY_PART_SETTING,
      toolSetting('length', 'elevation', 'Elevation', { info: true }),
      toolSetting('angle', 'angle', 'Rotation', { from: 'angle' }),
      LAYER_SETTING,
    ],
  },
  create: placesObjects('lamp'),
});

function placesObjects(noun: 'object' | 'lamp'): ArchicadToolSpec['create'] {
  return pointTool({
    noun,
    payload: objectPayload,
    ghost: objectGhost,
    needs: {
      setting: LIBRARY_PART_SETTING,
      text: `Choose the ${noun}’s library part first (Tool Settings).`,
    },
  });
}

/** Returns the outline of an object, with a line from its centre to its front. */
function objectGhost(at: PlanPoint, angle: number, values: Fields): readonly PreviewShape[] {
  const a = number(values.A) ?? USUAL_SIZE;
  const b = number(values.B) ?? USUAL_SIZE;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const corner = (along: number, aside: number) => ({
    x: at.x + along * cos - aside * sin,
    y: at.y + along * sin + aside * cos,
  });
  const ring = [corner(0, 0), corner(a, 0), corner(a, b), corner(0, b), corner(0, 0)];
  return [
    { kind: 'poly', rings: [ring] },
    { kind: 'path', points: [corner(a / 2, b / 2), corner(a, b / 2)] },
  ];
}

function objectPayload(context: PayloadContext, at: PlanPoint, facing?: number) {
  const { story, values, resolved } = context;
  const sizes = (['A', 'B'] as const).flatMap((name) => {
    const value = number(values[name]);
    return value === undefined ? [] : [{ name, value }];
  });
  return {
    libraryPartName: filledText(values.libraryPartName) ?? filledText(resolved.libraryPartName) ?? '',
    coordinates: { ...roundPoint(at), z: heightOf(context, 'elevation') },
    floorIndex: story.index,
    angle: roundCoord(facing ?? number(resolved.angle) ?? 0),
    reflected: flag(values.reflected),
    favoriteName: filledText(values.favoriteName),
    ...layerPayload(context, sizes.length > 0 ? { gdl: sizes } : {}),
  };
}
