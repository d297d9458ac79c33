import { isRecord } from '../../../../../shared/isRecord';
import type { ArchicadToolSpec } from '../../editorTypes';
import { boolValue, guidValue, numberValue, textValue } from '../../fields/values';
import { arcsPayload, draftingPayload, roundedPoint } from '../creating/payloads';
import { LAYER_SETTING, penSetting, toolSetting } from '../settings/toolSettings';
import { POLYGON_METHODS } from './methods';
import { outlineTool } from './outlineTool';

const CHANNELS = ['red', 'green', 'blue'] as const;

const colour = (key: string, label: string) =>
  toolSetting('color', key, label, {
    info: true,
    fromDefaults: ({ details }) => (isRecord(details) ? colourHex(details[key]) : undefined),
  });

export const fillTool: ArchicadToolSpec = {
  ...{ tool: 'fill', ribbonId: 'tool.fill', label: 'Fill' },
  draws: {
    ...{ kind: 'Hatch', defaultsType: 'Hatch', methods: POLYGON_METHODS, worksheets: true },
    settings: [
      toolSetting('fill', 'fillId', 'Fill Type', {
        info: true,
        options: ({ fills }) =>
          fills
            .filter(({ forDraft }) => forDraft !== false)
            .map(({ guid, name }) => ({ value: guid.toUpperCase(), label: name })),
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
    ...{ noun: 'fill', curves: true, wand: true },
    prompt: (method, points) =>
      method === 'rectangle' && points === 0 ? 'Enter First Corner of Rectangle Fill.' : undefined,
    payload(context, { points, arcs }) {
      const { values } = context;
      const guid = textValue(values.fillId);
      return {
        coordinates: points.map(roundedPoint),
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
};

/** Archicad's parts are shares of 1. */
function colourHex(colour: unknown): string | undefined {
  const parts = CHANNELS.map((name) => numberValue(isRecord(colour) ? colour[name] : undefined));
  if (parts.includes(undefined)) return undefined;
  const hex = parts.map((part = 0) => Math.round(Math.min(1, Math.max(0, part)) * 255).toString(16));
  return `#${hex.map((digits) => digits.padStart(2, '0')).join('')}`;
}

function colourOf(hex: unknown) {
  const digits = typeof hex === 'string' ? /^#([0-9a-f]{6})$/i.exec(hex)?.[1] : undefined;
  if (!digits) return undefined;
  const part = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16) / 255;
  return { red: part(0), green: part(2), blue: part(4) };
}
