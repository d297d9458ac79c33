import {
  BackSide,
  FrontSide,
  LineBasicMaterial,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Side,
} from 'three';

/**
 * Material settings that push the faces of a model back slightly, so that edge lines and overlays on them
 * stay visible.
 */
export const BEHIND_LINES = { polygonOffset: true, polygonOffsetFactor: 1, polygonOffsetUnits: 2 };

/**
 * Returns the materials for the front and back faces of highlighted elements. In a plan, the undersides of walls
 * that are cut open lie between the two: a highlighted floor is behind them, and a highlighted wall is filled.
 */
function highlightMaterials(colours: MeshStandardMaterialParameters): MeshStandardMaterial[] {
  const materialFor = (side: Side, polygonOffsetFactor: number, polygonOffsetUnits: number) =>
    new MeshStandardMaterial({
      ...colours,
      side,
      polygonOffset: true,
      polygonOffsetFactor,
      polygonOffsetUnits,
    });
  return [materialFor(FrontSide, 0.5, 1), materialFor(BackSide, -2, -2)];
}

// All scenes share these materials. Disposing of one only frees its graphics memory; it can still be used.
export const selectionMaterials = highlightMaterials({ color: '#2f6bff', emissive: '#16337a' });
export const hoverMaterials = highlightMaterials({ color: '#8fb0ff', emissive: '#2a4a9a' });
/** Runs `draw` while highlighted elements look like all others. */
export function withoutHighlights<Result>(draw: () => Result): Result {
  const materials = [...selectionMaterials, ...hoverMaterials];
  for (const material of materials) material.visible = false;
  try {
    return draw();
  } finally {
    for (const material of materials) material.visible = true;
  }
}

export const edgeLineMaterial = new LineBasicMaterial({ color: '#2b2f3a', transparent: true, opacity: 0.7 });
