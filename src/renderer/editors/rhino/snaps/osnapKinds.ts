import type { RhinoSnapKind } from '../../../../shared/cad/rhino/document';

export interface OsnapKind {
  readonly kind: RhinoSnapKind;
  readonly label: string;
}

export const rhinoOsnapKinds: readonly OsnapKind[] = [
  { kind: 'end', label: 'End' },
  { kind: 'mid', label: 'Mid' },
  { kind: 'center', label: 'Cen' },
  { kind: 'quad', label: 'Quad' },
  { kind: 'knot', label: 'Knot' },
  { kind: 'vertex', label: 'Vertex' },
  { kind: 'near', label: 'Near' },
  { kind: 'perp', label: 'Perp' },
  { kind: 'point', label: 'Point' },
];
