import { DoubleSide, LineBasicMaterial, MeshStandardMaterial } from 'three';

/** For the faces of a model: edge lines and overlays draw over those that they lie on. */
export const BEHIND_LINES = { polygonOffset: true, polygonOffsetFactor: 1, polygonOffsetUnits: 1 };
const OVERLAY = { polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2, side: DoubleSide };

// All scenes share these. One that is disposed of frees what the graphics card holds for them, not more.
export const selectionMaterial = new MeshStandardMaterial({
  ...OVERLAY,
  color: '#2f6bff',
  emissive: '#16337a',
});
export const hoverMaterial = new MeshStandardMaterial({
  ...OVERLAY,
  color: '#8fb0ff',
  emissive: '#2a4a9a',
});
export const edgeLineMaterial = new LineBasicMaterial({ color: '#2b2f3a', transparent: true, opacity: 0.7 });
