import type { PlanPoint } from '../../../../shared/cad/plan';
import { segmentNormal } from '../../../../shared/geometry/arcs';
import { pointDistance, signedArea } from '../../../../shared/geometry/rings';
import { drawDimensionLine } from '../../../plans/tools/dimensionLines';
import { drawPreviewShapes, type PreviewShape } from '../../../plans/tools/previewShapes';
import { formatMillimetres } from '../../../plans/tools/typedLength';
import type { RevitPlaceableType, RevitTool, RevitToolContext, RevitToolSpec } from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { beside, LineDraft, type PlanLine } from './LineDraft';
import { revitCurrentLevel, shownOfType } from './placement/plan';
import { revitModelSpec, runRevitPlacement } from './placement/runRevitPlacement';
import { startRevitPlacement } from './placement/startRevitPlacement';
import {
  identityParameters,
  numberOr,
  placementTypeRef,
  planXY,
  roundLength,
  setPlacementValues,
} from './placement/values';

/** The line of a wall that is drawn, by Revit's numbers; its body lies on that side of it, or on both. */
export const revitWallLocationLines = [
  { id: 0, wire: 'wall_center', name: 'Wall Centerline', side: 0 },
  { id: 1, wire: 'core_center', name: 'Core Centerline', side: 0 },
  { id: 2, wire: 'finish_exterior', name: 'Finish Face: Exterior', side: -1 },
  { id: 3, wire: 'finish_interior', name: 'Finish Face: Interior', side: 1 },
  { id: 4, wire: 'core_exterior', name: 'Core Face: Exterior', side: -1 },
  { id: 5, wire: 'core_interior', name: 'Core Face: Interior', side: 1 },
] as const;

const SHORTEST = 0.01;
const SAME_END = 1e-4;
const CURTAIN_SPACING = 1.5;
/** As far do the ticks of a curtain wall stand out. */
const TICK = 0.05;
const USUAL_WIDTH = 0.2;

const tool: Pick<RevitToolSpec, 'tool' | 'views' | 'creates' | 'categories' | 'create'> = {
  tool: 'wall',
  views: ['plan', 'ceiling'],
  creates: true,
  categories: ['OST_Walls'],
  create: createWall,
};

export const wallTool: RevitToolSpec = { ...tool, ribbonId: 'arch.wall', label: 'Wall' };
export const structuralWallTool: RevitToolSpec = {
  ...tool,
  ribbonId: 'str.wall',
  label: 'Structural Wall',
  phase: 4,
  structural: true,
};

const isCurtainWallType = ({ family, name }: Pick<RevitPlaceableType, 'family' | 'name'>): boolean =>
  /curtain/i.test(family ?? '') || /storefront|curtain wall/i.test(name);

/** How the body of a wall lies about the line that is drawn. */
interface WallBody {
  readonly width: number;
  readonly side: -1 | 0 | 1;
  readonly flip: boolean;
  readonly isCurtain: boolean;
}

export function wallShapes(
  [a, b]: PlanLine,
  { width, side, flip, isCurtain }: WallBody,
): readonly PreviewShape[] {
  const normal = segmentNormal(a, b);
  const at = (point: PlanPoint, aside: number) => ({
    x: point.x + normal.x * aside,
    y: point.y + normal.y * aside,
  });
  const middle = (side * (flip ? -1 : 1) * width) / 2;
  const [left, right] = [middle + width / 2, middle - width / 2];
  const ring = [at(a, left), at(b, left), at(b, right), at(a, right), at(a, left)];
  const shapes: PreviewShape[] = [{ kind: 'poly', rings: [ring] }];
  const length = pointDistance(a, b);
  for (let along = CURTAIN_SPACING; isCurtain && along < length - 0.001; along += CURTAIN_SPACING) {
    const point = {
      x: a.x + ((b.x - a.x) * along) / length,
      y: a.y + ((b.y - a.y) * along) / length,
    };
    shapes.push({ kind: 'path', points: [at(point, left + TICK), at(point, right - TICK)] });
  }
  return shapes;
}

/** Clockwise, so that the outside of all four walls is the room's outside. */
function rectangleCorners(from: PlanPoint, to: PlanPoint): readonly PlanPoint[] {
  const corners = [from, { x: to.x, y: from.y }, to, { x: from.x, y: to.y }];
  return signedArea(corners) > 0 ? corners.reverse() : corners;
}

const sidesOf = (corners: readonly PlanPoint[]): readonly PlanLine[] =>
  corners.map((corner, at) => [corner, corners[(at + 1) % corners.length] ?? corner]);

