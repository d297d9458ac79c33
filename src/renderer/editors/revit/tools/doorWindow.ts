import type { PlanPoint } from '../../../../shared/cad/plan';
import { segmentNormal } from '../../../../shared/geometry/arcs';
import { numberOr } from '../../../../shared/read';
import { fillElements } from '../../../plans/draw/highlights';
import {
  checkOpeningPlacement,
  type OpeningPlacement,
  openingRangesOnWall,
} from '../../../plans/rooms/wallHits';
import { drawWallEndDimensions } from '../../../plans/tools/dimensionLines';
import { openingShapes, scaled } from '../../../plans/tools/openingShapes';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../plans/tools/previewShapes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { revitCurrentLevel, shownOfType, storyViewElements, toolScale, wallAt } from './placement/plan';
import { revitModelSpec, runRevitPlacement } from './placement/runRevitPlacement';
import { settingsOf } from './placement/settingsOf';
import { startRevitPlacement } from './placement/startRevitPlacement';
import { identityParameters, placementTypeRef, planXY, roundLength } from './placement/values';

const WALL_REACH_PX = 14;

const PROBLEMS = {
  'too-wide': "Can't cut instance out of wall: the opening is wider than the wall is long",
  overlap: 'Instances overlap: another door or window is in the way',
} as const;

const VARIANTS = {
  door: { kind: 'Door', category: 'OST_Doors', width: 0.9, sill: 0 },
  window: { kind: 'Window', category: 'OST_Windows', width: 1.2, sill: 0.9 },
} as const;

const toolFor = (tool: keyof typeof VARIANTS): RevitToolSpec => ({
  ribbonId: `arch.${tool}`,
  tool,
  label: VARIANTS[tool].kind,
  views: ['plan'],
  creates: true,
  categories: [VARIANTS[tool].category],
  settings: settingsOf(tool, {
    elements: `${VARIANTS[tool].kind}s`,
    sizes: ({ sill_m }) => ({ ...(sill_m !== undefined && { INSTANCE_SILL_HEIGHT_PARAM: sill_m }) }),
  }),
  create: (context, spec) => createOpening(context, spec, tool),
});

export const doorTool = toolFor('door');
export const windowTool = toolFor('window');

function createOpening(
  context: RevitToolContext<keyof typeof VARIANTS>,
  spec: RevitToolSpec,
  tool: keyof typeof VARIANTS,
): RevitTool {
  const { kind, category, ...usual } = VARIANTS[tool];
  const { label } = spec;
  let hover: OpeningPlacement | null = null;
  let isHandFlipped = false;
  let sent = 0;

  function width(): number {
    const type = context.placement()?.type;
    const known = type?.dims?.width_m || shownOfType(context, type, ({ opening }) => opening?.width);
    return known || usual.width;
  }

  function placementAt(point: PlanPoint): OpeningPlacement | null {
    const scale = toolScale(context);
    const hit = wallAt(context, point, WALL_REACH_PX / scale);
    const taken = hit && openingRangesOnWall(storyViewElements(context), hit);
    return taken && checkOpeningPlacement(hit, width(), scale, taken);
  }

  const shapesOf = (placement: OpeningPlacement) =>
    openingShapes(tool, placement, {
      side: placement.side > 0 ? 'left' : 'right',
      hinge: isHandFlipped ? 'end' : 'start',
    });

  function place(opening: OpeningPlacement): void {
    const level = revitCurrentLevel(context);
    const placement = context.placement();
    if (!level || !placement) return;
    const { a, b, el, length } = opening.hit;
    const way = scaled({ x: b.x - a.x, y: b.y - a.y }, 1 / length);
    const at = scaled(way, opening.along);
    const sill = roundLength(numberOr(placement.values.INSTANCE_SILL_HEIGHT_PARAM, usual.sill));
    const type = placementTypeRef(placement);
    const on = { host_id: Number(el.guid), ...(type && { type }) };
    const op = revitCreateOp(
      kind,
      {
        ...on,
        level: { id: level.id },
        point: planXY({ x: a.x + at.x, y: a.y + at.y }),
        ...((tool === 'window' || sill > 0) && { sill_height: sill }),
        facing: planXY(scaled(segmentNormal(a, b), opening.side)),
        hand: planXY(scaled(way, isHandFlipped ? 1 : -1)),
        ...identityParameters(placement),
      },
      { category: { builtin: category }, ...on },
      1,
    );
    sent++;
    const made = { label: `Create ${label}`, tool, ops: [op], ghost: shapesOf(opening) };
    runRevitPlacement(context, revitModelSpec(context, { ...made, dependsOn: [el.guid] }));
  }

  return {
    ...PLAIN_TOOL,
    spec,
    // The tool finds the wall and the position by itself.
    noSnaps: true,
    start() {
      if (!revitCurrentLevel(context)) return `${label}: this plan has no Revit level to place on`;
      if (!storyViewElements(context).some(({ wall }) => wall)) {
        return `${label}: there is no wall on this level to place it in`;
      }
      startRevitPlacement(context, spec);
      context.store.getState().setSelected([]);
      return undefined;
    },
    down({ raw }) {
      hover = placementAt(raw);
      if (hover && !hover.problem) place(hover);
    },
    move({ raw }) {
      hover = placementAt(raw);
    },
    key({ key }) {
      if (key !== ' ') return false;
      isHandFlipped = !isHandFlipped;
      return true;
    },
    overlay(surface, scene) {
      if (!hover) return;
      const { hit, along, problem, side } = hover;
      const outline = problem ? 'rgb(229,72,77)' : 'rgb(47,107,255)';
      const fill = surface.paper.dark ? 'rgba(110,152,255,0.24)' : 'rgba(47,107,255,0.14)';
      if (scene) fillElements(surface, scene, new Set([hit.el.guid]), fill, outline);
      drawPreviewShapes(surface, shapesOf(hover), problem ? 'refused' : 'place');
      const near = along - hover.width / 2;
      const far = along + hover.width / 2;
      drawWallEndDimensions(surface, hit.a, hit.b, near, far, side);
    },
    ui() {
      if (!hover) {
        return { phase: 'seek', hint: `Move over a wall to place the ${tool}.`, chain: sent };
      }
      const hint = `Click to place the ${tool}. The cursor's side sets the facing; Space flips the hand.`;
      return {
        phase: 'host',
        hint: hover.mid ? `${hint} Midpoint.` : hint,
        chain: sent,
        warning: hover.problem && PROBLEMS[hover.problem],
      };
    },
  };
}
