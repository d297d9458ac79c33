import type { CategoryId, Element } from './elements';
import { isVertical, type Run } from './mep';
import type { Parameter } from './parameters';

/** Whether an element is a duct, pipe, cable tray or conduit. */
const isRun = ({ shape }: Element): boolean => shape.kind === 'run';

/** Returns a parameter for the width, the height or the diameter of a run. */
function size(category: CategoryId, key: string, name: string, side: 'width' | 'height' | 'both'): Parameter {
  const isRound = side === 'both';
  return {
    key,
    name,
    group: 'Dimensions',
    storage: 'Double',
    unit: 'm',
    isOf: ({ category: own, shape }) => own === category && shape.kind === 'run' && shape.isRound === isRound,
    read: ({ shape }) => (shape.kind === 'run' ? shape[isRound ? 'width' : side] : null),
    write(element, value) {
      const { shape } = element;
      if (shape.kind !== 'run') return element;
      const { width, height } = shape;
      const now = Number(value);
      const sides = { width: side === 'height' ? width : now, height: side === 'width' ? height : now };
      return { ...element, shape: { ...shape, ...sides } };
    },
  };
}

const slopeOf = (run: Run): number => {
  const length = Math.hypot(run.b.x - run.a.x, run.b.y - run.a.y);
  return isVertical(run) ? 0 : (run.b.z - run.a.z) / length;
};

export const mepParameters: readonly Parameter[] = [
  size('OST_DuctCurves', 'RBS_CURVE_DIAMETER_PARAM', 'Diameter', 'both'),
  size('OST_DuctCurves', 'RBS_CURVE_WIDTH_PARAM', 'Width', 'width'),
  size('OST_DuctCurves', 'RBS_CURVE_HEIGHT_PARAM', 'Height', 'height'),
  size('OST_PipeCurves', 'RBS_PIPE_DIAMETER_PARAM', 'Diameter', 'both'),
  size('OST_CableTray', 'RBS_CABLETRAY_WIDTH_PARAM', 'Width', 'width'),
  size('OST_CableTray', 'RBS_CABLETRAY_HEIGHT_PARAM', 'Height', 'height'),
  size('OST_Conduit', 'RBS_CONDUIT_DIAMETER_PARAM', 'Diameter(Trade Size)', 'both'),
  {
    key: 'RBS_OFFSET_PARAM',
    name: 'Middle Elevation',
    group: 'Constraints',
    storage: 'Double',
    unit: 'm',
    isOf: isRun,
    read: ({ shape, level }, document) =>
      shape.kind === 'run' ? (shape.a.z + shape.b.z) / 2 - document.elevationOf(level) : null,
  },
  {
    key: 'RBS_PIPE_SLOPE',
    name: 'Slope',
    group: 'Constraints',
    storage: 'Double',
    isOf: ({ category }) => category === 'OST_PipeCurves',
    read: ({ shape }) => (shape.kind === 'run' ? slopeOf(shape) : null),
  },
];
