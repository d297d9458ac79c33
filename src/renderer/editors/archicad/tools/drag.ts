import type { PlanPoint } from '../../../../shared/cad/plan';
import type { PlanPointer } from '../../../plans/planTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../editorTypes';
import { dragVector, roundCoord, unitVector } from '../geometry/points';

/** Moves the selection by a way between two points. A drag that has begun already brings the first. */
export function dragTool(seed?: PlanPointer): ArchicadToolSpec {
  return {
    tool: 'drag',
    ribbonId: 'edit.drag',
    label: 'Drag',
    create: (context, spec) => createDrag(context, spec, seed),
  };
}

function createDrag(context: ArchicadToolContext, spec: ArchicadToolSpec, seed?: PlanPointer): ArchicadTool {
  const { store, edits } = context;
  const { selected } = store.getState();
  let from: PlanPoint | null = seed?.plan ?? null;
  let way: PlanPoint = { x: 0, y: 0 };

  const drop = ({ x, y }: PlanPoint) => {
    context.exit();
    const by = [roundCoord(x), roundCoord(y), 0] as const;
    if (by[0] !== 0 || by[1] !== 0) void edits.runEdit({ type: 'move', by }, selected);
  };
  return {
    spec,
    // What was picked up anywhere on an element has no point that could be snapped.
    noSnaps: seed !== undefined,
    start: () => undefined,
    down({ point, shift }) {
      if (from) drop(dragVector(from, point, shift));
      else from = point;
    },
    move({ point, shift }) {
      if (!from) return;
      way = dragVector(from, point, shift);
      const by = [way.x, way.y] as const;
      store.setState({ moved: { ids: selected, by, until: Number.POSITIVE_INFINITY } });
    },
    up: () => {},
    escape: () => 'exit',
    key: () => false,
    anchor: () => from,
    commitTyped(metres) {
      const unit = unitVector(way);
      if (unit) drop({ x: unit.x * metres, y: unit.y * metres });
      return unit !== null;
    },
    overlay: () => {},
    ui: () =>
      from
        ? { phase: 'end', hint: 'Enter End Point of Drag Vector.' }
        : { phase: 'start', hint: 'Enter First Point of Drag Vector.' },
    dispose() {
      if (store.getState().moved?.until === Number.POSITIVE_INFINITY) store.setState({ moved: null });
    },
  };
}
