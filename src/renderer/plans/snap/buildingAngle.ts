import type { SnapIndex } from './SnapIndex';

const angles = new WeakMap<SnapIndex, number>();

/** Number of groups per degree into which lines are sorted by their direction. */
const GROUPS_PER_DEGREE = 50;
/** Share of the length of all lines that must run along the building, and also across it. */
const MIN_SHARE = 0.1;

/** Lines with about the same direction or perpendicular to it. */
interface LineGroup {
  along: number;
  across: number;
  /** Length and angle of the longest line. */
  longest: number;
  angle: number;
}

/**
 * Returns the angle in radians by which the building on a story is turned against the axes, between -45° and
 * 45°. Returns 0 for a building that is parallel to the axes, and if the lines have no common direction.
 */
export function buildingAngle(index: SnapIndex): number {
  const cached = angles.get(index);
  if (cached !== undefined) return cached;
  const angle = commonAngle(index);
  angles.set(index, angle);
  return angle;
}

function commonAngle({ sax, say, sbx, sby, sc }: SnapIndex): number {
  const groups = new Map<number, LineGroup>();
  let total = 0;
  for (let at = 0; at < sax.length; at += 1) {
    // Pieces of curves run in all directions.
    if (sc[at]) continue;
    const dx = (sbx[at] ?? 0) - (sax[at] ?? 0);
    const dy = (sby[at] ?? 0) - (say[at] ?? 0);
    const length = Math.hypot(dx, dy);
    const direction = Math.atan2(dy, dx);
    const quarters = Math.round(direction / (Math.PI / 2));
    const angle = direction - (quarters * Math.PI) / 2;
    const key = Math.round(((angle * 180) / Math.PI) * GROUPS_PER_DEGREE);
    const group = groups.get(key) ?? { along: 0, across: 0, longest: 0, angle: 0 };
    groups.set(key, group);
    group[quarters % 2 === 0 ? 'along' : 'across'] += length;
    if (length > group.longest) Object.assign(group, { longest: length, angle });
    total += length;
  }
  const lengthOf = (group: LineGroup | undefined) => (group ? group.along + group.across : 0);
  let most: LineGroup | undefined = groups.get(0);
  for (const group of groups.values()) if (lengthOf(group) > lengthOf(most)) most = group;
  if (!most || most === groups.get(0)) return 0;
  // A single sloping line or wall doesn't make a turned building.
  return Math.min(most.along, most.across) >= MIN_SHARE * total ? most.angle : 0;
}
