import type { OpVector } from '../../../../../shared/cad/archicad/operations';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { formatMillimetres } from '../../../../kit/text/typedNumber';
import { drawMovedElements } from '../../../../plans/draw/highlights';
import { drawDimensionLine } from '../../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { elementSegments, isLinearElement, type PointPair } from '../../geometry/contours';
import { nearestOutlineEdge, type OutlineEdge, outlineEdges } from '../../geometry/edges';
import { withOwnedIds } from '../../geometry/openings';
import { roundCoord } from '../../geometry/points';
import { holdSelection, MIN_DISTANCE } from '../modify/heldSelection';
import { scaleOf } from '../toolSession';

const EDGE_REACH_PX = 12;

/** Edge that the user has already chosen. */
export type ChosenEdge = Pick<OutlineEdge, 'contour' | 'edge'>;

/** Creates a tool that moves a wall, beam or line sideways, or one edge of an area. */
export function offsetTool(chosen?: ChosenEdge): ArchicadToolSpec {
  return {
    tool: 'offset',
    ribbonId: 'edit.offset',
    label: 'Offset',
    create: (context, spec) => createOffset(context, spec, chosen),
  };
}

/**
 * The line that is moved, and the direction in which distances are positive. `edge` is set for an edge of an
 * area.
 */
interface Base {
  readonly line: PointPair;
  readonly normal: PlanPoint;
  readonly edge?: OutlineEdge;
}

const baseOfEdge = (edge: OutlineEdge): Base => ({ line: [edge.a, edge.b], normal: edge.outward, edge });

function createOffset(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  chosen?: ChosenEdge,
): ArchicadTool {
  const held = holdSelection(context, true);
  let base: Base | null = null;
  let hovered: OutlineEdge | null = null;
  let cursor: PlanPoint | null = null;

  const element = (): PlanElement | undefined => held.elements()[0];

  function follow({ point, raw }: ToolPointer): void {
    cursor = point;
    const area = base ? undefined : element();
    hovered = area ? nearestOutlineEdge(area, raw, EDGE_REACH_PX / scaleOf(context)) : null;
  }

  function distance(): number {
    if (!base || !cursor) return 0;
    const { line, normal } = base;
    const toPointer = (cursor.x - line[0].x) * normal.x + (cursor.y - line[0].y) * normal.y;
    const typed = context.typedValue() ?? Math.abs(toPointer);
    return toPointer < 0 ? -typed : typed;
  }

  function commit(by: number, copy: boolean): void {
    const id = held.ids[0];
    if (!base || id === undefined || Math.abs(by) < MIN_DISTANCE) return;
    const { edge, normal } = base;
    context.exit();
    if (edge) {
      const moved = { id, contour: edge.contour, edge: edge.edge, offset: roundCoord(by) };
      const params = { command: 'offsetEdge', edges: [moved] } as const;
      void context.edits.runEdit({ op: 'ac.geom', ...params }, held.ids);
    } else {
      const movement: OpVector = [roundCoord(normal.x * by), roundCoord(normal.y * by), 0];
      void context.edits.runEdit({ op: 'ac.move', by: movement, ...(copy && { copy }) }, held.ids);
    }
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start() {
      const selectedElement = element();
      if (held.ids.length !== 1 || !selectedElement) return 'Offset: select one element';
      const edges = outlineEdges(selectedElement);
      const edge = edges.find(
        (candidate) => candidate.contour === chosen?.contour && candidate.edge === chosen.edge,
      );
      if (edge) base = baseOfEdge(edge);
      if (edges.length > 0) return undefined;
      const [line] = isLinearElement(selectedElement) ? elementSegments(selectedElement) : [];
      if (!line) return 'Offset works on slabs, roofs, fills, zones and straight walls, beams and lines';
      base = { line, normal: segmentNormal(...line) };
      return undefined;
    },
    down(pointer) {
      follow(pointer);
      if (base) commit(distance(), pointer.alt);
      else if (hovered) [base, hovered] = [baseOfEdge(hovered), null];
    },
    move: follow,
    escape() {
      if (!base?.edge) return 'exit';
      base = null;
      return 'consumed';
    },
    anchor: () => base?.line[0] ?? null,
    commitTyped() {
      if (!base || !cursor) return false;
      commit(distance(), false);
      return true;
    },
    overlay(surface, scene) {
      if (hovered) {
        const shapes = [{ kind: 'path' as const, points: [hovered.a, hovered.b] }];
        drawPreviewShapes(surface, shapes, 'place');
      }
      if (!base || !cursor) return;
      const by = distance();
      const movement = { x: base.normal.x * by, y: base.normal.y * by };
      const [a, b] = base.line.map(({ x, y }) => ({ x: x + movement.x, y: y + movement.y }));
      if (!a || !b) return;
      if (base.edge || !scene) {
        drawPreviewShapes(surface, [{ kind: 'path', points: [a, b] }], 'place');
      } else {
        const ids = withOwnedIds(context.allStoryElements(), held.ids);
        drawMovedElements(surface, scene, ids, movement);
      }
      const length = formatMillimetres(Math.abs(by));
      drawDimensionLine(surface, base.line[0], a, length, context.typed());
    },
    ui: () =>
      base
        ? {
            phase: 'offset',
            hint: 'Move the pointer to the offset, click or type a distance · Option keeps a copy · Esc steps back',
          }
        : { phase: 'edge', hint: 'Offset: click the edge to move' },
    onStoreChange: held.onStoreChange,
  };
}
