import type { GeometryCommand } from '../../../../../shared/cad/archicad/operations';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { elementSegments, isLinearElement, type PointPair, straightSegment } from '../../geometry/contours';
import { holdSelection, MIN_DISTANCE } from '../modify/heldSelection';
import { endlessLine, opLine } from './lines';

/** Extends or shortens the selected elements to another element or to a line. */
export const adjustTool: ArchicadToolSpec = {
  tool: 'adjust',
  ribbonId: 'edit.adjust',
  label: 'Adjust',
  create: createAdjust,
};

function createAdjust(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const held = holdSelection(context, true);
  let target: { readonly id: string; readonly line: PointPair } | null = null;
  let from: PlanPoint | null = null;
  let to: PlanPoint | null = null;

  function follow({ hit, point }: ToolPointer): void {
    to = point;
    const element = from ? undefined : context.storyElements().find(({ guid }) => guid === hit);
    const line = element && !held.ids.includes(element.guid) ? soleSegment(element) : null;
    target = element && line ? { id: element.guid, line } : null;
  }

  function adjustTo(to: Extract<GeometryCommand, { command: 'adjust' }>['target']): void {
    context.exit();
    void context.edits.runEdit({ op: 'ac.geom', command: 'adjust', target: to }, held.ids);
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start() {
      const elements = held.elements();
      const canBe = elements.length > 0 && elements.every((element) => straightSegment(element));
      return canBe ? undefined : 'Adjust: select straight walls, beams or lines';
    },
    down(pointer) {
      follow(pointer);
      const { point } = pointer;
      if (from) {
        const line = [from, point] as const;
        from = null;
        if (pointDistance(...line) > MIN_DISTANCE) adjustTo({ line: opLine(line) });
      } else if (target) adjustTo({ id: target.id });
      else from = point;
    },
    move: follow,
    escape() {
      if (!from) return 'exit';
      from = null;
      return 'consumed';
    },
    anchor: () => from,
    overlay(surface) {
      const line = from && to ? ([from, to] as const) : target?.line;
      if (line) drawPreviewShapes(surface, endlessLine(line), 'place');
    },
    ui: () =>
      from
        ? { phase: 'end', hint: 'Click a second point of the target line · Esc steps back' }
        : { phase: 'target', hint: 'Adjust: click the element to adjust to, or two points of a line' },
    onStoreChange: held.onStoreChange,
  };
}

/** Returns the segment of a wall, a beam, or a line without corners. */
function soleSegment(element: PlanElement): PointPair | null {
  const [first, ...more] = isLinearElement(element) ? elementSegments(element) : [];
  return first && more.length === 0 ? first : null;
}
