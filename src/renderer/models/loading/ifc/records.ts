import type { ElementDescriptor } from '../../preparedModel';

/** Red, green, blue and alpha, 0 to 1. */
export type Colour = readonly [number, number, number, number];

/** Where a form's numbers begin and end in the arrays of its batch. */
export type Range = readonly [number, number];

/** The geometry of one part or of many: a column that stands a hundred times is handed over once. */
export interface IfcForm {
  readonly id: number;
  readonly vertices: Range;
  readonly indices: Range;
}

export interface IfcPart {
  /** In this batch or an earlier one. */
  readonly form: number;
  readonly colour: Colour;
  /** The name of its surface style; empty without one. */
  readonly style: string;
  /** 4 by 4, in column order. */
  readonly placement: readonly number[];
}

export interface IfcProduct {
  readonly element: ElementDescriptor;
  /** Its place in the list of storeys. */
  readonly storey: number | undefined;
  readonly parts: readonly IfcPart[];
}

/** The geometry of many products lies in two arrays: one for each form would take long to hand over. */
export interface IfcBatch {
  readonly kind: 'batch';
  readonly products: readonly IfcProduct[];
  readonly forms: readonly IfcForm[];
  /** Six numbers a vertex: position and normal. */
  readonly vertices: Float32Array;
  readonly indices: Uint32Array;
  readonly done: number;
  readonly total: number;
}

/** Which part of a file's products a reader reads: large files have several readers. */
export interface IfcShare {
  readonly index: number;
  readonly of: number;
}

export interface IfcStorey {
  readonly name: string;
  readonly globalId: string | undefined;
  /** Of its floor, as high as the vertices; unknown when the file doesn't place it. */
  readonly elevation: number | undefined;
}

/** What the worker tells the page while it reads a file; the end or a failure comes last. */
export type IfcNews =
  | IfcBatch
  | { readonly kind: 'end'; readonly storeys: readonly IfcStorey[] }
  /** In words for people. */
  | { readonly kind: 'failure'; readonly message: string };
