import type { Box3 } from 'three';
import type { ElementDescriptor } from '../preparedModel';

/** The part of a bucket that comes from one mesh. Its indices refer only to its own vertices. */
export interface ElementPart {
  /** Index of the bucket in the scene. */
  readonly bucket: number;
  readonly vertexStart: number;
  readonly vertexCount: number;
  readonly indexStart: number;
  readonly indexCount: number;
}

export interface SceneElement {
  readonly id: string;
  readonly ref: ElementDescriptor;
  /** Bounding box in world space. */
  readonly box: Box3;
  readonly parts: ElementPart[];
  /** Additional lines that are drawn with the edges. Each line has two points of three numbers. */
  readonly curves?: readonly number[];
  /** Start of the element's range among the vertices of the edge lines. */
  edgeStart: number;
  edgeCount: number;
  /** Whether the element passes the current filter. */
  visible: boolean;
}
