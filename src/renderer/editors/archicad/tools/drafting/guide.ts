import type { PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { drawTool } from '../drawTool';

const APART = 0.001;

/** Guide lines exist in the editor only and are never sent to Archicad. */
export const guideTool = drawTool({
  tool: 'guide',
  ribbonId: 'std.guides',
  label: 'Guide Line',
  draws: {
    kind: null,
    defaultsType: null,
    worksheets: true,
    settings: [],
    methods: [{ id: 'guide', label: 'Guide Line' }],
  },
  create: drawsGuides,
});

function drawsGuides(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  let first: PlanPoint | null = null;
  let cursor: PlanPoint | null = null;
  return {
    ...PLAIN_TOOL,
    spec,
    down({ point }) {
      const story = context.story();
      if (!first || !story) first = point;
      else if (pointDistance(first, point) > APART) {
        context.store.getState().addGuide(story.index, [first, point]);
        first = null;
      }
    },
    move({ point }) {
      cursor = point;
    },
    escape() {
      if (!first) return 'exit';
      first = null;
      return 'consumed';
    },
    key({ key }) {
      if (key !== 'Backspace' || !first) return false;
      first = null;
      return true;
    },
    anchor: () => first,
    overlay(surface) {
      if (!first || !cursor) return;
      const line = { kind: 'path', points: [first, cursor], dash: true } as const;
      drawPreviewShapes(surface, [line], 'place');
    },
    ui: () =>
      first
        ? { phase: 'end', hint: 'Click a second point on the guide · Esc steps back' }
        : { phase: 'start', hint: 'Guide Line: click a point the guide goes through' },
    onStoreChange(state, previous) {
      if (state.activeViewId !== previous.activeViewId) first = null;
    },
  };
}
