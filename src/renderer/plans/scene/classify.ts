import type { PlanElement, PlanStory } from '../../../shared/cad/plan';
import type { PlanClass } from '../planTypes';

/** Height of the cutting plane above the story's level, in metres. */
const CUT_HEIGHT = 1.1;
/** Tolerance in metres for comparing heights. */
const TOLERANCE = 0.01;

const FLAT_TYPES: ReadonlySet<string> = new Set([
  'Zone',
  'Line',
  'Arc',
  'Circle',
  'PolyLine',
  'Spline',
  'Text',
  'Label',
  'Hatch',
  'Hotspot',
  'Dimension',
]);

/** Returns how an element appears in the plan of a story, or null if it doesn't. */
export function planClassOf(element: PlanElement, story: PlanStory): PlanClass | null {
  const { type, box, planRep, visibility } = element;
  const isAtHome = element.story === story.index;
  if (element.primitives?.length && !box && !visibility && !FLAT_TYPES.has(type))
    return isAtHome ? 'cut' : null;
  if (planRep) return isAtHome ? planRep : null;
  if (FLAT_TYPES.has(type)) return isAtHome ? 'below' : null;
  if (!isShownOn(element, story)) return null;
  if (type === 'Object' || type === 'Lamp') return 'below';
  if (type === 'Stair') return 'cut';
  const heights = heightsOf(element);
  if (!heights) return isAtHome ? 'cut' : 'below';
  const cut = story.level + CUT_HEIGHT + TOLERANCE;
  if (heights.top <= cut) return 'below';
  return heights.bottom <= cut ? 'cut' : 'overhead';
}

/** Whether an element appears on a story, according to its own settings or else to its height. */
function isShownOn(element: PlanElement, story: PlanStory): boolean {
  const { visibility } = element;
  const above = story.index - element.story;
  if (visibility && !visibility.auto) {
    if (above === 0) return visibility.showOnHome;
    return above > 0
      ? visibility.showAllAbove || above <= visibility.showRelAbove
      : visibility.showAllBelow || -above <= visibility.showRelBelow;
  }
  const heights = heightsOf(element);
  if (!heights) return above === 0;
  return heights.bottom < story.level + story.height - TOLERANCE && heights.top >= story.level - TOLERANCE;
}

function heightsOf({ box, slab, column, beam }: PlanElement): { bottom: number; top: number } | null {
  if (box) return { bottom: box.zMin, top: box.zMax };
  if (slab) return { bottom: slab.level - slab.thickness, top: slab.level };
  if (column) return { bottom: column.z, top: column.z + column.height };
  if (beam) return { bottom: beam.z - beam.height, top: beam.z };
  return null;
}
