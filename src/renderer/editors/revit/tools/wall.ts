import type { PlanPoint } from '../../../../shared/cad/plan';
import { segmentNormal } from '../../../../shared/geometry/arcs';
import { pointDistance, signedArea } from '../../../../shared/geometry/rings';
import { numberOr } from '../../../../shared/read';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../plans/tools/previewShapes';
import type { RevitPlaceableType, RevitTool, RevitToolContext, RevitToolSpec } from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { type PlanLine, parallelLine } from './LineDraft';
import { createLineChain, RECTANGLE_HINTS, rectangleCorners, sidesOf } from './lineChain';
import { revitCurrentLevel, shownOfType } from './placement/plan';
import { revitModelSpec, runRevitPlacement } from './placement/runRevitPlacement';
import { settingsOf } from './placement/settingsOf';
import { startOnLevel } from './placement/startRevitPlacement';
import {
  identityParameters,
  placementTypeRef,
  planXY,
  roundLength,
  setPlacementValues,
} from './placement/values';
import { revitWallLocationLines } from './wallLocationLines';

const MIN_LENGTH = 0.01;
const CURTAIN_SPACING = 1.5;
/** Length in metres by which the ticks of a curtain wall extend beyond its faces. */
const TICK = 0.05;
const DEFAULT_WIDTH = 0.2;

const tool = {
  tool: 'wall',
  views: ['plan', 'ceiling'],
  creates: true,
  categories: ['OST_Walls'],
  settings: settingsOf('wall', { elements: 'Walls' }),
  create: createWall,
} satisfies Partial<RevitToolSpec>;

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

/** Width of a wall and its position relative to the drawn line. */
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
  const left = middle + width / 2;
  const right = middle - width / 2;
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

/** Returns the corners clockwise, so that the exterior faces of the four walls point outwards. */
function roomCorners(from: PlanPoint, to: PlanPoint): readonly PlanPoint[] {
  const corners = rectangleCorners(from, to);
  return signedArea(corners) > 0 ? corners.toReversed() : corners;
}

function createWall(context: RevitToolContext<'wall'>, spec: RevitToolSpec): RevitTool {
  const chain = createLineChain(context, {
    minimum: { noun: 'wall', length: MIN_LENGTH },
    onLine,
    onRectangle,
  });
  const { draft, isRectangle, handlers } = chain;
  let flip = false;
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const offset = () => numberOr(values().offset, 0);

  function locationLine() {
    const { type } = context.placement() ?? {};
    const chosen = Math.round(numberOr(values().WALL_KEY_REF_PARAM, 0));
    const row = type && isCurtainWallType(type) ? 0 : Math.min(5, Math.max(0, chosen));
    return revitWallLocationLines[row] ?? revitWallLocationLines[0];
  }

  function body(): WallBody {
    const type = context.placement()?.type;
    const known = type?.dims?.width_m || shownOfType(context, type, ({ wall }) => wall?.width);
    const isCurtain = type ? isCurtainWallType(type) : false;
    return { width: known || DEFAULT_WIDTH, side: locationLine().side, flip, isCurtain };
  }

  function heights() {
    const { WALL_HEIGHT_TYPE, WALL_USER_HEIGHT_PARAM, WALL_TOP_OFFSET } = values();
    const top = numberOr(WALL_HEIGHT_TYPE, -1);
    if (top === -1) return { height: roundLength(numberOr(WALL_USER_HEIGHT_PARAM, 3)) };
    return { top_level: { id: top }, top_offset: roundLength(numberOr(WALL_TOP_OFFSET, 0)) };
  }

  /** Creates a single wall, or the four walls of a rectangle. */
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
      base_offset: roundLength(numberOr(placement.values.WALL_BASE_OFFSET, 0)),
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

  function onLine(drawn: PlanLine): void {
    const line = parallelLine(drawn, offset());
    const [a, b] = line.map(planXY);
    const summary = { summary: { length_m: roundLength(pointDistance(...drawn)) } };
    send('Create Wall', [line], { line: { a, b } }, summary);
  }

  function onRectangle(from: PlanPoint, to: PlanPoint): void {
    const corners = roomCorners(from, to);
    send('Create Walls (Rectangle)', sidesOf(corners), { points: corners.map(planXY), closed: true });
  }

  return {
    ...PLAIN_TOOL,
    spec,
    ...handlers,
    joinsWalls: true,
    start() {
      const refusal = startOnLevel(context, spec, 'Wall');
      if (refusal === undefined) {
        setPlacementValues(context, { structural: spec.structural === true });
      }
      return refusal;
    },
    key({ key }) {
      if (key !== ' ') return false;
      flip = !flip;
      return true;
    },
    overlay(surface) {
      if (!draft.line) return;
      const [from, to] = draft.line;
      const look = body();
      const draw = (shapes: readonly PreviewShape[]) => drawPreviewShapes(surface, shapes, 'place');
      if (!isRectangle()) {
        draw([
          ...wallShapes(parallelLine(draft.line, offset()), look),
          { kind: 'path', points: draft.line, dash: true },
        ]);
        draft.drawMeasures(surface, context.typed());
        return;
      }
      const sides = sidesOf(roomCorners(from, to));
      draw(sides.flatMap((side) => wallShapes(side, look)));
      chain.drawSides(surface, sides);
    },
    ui() {
      const hints = isRectangle()
        ? RECTANGLE_HINTS
        : [
            'Click to enter wall start point.',
            'Click to enter wall end point. Space flips the wall, type a length, Esc ends the chain.',
          ];
      const isBegun = draft.anchor !== null;
      return { phase: isBegun ? 'end' : 'start', hint: hints[Number(isBegun)] ?? '', chain: sent };
    },
    command(id) {
      if (id === 'place.flip') flip = !flip;
      else handlers.command(id);
    },
  };
}
