import type { PlanElement } from '../../../../shared/cad/plan';
import type { RevitLevel } from '../editorTypes';

/** Heights in the model, in which a level may lie elsewhere than Revit counts its elevation from. */

const REACH_PX = 8;
const STEP = 0.05;

export interface HeightPick {
  readonly height: number;
  /** On the canvas. */
  readonly y: number;
  /** What it lies on, if anything. */
  readonly label?: string;
}

export function projectOffset(levels: readonly RevitLevel[]): number {
  const known = levels.find(({ project_elevation_m }) => project_elevation_m !== undefined);
  return known?.project_elevation_m === undefined ? 0 : known.project_elevation_m - known.elevation_m;
}

export const modelHeightOf = (level: RevitLevel, offset: number): number =>
  level.project_elevation_m ?? level.elevation_m + offset;

/** The height that somebody means who points at that place: of a level, the top of an element, or its own. */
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
