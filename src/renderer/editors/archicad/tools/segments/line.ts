import { LineToolIcon } from '../../chrome/icons/tools';
import { roundPoint } from '../../geometry/points';
import { draftingPayload, linePenAndType } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LINE_SETTINGS } from '../settings/toolSettings';
import { segmentTool } from './segmentTool';

export const lineTool = drawTool({
  tool: 'line',
  label: 'Line',
  draws: {
    icon: LineToolIcon,
    kind: 'Line',
    defaultsType: 'Line',
    worksheets: true,
    methods: [
      { id: 'chain', label: 'Chained' },
      { id: 'single', label: 'Single' },
      { id: 'rectangle', label: 'Rectangle' },
      { id: 'rotatedRect', label: 'Rotated Rectangle' },
    ],
    settings: LINE_SETTINGS,
  },
  create: segmentTool({
    noun: 'line',
    curves: false,
    payload: (context, { a, b }) => ({
      begCoordinate: roundPoint(a),
      endCoordinate: roundPoint(b),
      ...linePenAndType(context),
      ...draftingPayload(context),
    }),
    ghost: ({ a, b }) => ({ kind: 'path', points: [a, b] }),
    prompt: (label, hasPoints) => (hasPoints ? undefined : `Enter First Node of ${label}.`),
  }),
});
