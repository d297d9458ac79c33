import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { normalizedAngle } from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { filledText, flag } from '../../../../../shared/read';
import { formatMillimetres } from '../../../../kit/text/typedNumber';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { crossShapes, drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import { RadialDimensionToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundPoint, unitVector } from '../../geometry/points';
import { dimensionPayload } from '../creating/payloads';
import { placeElements } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, paperSizeSetting, penSetting, toolSetting } from '../settings/toolSettings';
import { scaleOf } from '../toolSession';

const REACH_PX = 8;
const TURN = 2 * Math.PI;
/** Maximum number of characters that Archicad accepts. */
const PREFIX_LENGTH = 7;

export const radialDimensionTool = drawTool({
  tool: 'radialDimension',
  label: 'Radial Dimension',
  draws: {
    icon: RadialDimensionToolIcon,
    kind: 'RadialDimension',
    defaultsType: null,
    worksheets: true,
    methods: [{ id: 'radial', label: 'Radial Dimension' }],
    settings: [
      LAYER_SETTING,
      paperSizeSetting('textHeight', 'Font Size (mm)'),
      penSetting('linePen', 'Pointer Line Pen', { info: false }),
      penSetting('textPen', 'Text Pen', { info: false }),
      toolSetting('text', 'prefix', 'Prefix'),
      toolSetting('bool', 'showOrigin', 'Show Origin'),
    ],
  },
  create: measuresRadii,
});

interface Curve {
  readonly element: string;
  readonly c: PlanPoint;
  readonly r: number;
  readonly start: number;
  readonly sweep: number;
}

/** Returns the arc or circle that is closest to a point. */
function curveAt(elements: readonly PlanElement[], point: PlanPoint, reach: number): Curve | null {
  let nearest: Curve | null = null;
  let least = reach;
  for (const { guid, type, arc } of elements) {
    if (!arc || !(arc.radius > 0) || Math.abs(arc.ratio - 1) > 1e-6) continue;
    const { origin: c, radius: r, angle, begAngle, endAngle } = arc;
    const isWhole = arc.whole || type === 'Circle' || endAngle - begAngle >= TURN - 1e-9;
    const start = normalizedAngle(begAngle + angle);
    const sweep = isWhole ? TURN : normalizedAngle(endAngle - begAngle) || TURN;
    const distance = Math.abs(pointDistance(c, point) - r);
    const turned = normalizedAngle(Math.atan2(point.y - c.y, point.x - c.x) - start);
    const isOn = turned <= sweep + 1e-6 || turned >= TURN - 1e-6;
    if (isOn && distance <= least) [nearest, least] = [{ element: guid, c, r, start, sweep }, distance];
  }
  return nearest;
}

function measuresRadii(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  /** The selected curve. `u` is the direction from its centre to the dimension text. */
  let picked: (Curve & { readonly u: PlanPoint }) | null = null;
  let hovered: Curve | null = null;
  let cursor: PlanPoint | null = null;

  const curveUnder = (point: PlanPoint) =>
    curveAt(context.storyElements(), point, REACH_PX / scaleOf(context));
  const out = (from: PlanPoint, u: PlanPoint, distance: number) => ({
    x: from.x + u.x * distance,
    y: from.y + u.y * distance,
  });
  const figureAt = ({ c, u }: NonNullable<typeof picked>, point: PlanPoint) =>
    out(c, u, (point.x - c.x) * u.x + (point.y - c.y) * u.y);

  function shapes(curve: NonNullable<typeof picked>, figure: PlanPoint): readonly PreviewShape[] {
    const { c, r, u } = curve;
    const k = 1 / scaleOf(context);
    const prefix = filledText(context.values().prefix) ?? 'R';
    return [
      { kind: 'path', points: [out(c, u, r), figure] },
      ...crossShapes(c, 4 * k),
      { kind: 'label', at: out(figure, u, 16 * k), text: `${prefix} ${formatMillimetres(r)}` },
    ];
  }

  function place(curve: NonNullable<typeof picked>, figure: PlanPoint): void {
    const onCurve = out(curve.c, curve.u, curve.r);
    if (pointDistance(figure, onCurve) <= 1e-4) return;
    picked = null;
    void placeElements(context, {
      kind: 'RadialDimension',
      label: 'Radial Dim.',
      hostIds: [curve.element],
      ghost: shapes(curve, figure),
      items: (payload) => [
        {
          ...dimensionPayload(payload),
          elementId: { guid: curve.element },
          pointOnArc: roundPoint(onCurve),
          endCoordinate: roundPoint(figure),
          showOrigin: flag(payload.values.showOrigin),
          prefix: filledText(payload.values.prefix)?.slice(0, PREFIX_LENGTH),
        },
      ],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down({ point, raw }) {
      if (picked) {
        place(picked, figureAt(picked, point));
        return;
      }
      const curve = curveUnder(raw);
      if (!curve) {
        context.store.getState().setCanvasNotice('Click an arc or a circle.');
        return;
      }
      const { c } = curve;
      const directionTo = ({ x, y }: PlanPoint) => unitVector({ x: x - c.x, y: y - c.y });
      picked = { ...curve, u: directionTo(point) ?? directionTo(raw) ?? { x: 1, y: 0 } };
    },
    move({ point, raw }) {
      cursor = point;
      hovered = picked ? null : curveUnder(raw);
    },
    escape() {
      if (!picked) return 'exit';
      picked = null;
      return 'consumed';
    },
    overlay(surface) {
      const curve = picked ?? hovered;
      if (!curve) return;
      const { c, r, start, sweep } = curve;
      const ring: PreviewShape = { kind: 'arc', center: c, r, start, end: start + sweep };
      const figure = picked && cursor ? shapes(picked, figureAt(picked, cursor)) : [];
      drawPreviewShapes(surface, [ring, ...figure], 'place');
    },
    ui: () =>
      picked
        ? { phase: 'figure', hint: 'Enter Dimension Figure Location.' }
        : { phase: 'start', hint: 'Click an Arced Element to Place Radial Dimension.' },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) picked = null;
    },
  };
}
