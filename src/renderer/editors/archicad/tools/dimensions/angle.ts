import type { PlanPoint } from '../../../../../shared/cad/plan';
import { normalizedAngle, pointOnCircle } from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { flag } from '../../../../../shared/read';
import { isStraight, nearestSnapSegment } from '../../../../plans/snap/nearestSnapSegment';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import { AngleDimensionToolIcon } from '../../chrome/icons/tools';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { areParallel, type PointPair, segmentIntersection } from '../../geometry/contours';
import { roundPoint } from '../../geometry/points';
import { dimensionPayload } from '../creating/payloads';
import { placeElements } from '../creating/placeElements';
import { drawTool } from '../drawTool';
import { LAYER_SETTING, paperSizeSetting, penSetting, toolSetting } from '../settings/toolSettings';
import { scaleOf } from '../toolSession';

const REACH_PX = 8;
const TURN = 2 * Math.PI;
const POINT_KINDS = ['endpoint', 'midpoint', 'center', 'intersection', 'connector'];

export const angleDimensionTool = drawTool({
  tool: 'angleDimension',
  label: 'Angle Dimension',
  draws: {
    icon: AngleDimensionToolIcon,
    kind: 'AngleDimension',
    defaultsType: null,
    worksheets: true,
    methods: [{ id: 'angle', label: 'Angle Dimension' }],
    settings: [
      LAYER_SETTING,
      paperSizeSetting('textHeight', 'Font Size (mm)'),
      penSetting('linePen', 'Dimension Line Pen', { info: false }),
      penSetting('textPen', 'Text Pen', { info: false }),
      toolSetting('bool', 'smallArc', 'Smaller Angle'),
    ],
  },
  create: measuresAngles,
});

interface AngleArc {
  readonly center: PlanPoint;
  readonly r: number;
  readonly start: number;
  readonly sweep: number;
}

/**
 * Returns the angle between two lines that contains the point, or the rest of the full turn if `isSmall` is
 * false.
 */
function angleArc(lineA: PointPair, lineB: PointPair, point: PlanPoint, isSmall: boolean): AngleArc | null {
  const center = segmentIntersection(...lineA, ...lineB)?.at;
  const r = center ? pointDistance(center, point) : 0;
  if (!center || r < 1e-9) return null;
  const directions = [lineA, lineB]
    .map(([a, b]) => Math.atan2(b.y - a.y, b.x - a.x))
    .flatMap((angle) => [normalizedAngle(angle), normalizedAngle(angle + Math.PI)])
    .sort((a, b) => a - b);
  const towards = normalizedAngle(Math.atan2(point.y - center.y, point.x - center.x));
  // A point before the first direction lies in the angle that crosses 0.
  const start = directions.findLast((angle) => angle <= towards) ?? directions.at(-1) ?? 0;
  const end = directions.find((angle) => angle > towards) ?? directions[0] ?? 0;
  const sweep = normalizedAngle(end - start);
  return isSmall ? { center, r, start, sweep } : { center, r, start: start + sweep, sweep: TURN - sweep };
}

function arcShapes({ center, r, start, sweep }: AngleArc, k: number): readonly PreviewShape[] {
  const end = start + sweep;
  const ray = (angle: number): PreviewShape => ({
    kind: 'path',
    dash: true,
    points: [center, pointOnCircle(center, r, angle)],
  });
  return [
    { kind: 'arc', center, r, start, end },
    ray(start),
    ray(end),
    {
      kind: 'label',
      at: pointOnCircle(center, r + 14 * k, start + sweep / 2),
      text: `${((sweep * 180) / Math.PI).toFixed(2)}°`,
    },
  ];
}

function measuresAngles(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let lines: readonly PointPair[] = [];
  /** Start point of a line that the user draws instead of clicking an existing one. */
  let begin: PlanPoint | null = null;
  let cursor: PlanPoint | null = null;
  const reset = () => {
    [lines, begin] = [[], null];
  };
  const isSmall = () => context.values().smallArc !== false;

  function lineUnder({ raw, snap }: ToolPointer): PointPair | null {
    if (snap?.kind && POINT_KINDS.includes(snap.kind)) return null;
    const index = context.snaps();
    // An alignment can hide the line below it, such as the face of a wall that is aligned with its own
    // corners.
    const snapped = snap?.segment && isStraight(snap.segment) ? snap.segment : null;
    const segment =
      snapped ?? (index && nearestSnapSegment(index, raw, REACH_PX / scaleOf(context), isStraight));
    if (!segment) return null;
    const { ax, ay, bx, by } = segment;
    return [
      { x: ax, y: ay },
      { x: bx, y: by },
    ];
  }

  function add(line: PointPair): void {
    const [first] = lines;
    if (first && areParallel(first, line)) {
      context.store.getState().setCanvasNotice('The two lines are parallel.');
    } else lines = [...lines, line];
  }

  function place([lineA, lineB]: readonly [PointPair, PointPair], point: PlanPoint): void {
    const arc = angleArc(lineA, lineB, point, isSmall());
    if (!arc) return;
    reset();
    const ends = ([a, b]: PointPair) => ({ begCoordinate: roundPoint(a), endCoordinate: roundPoint(b) });
    void placeElements(context, {
      kind: 'AngleDimension',
      label: 'Angle Dim.',
      ghost: arcShapes(arc, 1 / scaleOf(context)),
      items: (payload) => [
        {
          ...dimensionPayload(payload),
          firstLine: ends(lineA),
          secondLine: ends(lineB),
          arcPoint: roundPoint(point),
          smallArc: flag(payload.values.smallArc),
        },
      ],
    });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    down(pointer) {
      const { point } = pointer;
      const [one, other] = lines;
      if (one && other) place([one, other], point);
      else if (begin) {
        if (pointDistance(begin, point) <= 1e-6) return;
        add([begin, point]);
        begin = null;
      } else {
        const line = lineUnder(pointer);
        if (line) add(line);
        else begin = point;
      }
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (lines.length === 0 && !begin) return 'exit';
      reset();
      return 'consumed';
    },
    anchor: () => begin,
    overlay(surface) {
      const shapes: PreviewShape[] = lines.map((points) => ({ kind: 'path', points, dash: true }));
      if (begin && cursor) shapes.push({ kind: 'path', points: [begin, cursor] });
      const [one, other] = lines;
      const arc = one && other && cursor && angleArc(one, other, cursor, isSmall());
      if (arc) shapes.push(...arcShapes(arc, 1 / surface.view.scale));
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui() {
      if (lines.length === 2) return { phase: 'position', hint: 'Enter Angle Dimension Position.' };
      if (lines.length === 1) {
        return begin
          ? { phase: 'secondVector', hint: 'Complete Second Vector.' }
          : { phase: 'second', hint: 'Click Second Edge, or Draw Second Vector.' };
      }
      return begin
        ? { phase: 'firstVector', hint: 'Complete First Vector.' }
        : { phase: 'start', hint: 'Click First Edge or Draw First Vector of Angle Dimension.' };
    },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) reset();
    },
  };
}
