import type { PlanDocument } from '../../../../../shared/cad/plan';
import { filledText, number } from '../../../../../shared/read';
import { PolylineToolIcon } from '../../chrome/icons/tools';
import { roundPoint } from '../../geometry/points';
import { activePlan } from '../../store/readers';
import { arcsPayload, draftingPayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LINE_SETTINGS } from '../settings/toolSettings';
import { POLYLINE_METHODS } from './methods';
import { outlineTool } from './outlineTool';

export const polylineTool = drawTool({
  tool: 'polyline',
  label: 'Polyline',
  draws: {
    icon: PolylineToolIcon,
    kind: 'PolyLine',
    defaultsType: 'PolyLine',
    methods: POLYLINE_METHODS,
    worksheets: true,
    settings: LINE_SETTINGS,
  },
  create: outlineTool(({ store }) => ({
    noun: 'polyline',
    curves: true,
    path: 'closable',
    prompt: (method, points) =>
      method === 'polygon' && points === 0 ? 'Enter First Node of Polyline.' : undefined,
    payload: (context, { points, arcs, isClosed }) => ({
      coordinates: (isClosed ? [...points, ...points.slice(0, 1)] : points).map(roundPoint),
      ...arcsPayload('arcs', arcs),
      linePenIndex: number(context.values.linePenIndex),
      ...lineTypePayload(activePlan(store.getState()), filledText(context.values.lineTypeId)),
      ...draftingPayload(context),
    }),
  })),
});

/**
 * Archicad creates polylines with the index of a line type. The plan may not contain the type; its GUID is
 * then set afterwards.
 */
function lineTypePayload(plan: PlanDocument | null, guid: string | undefined) {
  if (guid === undefined) return {};
  const known = plan?.lineTypes.find((type) => type.guid === guid);
  return known ? { lineTypeIndex: known.index } : { post: { modify: { lineTypeId: { guid } } } };
}
