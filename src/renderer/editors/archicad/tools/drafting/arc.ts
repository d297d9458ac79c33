import type { PlanPoint } from '../../../../../shared/cad/plan';
import {
  type Arc,
  arcThroughSweep,
  arcToCircleArc,
  arcToPrimitive,
  circleThrough3,
  ellipseArcPoints,
} from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import { ArcToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundCoord, roundPoint } from '../../geometry/points';
import { draftingPayload, linePenAndType } from '../creating/payloads';
import { type PayloadContext, placeElements } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LINE_SETTINGS } from '../settings/toolSettings';
import { refusesClick } from '../toolSession';

const MIN_RADIUS = 1e-4;

export const arcTool = drawTool({
  tool: 'arc',
  label: 'Arc/Circle',
  draws: {
    icon: ArcToolIcon,
    kind: 'Arc',
    defaultsType: 'Arc',
    worksheets: true,
    settings: LINE_SETTINGS,
    methods: [
      { id: 'arcCentre', label: 'Centre and Radius' },
      { id: 'arc3', label: '3 Points' },
      { id: 'circle', label: 'Circle' },
      { id: 'ellipse', label: 'Elliptical' },
    ],
  },
  create: drawsArcs,
});

type Figure =
  | { readonly kind: 'circle'; readonly centre: PlanPoint; readonly radius: number }
  | { readonly kind: 'arc'; readonly arc: Arc }
  /** `a` and `b` are half the length of the axes. `angle` is the direction of the first one. */
  | {
      readonly kind: 'ellipse';
      readonly centre: PlanPoint;
      readonly a: number;
      readonly b: number;
      readonly angle: number;
    };

const PROMPTS: Readonly<Record<string, readonly string[]>> = {
  circle: ['Enter Arc Centerpoint.', 'Click to give the radius'],
  ellipse: ['Enter Arc Centerpoint.', 'Click the end of the first axis', 'Click to give the other half-axis'],
  arcCentre: ['Enter Arc Centerpoint.', 'Click the start of the arc', 'Click the end of the arc'],
  arc3: ['Click the start of the arc', 'Click the end of the arc', 'Click a point on the arc'],
};

/** Returns null while points are missing, or if they don't define a figure. */
function figureAt(
  method: string,
  [first, second]: readonly PlanPoint[],
  at: PlanPoint,
  sweep: number,
): Figure | null {
  if (!first) return null;
  if (method === 'circle') {
    const radius = pointDistance(first, at);
    return radius > MIN_RADIUS ? { kind: 'circle', centre: first, radius } : null;
  }
  if (!second) return null;
  if (method === 'ellipse') {
    const a = pointDistance(first, second);
    const dx = second.x - first.x;
    const dy = second.y - first.y;
    const b = Math.abs((at.x - first.x) * dy - (at.y - first.y) * dx) / (a || 1);
    return Math.min(a, b) > MIN_RADIUS
      ? { kind: 'ellipse', centre: first, a, b, angle: Math.atan2(dy, dx) }
      : null;
  }
  const arc =
    method === 'arc3' ? circleThrough3(first, at, second) : arcThroughSweep(first, second, at, sweep);
  return arc && arc.r > MIN_RADIUS ? { kind: 'arc', arc } : null;
}

function shapeOf(figure: Figure): PreviewShape {
  if (figure.kind === 'arc') return arcToPrimitive(figure.arc);
  if (figure.kind === 'circle') {
    return { kind: 'arc', center: figure.centre, r: figure.radius, start: 0, end: 2 * Math.PI };
  }
  const { centre, a, b, angle } = figure;
  return { kind: 'path', points: ellipseArcPoints(centre, a, a / b, angle, 0, 2 * Math.PI), closed: true };
}

function itemOf(figure: Figure, context: PayloadContext) {
  const style = { ...linePenAndType(context), ...draftingPayload(context) };
  if (figure.kind === 'arc') {
    const { origin, radius, begAngle, endAngle } = arcToCircleArc(figure.arc);
    const numbers = {
      radius: roundCoord(radius),
      begAngle: roundCoord(begAngle),
      endAngle: roundCoord(endAngle),
    };
    return { origin: roundPoint(origin), ...numbers, ...style };
  }
  const { centre } = figure;
  if (figure.kind === 'circle')
    return { origin: roundPoint(centre), radius: roundCoord(figure.radius), ...style };
  // Archicad creates a circle, which is then stretched to an ellipse.
  const modify = { ratio: roundCoord(figure.a / figure.b), angle: roundCoord(figure.angle) };
  return { origin: roundPoint(centre), radius: roundCoord(figure.a), ...style, post: { modify } };
}

const NAMES = { arc: 'an arc', circle: 'a circle', ellipse: 'an ellipse' };

function drawsArcs(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let points: readonly PlanPoint[] = [];
  let cursor: PlanPoint | null = null;
  let startedMethod = '';
  /** Last sweep of the arc. An arc of more than half a turn must not flip to the other side. */
  let sweep = 0;
  const method = () => (points.length > 0 ? startedMethod : context.settings().method);
  const figure = () => cursor && figureAt(method(), points, cursor, sweep);

  function finish(at: PlanPoint): void {
    const drawn = figureAt(startedMethod, points, at, sweep);
    points = [];
    if (!drawn) return;
    void placeElements(context, {
      kind: drawn.kind === 'arc' ? 'Arc' : 'Circle',
      label: `Draw ${NAMES[drawn.kind]}`,
      items: (payload) => [itemOf(drawn, payload)],
      ghost: [shapeOf(drawn)],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down({ point }) {
      startedMethod = method();
      if (refusesClick(context, points.at(-1), point)) return;
      if (points.length === (startedMethod === 'circle' ? 1 : 2)) finish(point);
      else [points, sweep] = [[...points, point], 0];
    },
    move({ point }) {
      cursor = point;
      const drawn = startedMethod === 'arcCentre' && points.length === 2 ? figure() : null;
      if (drawn?.kind === 'arc') sweep = drawn.arc.sweep;
    },
    escape() {
      if (points.length === 0) return 'exit';
      points = [];
      return 'consumed';
    },
    anchor: () => points.at(-1) ?? null,
    overlay(surface) {
      const [first, second = cursor] = points;
      const drawn = figure();
      const shapes: PreviewShape[] = drawn ? [shapeOf(drawn)] : [];
      const hasAxis = points.length === 1 ? method() !== 'circle' : method() === 'ellipse';
      if (first && second && hasAxis) shapes.push({ kind: 'path', points: [first, second], dash: true });
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui() {
      const prompt = PROMPTS[method()]?.[points.length] ?? '';
      return {
        phase: String(points.length),
        hint: prompt === 'Enter Arc Centerpoint.' ? prompt : `${prompt} · Esc cancels`,
      };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) points = [];
    },
  };
}
