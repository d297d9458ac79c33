import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { isLinearElement } from '../../geometry/contours';
import { type SplitPiece, splitPieceAt } from '../../geometry/edges';
import { opLine, opPoint } from './lines';

/** Removes the part of an element between two others that cross it, with one click for each part. */
export const trimTool: ArchicadToolSpec = {
  tool: 'trim',
  ribbonId: 'edit.trim',
  label: 'Trim',
  selectionFree: true,
  create: createTrim,
};

function createTrim(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let candidate: (SplitPiece & { readonly id: string }) | null = null;
  let warning: string | null = null;

  function find({ hit, raw }: ToolPointer): void {
    [candidate, warning] = [null, null];
    const elements = context.storyElements();
    const element = elements.find(({ guid }) => guid === hit);
    if (!element) return;
    if (!isLinearElement(element)) {
      warning = 'Trim works on straight walls, beams, lines and polylines';
      return;
    }
    const found = splitPieceAt(element, elements, raw);
    if (found) candidate = { ...found, id: element.guid };
    else warning = 'Nothing crosses it there to trim to';
  }

  return {
    ...PLAIN_TOOL,
    spec,
    noSnaps: true,
    down(pointer) {
      find(pointer);
      if (!candidate) return;
      const { id, cuts } = candidate;
      const params = { command: 'trim', cuts: cuts.map(opLine), at: opPoint(pointer.raw) } as const;
      candidate = null;
      void context.edits.runEdit({ op: 'ac.geom', ...params }, [id]);
    },
    move: find,
    overlay(surface) {
      if (!candidate) return;
      const shapes = [{ kind: 'path' as const, points: candidate.piece }];
      drawPreviewShapes(surface, shapes, 'refused');
    },
    ui: () => ({
      phase: 'pick',
      hint: 'Trim: click the piece to take away · Esc leaves the tool',
      warning,
    }),
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) context.exit();
    },
  };
}
