import { toast } from 'sonner';
import type { PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { numberOr } from '../../../../../shared/read';
import { countLabel } from '../../../../kit/text/text';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { revitCreateOp } from '../../edits/placementOps';
import { LineDraft, type PlanLine } from '../LineDraft';
import { revitCurrentLevel } from '../placement/plan';
import { createPlacementRunner, revitModelSpec } from '../placement/runRevitPlacement';
import { settingsOf } from '../placement/settingsOf';
import { startOnLevel } from '../placement/startRevitPlacement';
import {
  identityParameters,
  placementTypeRef,
  planXY,
  roundLength,
  setPlacementValues,
} from '../placement/values';
import { UnfinishedDrawings } from '../UnfinishedDrawings';
import {
  countedRuns,
  risersNeeded,
  risersOf,
  type StairBody,
  type StairRun,
  type StepSizes,
  stairShapes,
} from './stairRuns';

const CATEGORY = 'OST_Stairs';
const DEFAULT_STEPS: StepSizes = { riser: 0.19, tread: 0.25 };
const DEFAULT_WIDTH = 1.2;
const MIN_WIDTH = 0.3;
const MIN_HEIGHT = 0.1;
const JUSTIFICATIONS = ['left', 'center', 'right'] as const;

const RISER = 'STAIRS_ATTR_MAX_RISER_HEIGHT';
const TREAD = 'STAIRS_ATTR_MINIMUM_TREAD_DEPTH';
const RUN_WIDTH = 'STAIRSTYPE_MINIMUM_RUN_WIDTH';

export const stairTool: RevitToolSpec = {
  ribbonId: 'arch.stair',
  tool: 'stair',
  label: 'Stair',
  phase: 4,
  views: ['plan'],
  creates: true,
  categories: [CATEGORY],
  settings: settingsOf('stair', { elements: 'Stairs' }),
  create: createStair,
};

const unfinishedRuns = new UnfinishedDrawings<PlanLine>();

function createStair(context: RevitToolContext<'stair'>, spec: RevitToolSpec): RevitTool {
  const draft = new LineDraft();
  const place = createPlacementRunner(context);
  const storedRuns = unfinishedRuns.of(context, spec);
  let lines = storedRuns.lines;
  let isSending = false;
  /** Step sizes returned by Revit, keyed by type. */
  const known = new Map<number, StepSizes>();

  const values = () => context.placement()?.values ?? {};
  const steps = () => known.get(context.placement()?.type?.id ?? -1) ?? DEFAULT_STEPS;

  /** Returns the height of the stair in metres, or null if no top level is set. */
  function height(): number | null {
    const level = revitCurrentLevel(context);
    const { stairTop, top_offset, base_offset } = values();
    const top = context.store.getState().levels.find(({ id }) => id === stairTop);
    if (!level || !top) return null;
    return top.elevation_m + numberOr(top_offset, 0) - level.elevation - numberOr(base_offset, 0);
  }

  function obstacle(): string | null {
    if (!revitCurrentLevel(context)) return 'This plan has no Revit level';
    const rise = height();
    if (rise === null) return 'Choose the top level in the Options bar (the stair needs a level above)';
    return rise <= MIN_HEIGHT ? 'The top of the stair must be above its base' : null;
  }

  const needed = () => risersNeeded(height() ?? 0, steps());
  /**
   * Counts the risers on every call, because the type, levels and offsets may have changed since the runs
   * were drawn.
   */
  const runs = (more: readonly PlanLine[] = []) => countedRuns([...lines, ...more], needed(), steps());
  const remaining = (drawn: readonly StairRun[]) => Math.max(0, needed() - risersOf(drawn));

  function surplus(): string | null {
    const over = risersOf(runs()) - needed();
    if (lines.length === 0 || over <= 0) return null;
    return `The stair needs ${countLabel(needed(), 'riser')} only: Esc takes back the last run`;
  }

  function body(): StairBody {
    const { width, stairJust } = values();
    const side = Math.min(2, Math.max(0, Math.round(numberOr(stairJust, 1))));
    return {
      width: Math.max(MIN_WIDTH, numberOr(width, DEFAULT_WIDTH)),
      justification: JUSTIFICATIONS[side] ?? 'center',
    };
  }

  function change(runLines: readonly PlanLine[]): void {
    lines = runLines;
    storedRuns.keep(lines);
  }

  function add(foot: PlanPoint, head: PlanPoint): void {
    change([...lines, [foot, head]]);
    draft.anchor = null;
  }

  function press(point: PlanPoint): void {
    draft.cursor = point;
    if (isSending || obstacle()) return;
    if (draft.anchor) {
      if (pointDistance(draft.anchor, point) >= steps().tread) add(draft.anchor, point);
    } else if (lines.length > 0 && remaining(runs()) === 0) {
      toast.message(surplus() ?? 'All risers are placed: Finish ✔ makes the stair');
    } else draft.anchor = point;
  }

  /** Undoes the last step. Returns false if nothing is drawn. */
  function takeBack(): boolean {
    if (draft.anchor) draft.anchor = null;
    else if (lines.length > 0) change(lines.slice(0, -1));
    else return false;
    return true;
  }

  /** Returns why the stair can't be created yet, or null. */
  function refusal(): string | null {
    if (lines.length === 0) return 'Draw a run first: click its foot, then its head';
    const missing = remaining(runs());
    const isShort =
      missing > 0 && `${countLabel(missing, 'riser')} remaining: draw another run to reach the top level`;
    return obstacle() ?? (isShort || surplus());
  }

  function finish(): void {
    if (isSending) return;
    const reason = refusal();
    if (reason !== null) toast.message(reason);
    const level = revitCurrentLevel(context);
    const placement = context.placement();
    if (reason !== null || !level || !placement) return;
    const drawn = runs();
    const { width, justification } = body();
    const type = placementTypeRef(placement);
    const [base, top] = [placement.values.base_offset, placement.values.top_offset].map((offset) =>
      roundLength(numberOr(offset, 0)),
    );
    const op = revitCreateOp(
      'Stairs',
      {
        base_level: { id: level.id },
        top_level: { id: placement.values.stairTop },
        runs: drawn.map(({ line: [a, b], risers }) => ({ a: planXY(a), b: planXY(b), risers })),
        width: roundLength(width),
        justification,
        ...(base !== 0 && { base_offset: base }),
        ...(top !== 0 && { top_offset: top }),
        ...(type && { type }),
        ...identityParameters(placement),
      },
      { category: { builtin: CATEGORY } },
      1,
    );
    const label = `Create Stair (${countLabel(risersOf(drawn), 'riser')})`;
    const ghost = stairShapes(drawn, body());
    isSending = true;
    storedRuns.keep([]);
    place(revitModelSpec(context, { label, tool: 'stair', ops: [op], ghost }), (isDone) => {
      isSending = false;
      if (isDone) context.exit();
      else storedRuns.keep(lines);
    });
  }

  async function readType(id: number): Promise<void> {
    if (known.has(id)) return;
    const read = await context.edits.readParameters([String(id)], [RISER, TREAD, RUN_WIDTH]);
    const sizeOf = (key: string): number | undefined => {
      const value = read.get(String(id))?.[key]?.value;
      return typeof value === 'number' && value > 0 ? value : undefined;
    };
    const [riser, tread, least = 0] = [RISER, TREAD, RUN_WIDTH].map(sizeOf);
    if (riser || tread)
      known.set(id, { riser: riser ?? DEFAULT_STEPS.riser, tread: tread ?? DEFAULT_STEPS.tread });
    if (numberOr(values().width, DEFAULT_WIDTH) < least) {
      setPlacementValues(context, { width: roundLength(least) });
    }
    context.publish();
    context.redraw();
  }

  return {
    ...PLAIN_TOOL,
    ...draft.handlers(add),
    spec,
    start: () => startOnLevel(context, spec),
    down: ({ point }) => press(point),
    escape: () => (takeBack() ? 'consumed' : 'exit'),
    key({ key }) {
      if (key !== 'Enter' || draft.anchor || lines.length === 0) return false;
      finish();
      return true;
    },
    extraSnaps: () => lines.flat().map((point) => ({ ...point, kind: 'endpoint' })),
    overlay(surface) {
      const { line } = draft;
      const drawn = runs(line ? [line] : []);
      const style = obstacle() ? 'refused' : 'place';
      drawPreviewShapes(surface, stairShapes(drawn, body()), style);
      if (!line) return;
      const [, { x, y }] = line;
      const text = `${risersOf(drawn)} risers created, ${remaining(drawn)} remaining`;
      drawPreviewShapes(surface, [{ kind: 'label', at: { x, y: y - 0.45 }, text }], style);
      draft.drawMeasures(surface, context.typed());
    },
    ui() {
      const drawn = runs();
      const missing = remaining(drawn);
      const count = needed() > 0 ? `${risersOf(drawn)} risers created, ${missing} remaining.` : '';
      const hint = draft.anchor
        ? `Click the head of the run. ${count}`
        : lines.length > 0 && missing === 0
          ? `${count} ${surplus() === null ? 'Finish ✔ (or Enter) makes the stair.' : ''}`
          : `Click the foot of ${lines.length > 0 ? 'the next' : 'a'} run. ${count}`;
      return {
        phase: isSending ? 'sending' : draft.anchor ? 'run end' : 'run start',
        hint: hint.trim(),
        warning: obstacle() ?? surplus(),
        chain: lines.length,
      };
    },
    command(id) {
      if (id === 'place.finish') finish();
      else if (id === 'place.undo') {
        if (!isSending) takeBack();
      } else if (id === 'place.cancel') {
        storedRuns.keep([]);
        context.exit();
      }
    },
    pressed(id) {
      if (id === 'place.undo') return false;
      return id === 'place.stairRun' || id === 'place.straight' ? true : undefined;
    },
    onStoreChange({ placement }, previous) {
      if (placement === previous.placement) return;
      const id = placement?.type?.id;
      if (id !== undefined && id !== previous.placement?.type?.id) void readType(id);
      context.publish();
      context.redraw();
    },
  };
}
