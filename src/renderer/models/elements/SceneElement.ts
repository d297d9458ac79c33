import type { Box3 } from 'three';
import type { ElementDescriptor } from '../preparedModel';

/** What one mesh of the model gave to a bucket. Its indices all point into its own vertices. */
export interface ElementPart {
  /** The bucket's place in the scene. */
  readonly bucket: number;
  readonly vertexStart: number;
  readonly vertexCount: number;
  readonly indexStart: number;
  readonly indexCount: number;
}

export interface SceneElement {
  readonly id: string;
  readonly ref: ElementDescriptor;
  /** Around every vertex, in the world. */
  readonly box: Box3;
  readonly parts: ElementPart[];
  /** Lines that are drawn besides its edges: two points each, three numbers a point. */
  readonly curves?: readonly number[];
  /** Its range among the vertices of the edge lines. */
  edgeStart: number;
  edgeCount: number;
  /** Whether the filter lets it through. */
  visible: boolean;
}
