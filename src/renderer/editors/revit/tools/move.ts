import type { PlanPoint } from '../../../../shared/cad/plan';
import { drawTransformedElements } from '../../../plans/draw/highlights';
import { dragDetector } from '../../../plans/tools/clicks';
import { drawDistance } from '../../../plans/tools/dimensionLines';
import { dragVector } from '../../../plans/tools/dragVector';
import { scaled } from '../../../plans/tools/openingShapes';
import { PLAIN_TOOL } from '../../../plans/tools/plainTool';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../editorTypes';
import { optimisticElements, revitMovePoint } from '../edits/optimisticEdits';
import { check, type Options, offCheck, valueOptions } from '../options/toolOption';
import { activeRevitView } from '../store/readers';
import { startRevitPlacement } from './placement/startRevitPlacement';
import { roundLength, setPlacementValues } from './placement/values';

const MIN_LENGTH = 1e-4;

const moveValues = () => ({ constrain: false });

const options: Options<typeof moveValues> = (context) => [
  check(
    'Constrain',
    valueOptions(context).isOn('constrain'),
    () => context.command('place.constrain'),
    'Keep the move horizontal or vertical (as Shift does)',
  ),
  offCheck('Disjoin', 'Disjoin (coming soon)'),
  offCheck('Multiple', 'Multiple (coming soon)'),
];

/** Moves the selection by the distance between two points. */
export const moveTool: RevitToolSpec = {
  ribbonId: 'mod.move',
  tool: 'move',
  label: 'Move',
  views: ['plan', 'ceiling'],
  creates: false,
  settings: { values: moveValues, options },
  create: createMove,
};

function createMove(context: RevitToolContext<typeof moveValues>, spec: RevitToolSpec): RevitTool {
  const { store, edits } = context;
  const state = () => store.getState();
  const ids = state().selected;
  let from: PlanPoint | null = null;
  let to: PlanPoint | null = null;
  const drags = dragDetector();
  let isShift = false;

  const isConstrained = () => context.placement()?.values.constrain === true;
  function deltaTo(start: PlanPoint, point: PlanPoint): PlanPoint {
    const way = dragVector(start, point, isShift || isConstrained());
    const length = Math.hypot(way.x, way.y);
    const typed = context.typedValue();
    return typed === null || length < MIN_LENGTH ? way : scaled(way, typed / length);
  }

  function finish(start: PlanPoint, point: PlanPoint): void {
    const { x, y } = deltaTo(start, point);
    context.exit();
    if (Math.hypot(x, y) >= MIN_LENGTH)
      void edits.runEdit({ type: 'move', by: [roundLength(x), roundLength(y), 0] }, ids);
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start() {
      if (activeRevitView(state())?.kind !== 'plan') {
        return 'Move works in a plan view: switch to 2D first.';
      }
      if (ids.length === 0) return 'Select elements first';
      startRevitPlacement(context, spec);
      return undefined;
    },
    down(pointer) {
      const { point, shift } = pointer;
      isShift = shift;
      if (from) finish(from, point);
      else {
        [from, to] = [point, point];
        drags.press(pointer);
      }
    },
    move({ point, shift }) {
      isShift = shift;
      if (from) to = point;
    },
    up(pointer) {
      const { point, shift } = pointer;
      isShift = shift;
      const isDrag = drags.release(pointer);
      if (from && isDrag) finish(from, point);
    },
    anchor: () => from,
    commitTyped() {
      if (!from || !to) return false;
      const { x, y } = deltaTo(from, to);
      if (Math.hypot(x, y) < MIN_LENGTH) return false;
      finish(from, to);
      return true;
    },
    overlay(surface, scene) {
      if (!scene || !from || !to) return;
      const way = deltaTo(from, to);
      const end = { x: from.x + way.x, y: from.y + way.y };
      // The plan may not contain earlier moves yet.
      const { moved } = optimisticElements(state());
      for (const id of ids) {
        const { dx, dy, turn = 0 } = moved.get(id) ?? { dx: 0, dy: 0 };
        const move = { dx: dx + way.x, dy: dy + way.y, turn };
        drawTransformedElements(surface, scene, new Set([id]), (point) => revitMovePoint(move, point));
      }
      drawDistance(surface, from, end, context.typed());
    },
    ui: () =>
      from
        ? {
            phase: 'target',
            hint: 'Click the end point · Shift = orthogonal · type a distance · Esc cancels',
          }
        : {
            phase: 'base',
            hint: 'Click a start point, then an end point · Shift = orthogonal · Esc cancels',
          },
    command(id) {
      if (id !== 'place.constrain') return;
      setPlacementValues(context, { constrain: !isConstrained() });
    },
    pressed: (id) => (id === 'place.constrain' ? isConstrained() : undefined),
    onStoreChange({ selected }, previous) {
      if (selected === previous.selected) return;
      // The tool ends when the selection changes, because it moves the elements selected at its start.
      if (selected.length !== ids.length || selected.some((id) => !ids.includes(id))) context.exit();
    },
  };
}
