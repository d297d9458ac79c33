import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { startSnap } from '../../../../plans/snap/snapTypes';
import { doubleClickDetector, nearPoint } from '../../../../plans/tools/clicks';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import { SplineToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { roundPoint } from '../../geometry/points';
import { draftingPayload, linePenAndType } from '../creating/payloads';
import { placeElements } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LINE_SETTINGS } from '../settings/toolSettings';
import { scaleOf } from '../toolSession';

const STEPS = 12;

export const splineTool = drawTool({
  tool: 'spline',
  label: 'Spline',
  draws: {
    icon: SplineToolIcon,
    kind: 'Spline',
    defaultsType: 'Spline',
    worksheets: true,
    settings: LINE_SETTINGS,
    methods: [{ id: 'spline', label: 'Natural Spline' }],
  },
  create: drawsSplines,
});

/** Returns a curve through all points. Its direction at each point depends on the neighbouring points. */
export function smoothSpline(points: PlanRing, closed: boolean): PlanRing {
  const count = points.length;
  if (count < 3) return points;
  const at = (index: number) =>
    points[closed ? (index + count) % count : Math.min(count - 1, Math.max(0, index))] ?? { x: 0, y: 0 };
  const curve: PlanPoint[] = [];
  for (let index = 0; index < (closed ? count : count - 1); index++) {
    const p0 = at(index - 1);
    const p1 = at(index);
    const p2 = at(index + 1);
    const p3 = at(index + 2);
    for (let step = 0; step < STEPS; step++) {
      const t = step / STEPS;
      const along = (axis: 'x' | 'y') =>
        0.5 *
        (2 * p1[axis] +
          (p2[axis] - p0[axis]) * t +
          (2 * p0[axis] - 5 * p1[axis] + 4 * p2[axis] - p3[axis]) * t ** 2 +
          (3 * p1[axis] - p0[axis] - 3 * p2[axis] + p3[axis]) * t ** 3);
      curve.push({ x: along('x'), y: along('y') });
    }
  }
  return [...curve, at(closed ? 0 : count - 1)];
}

function drawsSplines(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let points: PlanRing = [];
  let cursor: PlanPoint | null = null;
  const isDoubleClick = doubleClickDetector();

  function finish(closed: boolean): void {
    const drawn = points;
    if (drawn.length < 3) return;
    points = [];
    void placeElements(context, {
      kind: 'Spline',
      label: 'Draw a spline',
      items: (payload) => [
        {
          coordinates: drawn.map(roundPoint),
          closed,
          ...linePenAndType(payload),
          ...draftingPayload(payload),
        },
      ],
      ghost: [{ kind: 'path', points: smoothSpline(drawn, closed), closed }],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down(pointer) {
      const { point } = pointer;
      const isDouble = isDoubleClick(pointer);
      if (isDouble && points.length > 0) finish(false);
      else if (points.length >= 3 && nearPoint(points[0], point, scaleOf(context))) finish(true);
      else points = [...points, point];
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (points.length === 0) return 'exit';
      points = [];
      return 'consumed';
    },
    key({ key }) {
      if (points.length === 0 || (key !== 'Enter' && key !== 'Backspace')) return false;
      if (key === 'Enter') finish(false);
      else points = points.slice(0, -1);
      return true;
    },
    anchor: () => points.at(-1) ?? null,
    extraSnaps: () => points.slice(0, 1).map((point) => startSnap(point, points.length >= 3)),
    overlay(surface) {
      if (!cursor || points.length === 0) return;
      const curve = smoothSpline([...points, cursor], false);
      drawPreviewShapes(surface, [{ kind: 'path', points: curve }], 'place');
    },
    ui: () =>
      points.length === 0
        ? { phase: 'start', hint: 'Click the spline’s first point' }
        : {
            phase: 'next',
            hint: 'Click the next point · click the first point to close · Enter or double-click ends · Esc cancels',
          },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) points = [];
    },
    finish: () => finish(false),
  };
}
