import { DoubleSide, LineBasicMaterial, MeshStandardMaterial } from 'three';

/**
 * Material settings that push the faces of a model back slightly, so that edge lines and overlays on them
 * stay visible.
 */
export const BEHIND_LINES = { polygonOffset: true, polygonOffsetFactor: 1, polygonOffsetUnits: 1 };
const OVERLAY = { polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2, side: DoubleSide };

// All scenes share these materials. Disposing of one only frees its graphics memory; it can still be used.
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
