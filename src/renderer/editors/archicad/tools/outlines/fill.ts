import { isRecord } from '../../../../../shared/isRecord';
import { FillToolIcon } from '../../chrome/icons/tools';
import { colourHex, colourOf } from '../../fields/colours';
import { boolValue, guidValue, numberValue, textValue } from '../../fields/values';
import { roundPoint } from '../../geometry/points';
import { arcsPayload, draftingPayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, penSetting, toolSetting } from '../settings/toolSettings';
import { POLYGON_METHODS } from './methods';
import { outlineTool } from './outlineTool';

const colour = (key: string, label: string) =>
  toolSetting('color', key, label, {
    info: true,
    fromDefaults: ({ details }) => (isRecord(details) ? colourHex(details[key]) : undefined),
  });

export const fillTool = drawTool({
  tool: 'fill',
  label: 'Fill',
  draws: {
    icon: FillToolIcon,
    kind: 'Hatch',
    defaultsType: 'Hatch',
    methods: POLYGON_METHODS,
    worksheets: true,
    settings: [
      toolSetting('fill', 'fillId', 'Fill Type', {
        info: true,
        options: ({ fills }) =>
          fills
            .filter(({ forDraft }) => forDraft !== false)
            .map(({ guid, name }) => ({ value: guid, label: name })),
        fromDefaults: ({ details }) => (isRecord(details) ? guidValue(details.fillId) : undefined),
      }),
      colour('foregroundColor', 'Foreground'),
      colour('backgroundColor', 'Background'),
      penSetting('fillPenIndex', 'Foreground Pen'),
      penSetting('fillBackgroundPenIndex', 'Background Pen', { min: -1 }),
      penSetting('contourPenIndex', 'Contour Pen'),
      toolSetting('bool', 'showArea', 'Show Area', { from: 'showArea' }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(() => ({
    noun: 'fill',
    curves: true,
    wand: true,
    prompt: (method, points) =>
      method === 'rectangle' && points === 0 ? 'Enter First Corner of Rectangle Fill.' : undefined,
    payload(context, { points, arcs }) {
      const { values } = context;
      const guid = textValue(values.fillId);
      return {
        coordinates: points.map(roundPoint),
        ...arcsPayload('arcs', arcs),
        ...(guid && { fillId: { guid } }),
        fillPenIndex: numberValue(values.fillPenIndex),
        fillBackgroundPenIndex: numberValue(values.fillBackgroundPenIndex),
        contourPenIndex: numberValue(values.contourPenIndex),
        foregroundColor: colourOf(values.foregroundColor),
        backgroundColor: colourOf(values.backgroundColor),
        showArea: boolValue(values.showArea),
        ...draftingPayload(context),
      };
    },
  })),
});
