import type { PlanPoint } from '../../../../../shared/cad/plan';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { drawGhost, holdSelection } from '../modify/heldSelection';
import { modifySettings } from '../modify/modifySettings';
import { opPoint } from './lines';

/** Resizes the selection as set in the Resize dialog. A click sets the fixed point. */
export const resizeTool: ArchicadToolSpec = {
  tool: 'resize',
  ribbonId: 'edit.resize',
  label: 'Resize',
  create: createResize,
};

function createResize(context: ArchicadToolContext, spec: ArchicadToolSpec): ArchicadTool {
  const held = holdSelection(context, true);
  const { ratio, copy } = modifySettings.resize;
  let origin: PlanPoint | null = null;
  return {
    ...PLAIN_TOOL,
    spec,
    down({ point }) {
      context.exit();
      if (ratio <= 0 || Math.abs(ratio - 1) <= 1e-6) return;
      const params = { command: 'resize', origin: opPoint(point), ratio, copy } as const;
      void context.edits.runEdit({ op: 'ac.geom', ...params }, held.ids);
    },
    move({ point }) {
      origin = point;
    },
    overlay(surface, scene) {
      if (!origin) return;
      const { x: ox, y: oy } = origin;
      const scaled = ({ x, y }: PlanPoint) => ({ x: ox + (x - ox) * ratio, y: oy + (y - oy) * ratio });
      drawGhost(surface, scene, context, held.ids, scaled);
    },
    ui: () => ({
      phase: 'origin',
      hint: `Resize to ${Math.round(ratio * 1000) / 10} %${copy ? ' (a copy)' : ''}: click the origin · Esc leaves`,
    }),
    onStoreChange: held.onStoreChange,
  };
}
