import type { OpPoint } from '../../../../../shared/cad/archicad/operations';
import type { PlanPoint } from '../../../../../shared/cad/plan';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { PointPair } from '../../geometry/contours';
import { roundCoord, unitVector } from '../../geometry/points';

/** Distance in metres that exceeds the extent of any project. */
const ENDLESS = 10_000;

export const opPoint = ({ x, y }: PlanPoint): OpPoint => [roundCoord(x), roundCoord(y)];

export const opLine = ([a, b]: PointPair): readonly [OpPoint, OpPoint] => [opPoint(a), opPoint(b)];

/** Returns the infinite line through two points, or nothing if they are the same. */
export function endlessLine([a, b]: PointPair): readonly PreviewShape[] {
  const unit = unitVector({ x: b.x - a.x, y: b.y - a.y });
  if (!unit) return [];
  const at = (distance: number) => ({ x: a.x + unit.x * distance, y: a.y + unit.y * distance });
  return [{ kind: 'path', points: [at(-ENDLESS), at(ENDLESS)], dash: true }];
}
