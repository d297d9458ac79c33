import type { PlanPoint } from '../../../../shared/cad/plan';
import { segmentNormal } from '../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../shared/geometry/rings';
import { numberOr } from '../../../../shared/read';
import { formatMillimetres } from '../../../kit/text/typedNumber';
import { nextElementName } from '../../../plans/rooms/nextElementName';
import { drawDimensionLine } from '../../../plans/tools/dimensionLines';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../plans/tools/previewShapes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { LineDraft, type PlanLine, parallelLine } from './LineDraft';
import { isRevitGridNameTaken } from './placement/names';
import { revitCurrentLevel, storyPlanElements } from './placement/plan';
import { revitModelSpec, runRevitPlacement } from './placement/runRevitPlacement';
import { settingsOf } from './placement/settingsOf';
import { startRevitPlacement } from './placement/startRevitPlacement';
import { placementTypeRef, planXY, setPlacementValues, valueText } from './placement/values';

const MIN_LENGTH = 0.05;
const BUBBLE = 0.35;
/** Sine of the largest angle between grids that count as parallel. */
const PARALLEL = 0.01;

const toolFor = (ribbonId: string): RevitToolSpec => ({
  ribbonId,
  tool: 'grid',
  label: 'Grid',
  views: ['plan', 'ceiling'],
  creates: true,
  categories: ['OST_Grids'],
  settings: settingsOf('grid', { elements: 'Grids' }),
  create: createGrid,
});

export const gridTools = {
  architecture: toolFor('arch.grid'),
  structure: toolFor('str.grid'),
};

function gridShapes([from, to]: PlanLine, name: string): readonly PreviewShape[] {
  const length = pointDistance(from, to);
  const center = {
    x: from.x - ((to.x - from.x) / length) * BUBBLE,
    y: from.y - ((to.y - from.y) / length) * BUBBLE,
  };
  return [
    { kind: 'path', points: [from, to], dash: true },
    { kind: 'circle', center, r: BUBBLE },
    { kind: 'label', at: center, text: name },
  ];
}

/** Returns the point on the nearest parallel grid that lies straight across from the start of a line. */
export function footOnNearestGrid([from, to]: PlanLine, grids: readonly PlanLine[]): PlanPoint | null {
  const normal = segmentNormal(from, to);
  let nearest: { readonly foot: PlanPoint; readonly distance: number } | null = null;
  for (const [a, b] of grids) {
    const across = segmentNormal(a, b);
    if (Math.abs(normal.x * across.y - normal.y * across.x) > PARALLEL) continue;
    const aside = (a.x - from.x) * across.x + (a.y - from.y) * across.y;
    const distance = Math.abs(aside);
    if (distance < 1e-4 || (nearest && nearest.distance <= distance)) continue;
    nearest = { foot: { x: from.x + across.x * aside, y: from.y + across.y * aside }, distance };
  }
  return nearest?.foot ?? null;
}

function createGrid(context: RevitToolContext<'grid'>, spec: RevitToolSpec): RevitTool {
  const draft = new LineDraft();
  let sent = 0;

  const values = () => context.placement()?.values ?? {};
  const offset = () => numberOr(values().offset, 0);
  const name = () => valueText(values().DATUM_TEXT, '1').trim();

  function warning(): string | null {
    const { plan } = context.store.getState();
    if (name() === '') return 'A grid needs a name';
    const isTaken = plan !== null && isRevitGridNameTaken(plan, name());
    return isTaken ? `The name "${name()}" is already in use by another grid` : null;
  }

  function commit(from: PlanPoint, to: PlanPoint): void {
    if (pointDistance(from, to) < MIN_LENGTH || warning() !== null || !context.story()) return;
    const line = parallelLine([from, to], offset());
    const [a, b] = line.map(planXY);
    const tried = name();
    const type = placementTypeRef(context.placement());
    const op = revitCreateOp(
      'Grid',
      { line: { a, b }, name: tried, ...(type && { type }) },
      { class: 'Grid', parameters: { DATUM_TEXT: { value: tried } } },
      1,
    );
    const next = nextElementName(tried);
    sent++;
    draft.finish([from, to], false);
    setPlacementValues(context, { DATUM_TEXT: next });
    const made = { label: `Create Grid ${tried}`, tool: 'grid', ops: [op], ghost: gridShapes(line, tried) };
    runRevitPlacement(context, revitModelSpec(context, made), (isDone) => {
      // A name that the user has typed in the meantime is kept.
      if (!isDone && name() === next) setPlacementValues(context, { DATUM_TEXT: tried });
    });
  }

  const straightGrids = (): readonly PlanLine[] =>
    storyPlanElements(context).flatMap(({ type, symbol }) => {
      const [a, b, bend] = (type === 'Grid' && symbol?.[0]?.points) || [];
      return a && b && !bend ? [[a, b] as const] : [];
    });

  return {
    ...PLAIN_TOOL,
    ...draft.handlers(commit),
    spec,
    minimum: { noun: 'grid', length: MIN_LENGTH },
    start() {
      if (!revitCurrentLevel(context)) return 'Grid: this plan has no Revit level';
      startRevitPlacement(context, spec);
      context.store.getState().setSelected([]);
      return undefined;
    },
    down({ point }) {
      draft.cursor = point;
      if (draft.anchor) commit(draft.anchor, point);
      else if (warning() === null) draft.anchor = point;
    },
    overlay(surface) {
      if (!draft.line) return;
      const shapes = gridShapes(parallelLine(draft.line, offset()), name());
      drawPreviewShapes(surface, shapes, warning() === null ? 'place' : 'refused');
      draft.drawMeasures(surface, context.typed());
      const [from] = draft.line;
      const foot = footOnNearestGrid(draft.line, straightGrids());
      if (!foot) return;
      drawDimensionLine(surface, foot, from, formatMillimetres(pointDistance(foot, from)), null, -1);
    },
    ui: () => ({
      phase: draft.anchor ? 'end' : 'start',
      hint: draft.anchor
        ? `Click to enter grid end point. Grid ${name()}.`
        : `Click to enter grid start point. Next grid: ${name()}.`,
      warning: warning(),
      chain: sent,
    }),
    pressed: (id) => (id === 'place.line' ? true : undefined),
  };
}
