import type { PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { elementSegments } from '../../geometry/contours';
import { lineCrossings } from '../../geometry/curves';
import { holdSelection, MIN_DISTANCE } from '../modify/heldSelection';
import { endlessLine, opLine } from './lines';

const CROSSING_PX = 5;

/** Splits the selected elements where a line crosses them. */
export const splitTool: ArchicadToolSpec = {
  tool: 'split',
  ribbonId: 'edit.split',
  label: 'Split',
  create: createSplit,
};

function createSplit(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const held = holdSelection(context, true);
  let from: PlanPoint | null = null;
  let to: PlanPoint | null = null;

  return {
    ...PLAIN_TOOL,
    spec,
    start: () =>
      held.elements().some((element) => elementSegments(element).length > 0)
        ? undefined
        : 'Split: select walls, beams, lines, polylines, slabs or fills',
    down({ point }) {
      if (!from) {
        [from, to] = [point, point];
        return;
      }
      const line = [from, point] as const;
      from = null;
      if (pointDistance(...line) < MIN_DISTANCE) return;
      context.exit();
      const params = { command: 'split', line: opLine(line) } as const;
      void context.edits.runEdit({ op: 'ac.geom', ...params }, held.ids);
    },
    move({ point }) {
      to = point;
    },
    escape() {
      if (!from) return 'exit';
      from = null;
      return 'consumed';
    },
    anchor: () => from,
    overlay(surface) {
      if (!from || !to || pointDistance(from, to) < 1e-6) return;
      const crossings = lineCrossings([from, to], held.elements()).map((center) => ({
        kind: 'circle' as const,
        center,
        r: CROSSING_PX / surface.view.scale,
      }));
      const shapes = [...endlessLine([from, to]), ...crossings];
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui: () =>
      from
        ? { phase: 'end', hint: 'Click a second point on the split line · Esc steps back' }
        : { phase: 'start', hint: 'Split: click a point the split line goes through' },
    onStoreChange: held.onStoreChange,
  };
}
