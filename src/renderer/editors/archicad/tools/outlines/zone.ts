import type { PlanPoint } from '../../../../../shared/cad/plan';
import { filledText, number } from '../../../../../shared/read';
import { nextElementName } from '../../../../plans/rooms/nextElementName';
import { ZoneToolIcon } from '../../chrome/icons/tools';
import type { ArchicadToolContext } from '../../editorTypes';
import { roundPoint } from '../../geometry/points';
import { layerPayload, polygonPayload } from '../creating/payloads';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, sizeSetting, toolSetting } from '../settings/toolSettings';
import { type DrawnOutline, type OutlineKind, outlineTool } from './outlineTool';

const AUTOMATIC = 'auto';

export const zoneTool = drawTool({
  tool: 'zone',
  label: 'Zone',
  draws: {
    icon: ZoneToolIcon,
    keys: ['Z'],
    kind: 'Zone',
    defaultsType: 'Zone',
    worksheets: 'Archicad has no Zone tool in a worksheet: use Fill with Text to mark a zone.',
    methods: [
      { id: AUTOMATIC, label: 'Inner Edge (automatic)' },
      { id: 'polygon', label: 'Manual Polygon' },
      { id: 'rectangle', label: 'Manual Rectangle' },
    ],
    settings: [
      toolSetting('text', 'name', 'Name', { info: true, from: 'name' }),
      toolSetting('text', 'numberStr', 'No.', { info: true, from: 'numberStr' }),
      sizeSetting('height', 'Height', { info: true, from: 'height' }),
      toolSetting('length', 'bottomOffset', 'Bottom Offset', { from: 'bottomOffset' }),
      LAYER_SETTING,
    ],
  },
  create: outlineTool(numbersZones),
});

/** Numbers zones consecutively. */
function numbersZones(context: ArchicadToolContext): OutlineKind {
  /** Number for the next zone if the user has typed none. The plan may not contain the previous zone yet. */
  let next: string | null = null;
  const nameOf = () => filledText(context.values().name) ?? 'Zone';
  const typed = () => filledText(context.settings().values.numberStr);
  const zoneNumber = () => typed() ?? next ?? numberAfterAll(context);

  /**
   * Increases the number. A typed number is increased in the tool's settings, so that counting continues when
   * the tool starts again.
   */
  function countOn(from: string): void {
    next = nextElementName(from);
    if (typed() === undefined) return;
    const { method, values } = context.settings();
    context.store.getState().setDrawSettings('zone', { method, values: { ...values, numberStr: next } });
  }
  return {
    noun: 'zone',
    curves: true,
    wand: true,
    about: AUTOMATIC,
    payload(payload, outline) {
      const { story, values } = payload;
      const numberStr = zoneNumber();
      countOn(numberStr);
      const category = filledText(values.categoryId);
      const { mark, points, arcs } = outline;
      return {
        floorIndex: story.index,
        name: nameOf(),
        numberStr,
        stampPosition: roundPoint(stampOf(outline)),
        geometry: mark ? { referencePosition: roundPoint(mark) } : polygonPayload(points, arcs),
        height: number(values.height),
        bottomOffset: number(values.bottomOffset),
        ...(category && { categoryAttributeId: { guid: category } }),
        favoriteName: filledText(values.favoriteName),
        ...layerPayload(payload),
      };
    },
    extras: (outline) => [{ kind: 'label', at: stampOf(outline), text: `${nameOf()}\n${zoneNumber()}` }],
  };
}

function stampOf({ mark, points }: DrawnOutline): PlanPoint {
  if (mark) return mark;
  const middle = (axis: 'x' | 'y') => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  return { x: middle('x'), y: middle('y') };
}

function numberAfterAll({ allStoryElements }: ArchicadToolContext): string {
  const order = new Intl.Collator(undefined, { numeric: true });
  const numbers = allStoryElements().flatMap(({ zone }) => zone?.number || []);
  const last = numbers.sort(order.compare).at(-1);
  return last === undefined ? '1' : nextElementName(last);
}