function createWall(context: RevitToolContext, spec: RevitToolSpec): RevitTool {
  const draft = new LineDraft();
  let chainStart: PlanPoint | null = null;
  let flip = false;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const isRectangle = () => values().drawMode === 'rect';
  const offset = () => numberOr(values().offset);

  function reset(): void {
    draft.anchor = null;
    chainStart = null;
  }

  function locationLine() {
    const { type } = context.placement() ?? {};
    const chosen = Math.round(numberOr(values().WALL_KEY_REF_PARAM));
    const row = type && isCurtainWallType(type) ? 0 : Math.min(5, Math.max(0, chosen));
    return revitWallLocationLines[row] ?? revitWallLocationLines[0];
  }

  function body(): WallBody {
    const type = context.placement()?.type;
    const known = type?.dims?.width_m || shownOfType(context, type, ({ wall }) => wall?.width);
    const isCurtain = type ? isCurtainWallType(type) : false;
    return { width: known || USUAL_WIDTH, side: locationLine().side, flip, isCurtain };
  }

  function heights() {
    const { WALL_HEIGHT_TYPE, WALL_USER_HEIGHT_PARAM, WALL_TOP_OFFSET } = values();
    const top = numberOr(WALL_HEIGHT_TYPE, -1);
    if (top === -1) return { height: roundLength(numberOr(WALL_USER_HEIGHT_PARAM, 3)) };
    return { top_level: { id: top }, top_offset: roundLength(numberOr(WALL_TOP_OFFSET)) };
  }

  /** One wall, or the four of a rectangle. */
  function send(
    label: string,
    lines: readonly PlanLine[],
    course: Readonly<Record<string, unknown>>,
    summary: Readonly<Record<string, unknown>> = {},
  ): void {
    const level = revitCurrentLevel(context);
    const placement = context.placement();
    if (!level || !placement) return;
    const type = placementTypeRef(placement);
    const of = { level: { id: level.id }, ...(type && { type }) };
    const data = {
      ...of,
      base_offset: roundLength(numberOr(placement.values.WALL_BASE_OFFSET)),
      ...heights(),
      location_line: locationLine().wire,
      ...(flip && { flip }),
      ...(placement.values.structural === true && { structural: true }),
      ...identityParameters(placement),
      ...course,
    };
    const op = revitCreateOp('Wall', data, { class: 'Wall', ...of, ...summary }, lines.length);
    const look = body();
    const ghost = lines.flatMap((line) => wallShapes(line, look));
    sent++;
    runRevitPlacement(context, revitModelSpec(context, { label, tool: 'wall', ops: [op], ghost }));
  }

  function commitLine(from: PlanPoint, to: PlanPoint): void {
    if (pointDistance(from, to) < SHORTEST) return;
    const line = beside([from, to], offset());
    const [a, b] = line.map(planXY);
    const summary = { summary: { length_m: roundLength(pointDistance(from, to)) } };
    send('Create Wall', [line], { line: { a, b } }, summary);
    const isClosed = chainStart !== null && pointDistance(chainStart, to) <= SAME_END;
    const goesOn = !isClosed && values().chain !== false;
    draft.finish([from, to], goesOn);
    if (!goesOn) chainStart = null;
  }

  function commitRectangle(from: PlanPoint, to: PlanPoint): void {
    if (Math.min(Math.abs(to.x - from.x), Math.abs(to.y - from.y)) < SHORTEST) return;
    const corners = rectangleCorners(from, to);
    send('Create Walls (Rectangle)', sidesOf(corners), { points: corners.map(planXY), closed: true });
    reset();
  }

  return {
    spec,
    start() {
      if (!revitCurrentLevel(context)) return 'Wall: this plan has no Revit level to place on';
      startRevitPlacement(context, 'wall', spec.categories ?? []);
      setPlacementValues(context, 'wall', { structural: spec.structural === true });
      context.store.getState().setSelected([]);
      return undefined;
    },
    down({ point }) {
      const { anchor } = draft;
      draft.cursor = point;
      if (!anchor) {
        draft.anchor = point;
        chainStart = point;
      } else if (isRectangle()) commitRectangle(anchor, point);
      else commitLine(anchor, point);
    },
    move({ point }) {
      draft.cursor = point;
    },
    up: () => {},
    escape() {
      if (!draft.anchor) return 'exit';
      reset();
      return 'consumed';
    },
    key({ key }) {
      if (key !== ' ') return false;
      flip = !flip;
      return true;
    },
    anchor: () => draft.anchor,
    commitTyped(metres) {
      const end = isRectangle() ? null : draft.endAfter(metres);
      if (!draft.anchor || !end) return false;
      commitLine(draft.anchor, end);
      return true;
    },
    extraSnaps: () => (chainStart ? [{ ...chainStart, kind: 'endpoint' }] : []),
    overlay(overlay) {
      if (!draft.line) return;
      const { ctx, view, dpr, paper } = overlay;
      const [from, to] = draft.line;
      const look = body();
      const draw = (shapes: readonly PreviewShape[]) =>
        drawPreviewShapes(ctx, shapes, view, dpr, paper, 'place');
      if (!isRectangle()) {
        draw([
          ...wallShapes(beside(draft.line, offset()), look),
          { kind: 'path', points: draft.line, dash: true },
        ]);
        draft.drawMeasures(overlay, context.typed());
        return;
      }
      const sides = sidesOf(rectangleCorners(from, to));
      draw(sides.flatMap((side) => wallShapes(side, look)));
      for (const [a, b] of sides.slice(0, 2)) {
        drawDimensionLine(ctx, a, b, formatMillimetres(pointDistance(a, b)), null, view, dpr, paper);
      }
    },
    ui() {
      const hints = isRectangle()
        ? ['Click to enter the rectangle start corner.', 'Click to enter the opposite corner.']
        : [
            'Click to enter wall start point.',
            'Click to enter wall end point. Space flips the wall, type a length, Esc ends the chain.',
          ];
      const isBegun = draft.anchor !== null;
      return { phase: isBegun ? 'end' : 'start', hint: hints[Number(isBegun)] ?? '', chain: sent };
    },
    command(id) {
      if (id === 'place.line' || id === 'place.rectangle') {
        reset();
        setPlacementValues(context, 'wall', { drawMode: id === 'place.line' ? 'line' : 'rect' });
      } else if (id === 'place.chain') {
        setPlacementValues(context, 'wall', { chain: values().chain === false });
      } else if (id === 'place.flip') flip = !flip;
    },
    pressed(id) {
      if (id === 'place.line') return !isRectangle();
      return id === 'place.rectangle' ? isRectangle() : undefined;
    },
    dispose: () => {},
  };
}
