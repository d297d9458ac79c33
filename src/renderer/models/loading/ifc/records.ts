import type { ElementDescriptor, PreparedModel } from '../../preparedModel';

/** Red, green, blue and alpha, from 0 to 1. */
export type Colour = readonly [number, number, number, number];

/** Start and end of a geometry's numbers in the arrays of its batch. */
export type Range = readonly [number, number];

/** A geometry that parts share: a column that occurs a hundred times is transferred once. */
export interface IfcGeometry {
  readonly id: number;
  readonly vertices: Range;
  readonly indices: Range;
}

export interface IfcPart {
  /** Id of a geometry in this batch or an earlier one. */
  readonly geometryId: number;
  readonly colour: Colour;
  /** Name of the surface style, or an empty string. */
  readonly style: string;
  /** 4×4 matrix in column-major order. */
  readonly placement: readonly number[];
}

export interface IfcProduct {
  /** Id of the product's line in the file. */
  readonly lineId: number;
  readonly element: ElementDescriptor;
  /** Index in the list of storeys. */
  readonly storey: number | undefined;
  /** Empty if the product isn't drawn. */
  readonly parts: readonly IfcPart[];
  /** Whether the file describes no body of the product. Set for products that aren't drawn. */
  readonly isShapeless?: boolean;
}

/**
 * A number of products whose geometries share two arrays, because transferring an array for each would be
 * slow.
 */
export interface IfcBatch {
  readonly kind: 'batch';
  readonly products: readonly IfcProduct[];
  readonly geometries: readonly IfcGeometry[];
  /** Position and normal of each vertex, six numbers in total. */
  readonly vertices: Float32Array;
  readonly indices: Uint32Array;
  readonly done: number;
  readonly total: number;
}

/** The share of a file's products that one reader reads. Large files have several readers. */
export interface IfcShare {
  readonly index: number;
  readonly of: number;
}

export interface IfcStorey {
  readonly name: string;
  readonly globalId: string | undefined;
  /**
   * Height of the floor in the same coordinates as the vertices. Undefined if the file doesn't place the
   * storey.
   */
  readonly elevation: number | undefined;
}

/** What is known only after the products were read. */
export interface IfcEnd extends Required<Pick<PreparedModel, 'frameOrigin' | 'north'>> {
  readonly kind: 'end';
  readonly roomCount: number;
  readonly zoneCount: number;
  readonly storeys: readonly IfcStorey[];
}

/** A message from the worker to the page. The last one reports the end or a failure. */
export type IfcMessage =
  | IfcBatch
  | IfcEnd
  /** The message is shown to the user. */
  | { readonly kind: 'failure'; readonly message: string };
