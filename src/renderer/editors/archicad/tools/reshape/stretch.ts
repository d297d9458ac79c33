import { RESHAPED_TYPES } from '../../../../../shared/cad/archicad/operations';
import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { elementTypeLabel } from '../../edits/labels';
import { roundCoord } from '../../geometry/points';
import { holdSelection } from '../modify/heldSelection';
import { opPoint } from './lines';

/** Moves the nodes of the selected elements that lie in a rectangle. */
export const stretchTool: ArchicadToolSpec = {
  tool: 'stretch',
  ribbonId: 'edit.stretch',
  label: 'Stretch',
  create: createStretch,
};

const HINTS = [
  'Stretch: click a corner of the area whose nodes move',
  'Click the opposite corner',
  'Click the start of the stretch vector',
  'Click where it goes · Esc steps back',
] as const;

const rectangle = (a: PlanPoint, b: PlanPoint): PlanRing => [a, { x: b.x, y: a.y }, b, { x: a.x, y: b.y }];

function createStretch(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const held = holdSelection(context, true);
  const isRestored = (type: string) => RESHAPED_TYPES.some((restored) => restored === type);
  const lasting = [...new Set(held.elements().map(({ type }) => type))].filter((type) => !isRestored(type));
  const warning =
    lasting.length > 0
      ? `Dolva cannot undo a stretch with: ${lasting.map(elementTypeLabel).join(', ')}`
      : null;
  let clicks: readonly PlanPoint[] = [];
  let cursor: PlanPoint | null = null;
  return {
    ...PLAIN_TOOL,
    spec,
    start: () => (context.supports('stretch') ? undefined : 'Stretch needs the updated Archicad plugin.'),
    down({ point }) {
      clicks = [...clicks, point];
      const [a, b, from, to] = clicks;
      if (!a || !b || !from || !to) return;
      context.exit();
      const params = {
        command: 'stretch' as const,
        polygon: rectangle(a, b).map(opPoint),
        vector: [roundCoord(to.x - from.x), roundCoord(to.y - from.y), 0] as const,
      };
      void context.edits.runEdit({ op: 'ac.geom', ...params }, held.ids);
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (clicks.length === 0) return 'exit';
      clicks = [];
      return 'consumed';
    },
    anchor: () => clicks.at(-1) ?? null,
    overlay(surface) {
      const [a, b = cursor, from] = clicks;
      if (!a || !b || !cursor) return;
      const area = rectangle(a, b);
      const shapes: PreviewShape[] = [{ kind: 'path', points: area, closed: true, dash: true }];
      if (from) {
        const dx = cursor.x - from.x;
        const dy = cursor.y - from.y;
        const moved = area.map(({ x, y }) => ({ x: x + dx, y: y + dy }));
        shapes.push({ kind: 'path', points: [from, cursor] }, { kind: 'path', points: moved, closed: true });
      }
      drawPreviewShapes(surface, shapes, 'place');
    },
    ui: () => ({ phase: 'stretch', hint: HINTS[clicks.length] ?? HINTS[3], warning }),
    onStoreChange: held.onStoreChange,
  };
}
