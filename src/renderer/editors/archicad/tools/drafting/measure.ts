import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { pointDistance, signedArea } from '../../../../../shared/geometry/rings';
import { areaText, formatMillimetres } from '../../../../kit/text/typedNumber';
import { type DrawingSurface, LABEL_FONT, planToScreen, toScreenPixels } from '../../../../plans/draw/screen';
import { nearPoint } from '../../../../plans/tools/clicks';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { drawTool } from '../drawTool';
import { scaleOf } from '../toolSession';

/** Measures lengths, angles and areas. The results are not stored. */
export const measureTool = drawTool({
  tool: 'measure',
  ribbonId: 'std.measure',
  label: 'Measure',
  draws: {
    kind: null,
    defaultsType: null,
    worksheets: true,
    settings: [],
    methods: [{ id: 'measure', label: 'Measure' }],
  },
  create: measures,
});

const pairsOf = (ring: PlanRing, isClosed: boolean) =>
  ring
    .map((from, at) => [from, ring[(at + 1) % ring.length] ?? from] as const)
    .slice(0, isClosed ? undefined : -1);

function measures(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let points: PlanRing = [];
  let isClosed = false;
  let cursor: PlanPoint | null = null;
  const drawn = () => (isClosed || !cursor || points.length === 0 ? points : [...points, cursor]);
  const clear = () => {
    [points, isClosed] = [[], false];
  };

  function results(): string {
    const ring = drawn();
    if (ring.length < 2) return '';
    const total = pairsOf(ring, isClosed).reduce((sum, [a, b]) => sum + pointDistance(a, b), 0);
    const area = isClosed ? ` · area ${areaText(Math.abs(signedArea(ring)))}` : '';
    return ` · total ${formatMillimetres(total)}${area}`;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down({ point }) {
      if (isClosed) clear();
      if (points.length >= 3 && nearPoint(points[0], point, scaleOf(context))) isClosed = true;
      else points = [...points, point];
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (points.length === 0) return 'exit';
      clear();
      return 'consumed';
    },
    key({ key }) {
      if (key !== 'Backspace' || points.length === 0 || isClosed) return false;
      points = points.slice(0, -1);
      return true;
    },
    anchor: () => (isClosed ? null : (points.at(-1) ?? null)),
    overlay(surface) {
      const ring = drawn();
      if (ring.length < 2) return;
      const shape = isClosed
        ? { kind: 'poly' as const, rings: [[...ring, ...ring.slice(0, 1)]] }
        : { kind: 'path' as const, points: ring };
      drawPreviewShapes(surface, [shape], 'place');
      drawNumbers(surface, ring, isClosed);
    },
    ui() {
      const hint = isClosed
        ? 'Measured · click to start again'
        : points.length > 0
          ? 'Click the next point · click the first point to close'
          : 'Measure: click the first point';
      return {
        phase: isClosed ? 'closed' : points.length > 0 ? 'next' : 'start',
        hint: `${hint}${results()} · Esc clears`,
      };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) clear();
    },
  };
}

function drawNumbers(surface: DrawingSurface, ring: PlanRing, isClosed: boolean): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  ctx.font = `600 ${LABEL_FONT}`;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.fillStyle = paper.dark ? '#dfe6ff' : '#17388a';
  for (const [a, b] of pairsOf(ring, isClosed)) {
    const [x, y] = planToScreen(view, { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
    ctx.fillText(formatMillimetres(pointDistance(a, b)), x, y - 9);
  }
  ring.forEach((point, at) => {
    const before = ring[at - 1];
    const after = ring[at + 1] ?? (isClosed ? ring[0] : undefined);
    if (!before || !after) return;
    const turn =
      Math.atan2(before.y - point.y, before.x - point.x) - Math.atan2(after.y - point.y, after.x - point.x);
    const degrees = Math.abs((((turn * 180) / Math.PI + 540) % 360) - 180);
    const [x, y] = planToScreen(view, point);
    ctx.fillText(`${Number(degrees.toFixed(1))}°`, x + 14, y + 12);
  });
}
