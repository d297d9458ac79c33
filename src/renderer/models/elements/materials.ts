import { DoubleSide, LineBasicMaterial, type MeshBasicMaterialParameters, MeshStandardMaterial } from 'three';

/** Draws over the faces that it lies on. */
const IN_FRONT = { polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2, side: DoubleSide };
export const BEHIND_LINES = {
  polygonOffset: true,
  polygonOffsetFactor: 1,
  polygonOffsetUnits: 1,
} as const satisfies MeshBasicMaterialParameters;

// All scenes share these. One that is disposed of frees what the graphics card holds for them, not more.
export const selectionMaterial = new MeshStandardMaterial({
  ...IN_FRONT,
  color: '#2f6bff',
  emissive: '#16337a',
});
export const hoverMaterial = new MeshStandardMaterial({
  ...IN_FRONT,
  color: '#8fb0ff',
  emissive: '#2a4a9a',
});
export const edgeLineMaterial = new LineBasicMaterial({ color: '#2b2f3a', transparent: true, opacity: 0.7 });
