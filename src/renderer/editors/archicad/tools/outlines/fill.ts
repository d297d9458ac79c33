import { guidOf } from '../../../../../shared/cad/archicad/guids';
import { isRecord } from '../../../../../shared/isRecord';
import { filledText, flag, number } from '../../../../../shared/read';
import { FillToolIcon } from '../../chrome/icons/tools';
import { colourHex, colourOf } from '../../fields/colours';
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
        fromDefaults: ({ details }) =>
          isRecord(details) ? (guidOf(details.fillId) ?? undefined) : undefined,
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
      const guid = filledText(values.fillId);
      return {
        coordinates: points.map(roundPoint),
        ...arcsPayload('arcs', arcs),
        ...(guid && { fillId: { guid } }),
        fillPenIndex: number(values.fillPenIndex),
        fillBackgroundPenIndex: number(values.fillBackgroundPenIndex),
        contourPenIndex: number(values.contourPenIndex),
        foregroundColor: colourOf(values.foregroundColor),
        backgroundColor: colourOf(values.backgroundColor),
        showArea: flag(values.showArea),
        ...draftingPayload(context),
      };
    },
  })),
});
