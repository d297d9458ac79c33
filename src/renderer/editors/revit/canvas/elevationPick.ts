import type { PlanElement } from '../../../../shared/cad/plan';
import type { RevitLevel } from '../editorTypes';

/** Heights are in model coordinates, whose origin may differ from that of the level elevations. */

const REACH_PX = 8;
const STEP = 0.05;

export interface HeightPick {
  readonly height: number;
  /** Position on the canvas in pixels. */
  readonly y: number;
  /** Description of the level or element to which the pointer has snapped. */
  readonly label?: string;
}

export function projectOffset(levels: readonly RevitLevel[]): number {
  const known = levels.find(({ project_elevation_m }) => project_elevation_m !== undefined);
  return known?.project_elevation_m === undefined ? 0 : known.project_elevation_m - known.elevation_m;
}

export const modelHeightOf = (level: RevitLevel, offset: number): number =>
  level.project_elevation_m ?? level.elevation_m + offset;

/** Returns the height at the pointer. It snaps to levels and to the top of the element under the pointer. */
export function pickHeight(
  pointer: { readonly height: number; readonly y: number },
  levels: readonly RevitLevel[],
  element: PlanElement | undefined,
  yOf: (height: number) => number | null,
): HeightPick {
  const offset = projectOffset(levels);
  const known = levels.map((level) => ({
    height: modelHeightOf(level, offset),
    label: `Level head: ${level.name}`,
  }));
  if (element?.box) {
    const { category, type, typeName = '' } = element;
    known.push({ height: element.box.zMax, label: `Top of ${category || type} ${typeName}`.trim() });
  }
  const near = known
    .flatMap(({ height, label }) => {
      const y = yOf(height);
      return y === null || Math.abs(y - pointer.y) > REACH_PX ? [] : [{ height, label, y }];
    })
    .sort((a, b) => Math.abs(a.y - pointer.y) - Math.abs(b.y - pointer.y));
  return near[0] ?? { height: Math.round(pointer.height / STEP) * STEP, y: pointer.y };
}
