import type { PlanPoint } from '../../../../shared/cad/plan';
import { pointDistance } from '../../../../shared/geometry/rings';
import { numberOr } from '../../../../shared/read';
import { wallPolygon } from '../../../plans/rooms/wallHits';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../plans/tools/previewShapes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../editorTypes';
import { revitCreateOp } from '../edits/placementOps';
import { LineDraft, type PlanLine } from './LineDraft';
import { revitCurrentLevel, shownOfType } from './placement/plan';
import { revitModelSpec, runRevitPlacement } from './placement/runRevitPlacement';
import { settingsOf } from './placement/settingsOf';
import { createTypedPlacement } from './placement/typedPlacement';
import {
  identityParameters,
  placementTypeRef,
  planXY,
  roundLength,
  setPlacementValues,
} from './placement/values';

const CATEGORY = 'OST_StructuralFraming';
const MIN_LENGTH = 0.05;
const DEFAULT_WIDTH = 0.2;
const TYPE_WORDS = {
  reading: 'Reading the framing types from Revit…',
  choose: 'Choose a beam type in the Properties palette first',
  noneLoaded:
    'No structural framing family is loaded. Load one in Revit (Insert › Load Family), then Refresh.',
} as const;

export const beamTool: RevitToolSpec = {
  ribbonId: 'str.beam',
  tool: 'beam',
  label: 'Beam',
  phase: 4,
  views: ['plan', 'ceiling'],
  creates: true,
  categories: [CATEGORY],
  settings: settingsOf('beam', { elements: 'Structural Framing' }),
  create: createBeam,
};

function createBeam(context: RevitToolContext<'beam'>, spec: RevitToolSpec): RevitTool {
  const draft = new LineDraft();
  const typedPlacement = createTypedPlacement(context, spec, TYPE_WORDS, send);
  let sent = 0;

  const isChaining = () => context.placement()?.values.chain === true;

  function shapesOf(line: PlanLine, now = context): readonly PreviewShape[] {
    const type = now.placement()?.type;
    const known = type?.dims?.width_m || shownOfType(context, type, ({ beam }) => beam?.width);
    return [
      { kind: 'path', points: wallPolygon(...line, known || DEFAULT_WIDTH), closed: true, dash: true },
      { kind: 'path', points: line },
    ];
  }

  function commit(from: PlanPoint, to: PlanPoint): void {
    if (pointDistance(from, to) < MIN_LENGTH || !typedPlacement.canDraw()) return;
    sent++;
    draft.finish([from, to], isChaining());
    typedPlacement.place([from, to], shapesOf([from, to]));
  }

  /** `now` is the context at the time when the line was drawn. */
  function send(line: PlanLine, now: RevitToolContext<'beam'>): void {
    const level = revitCurrentLevel(now);
    const placement = now.placement();
    if (!level || !placement) return;
    const [a, b] = line.map(planXY);
    const offset = roundLength(numberOr(placement.values.offset, 0));
    const type = placementTypeRef(placement);
    const op = revitCreateOp(
      'Beam',
      {
        line: { a, b },
        level: { id: level.id },
        type,
        ...(offset !== 0 && { offset }),
        ...identityParameters(placement),
      },
      { category: { builtin: CATEGORY }, type },
      1,
    );
    const made = { label: 'Create Beam', tool: 'beam', ops: [op], ghost: shapesOf(line, now) };
    runRevitPlacement(now, revitModelSpec(now, made));
  }

  return {
    ...PLAIN_TOOL,
    ...draft.handlers(commit),
    spec,
    minimum: { noun: 'beam', length: MIN_LENGTH },
    start() {
      if (!revitCurrentLevel(context)) return 'Beam: this plan has no Revit level to place on';
      typedPlacement.start();
      context.store.getState().setSelected([]);
      return undefined;
    },
    down({ point }) {
      draft.cursor = point;
      if (draft.anchor) commit(draft.anchor, point);
      else if (typedPlacement.canDraw()) draft.anchor = point;
    },
    overlay(surface) {
      if (!draft.line) return;
      const style = typedPlacement.canDraw() ? 'place' : 'refused';
      drawPreviewShapes(surface, shapesOf(draft.line), style);
      draft.drawMeasures(surface, context.typed());
    },
    ui: () => ({
      phase: draft.anchor ? 'end' : 'start',
      hint: draft.anchor
        ? 'Click to enter the beam end point; type a length.'
        : 'Click to enter the beam start point.',
      warning: typedPlacement.missing(),
      chain: sent,
    }),
    command(id) {
      if (id === 'place.chain') setPlacementValues(context, { chain: !isChaining() });
    },
    pressed: (id) => (id === 'place.chain' ? isChaining() : undefined),
  };
}
