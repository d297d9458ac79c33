/** Describes how an image covers a surface. */
export interface SurfaceTexture {
  readonly name: string;
  /** Path of the image relative to the model, such as "textures/brick.jpg"; missing if no image was found. */
  readonly file?: string;
  /** Width of one repetition in metres. */
  readonly xSize: number;
  readonly ySize: number;
  /** Rotation in radians. */
  readonly rotation: number;
  readonly mirrorX: boolean;
  readonly mirrorY: boolean;
  /**
   * What the transparent parts of the image show: what is behind the surface, or the surface's own colour.
   */
  readonly alpha: 'transparency' | 'color' | 'none';
  /** Whether the texture starts at a corner of each body instead of at the project's origin. */
  readonly fromCorner?: boolean;
}

export interface ArchicadSurface {
  readonly name: string;
  /** sRGB components from 0 to 1. */
  readonly color: readonly [red: number, green: number, blue: number];
  /** Transparency from 0 to 1, where 1 is invisible. */
  readonly transparency: number;
  readonly texture?: SurfaceTexture;
}

/** Material that a library part defines itself. */
export interface ObjectTexture {
  /** GUID of the element. */
  readonly guid: string;
  /** Name of the material in the IFC file. */
  readonly material: string;
  readonly texture: SurfaceTexture;
}

export type SurfaceBox = readonly [
  minX: number,
  minY: number,
  minZ: number,
  maxX: number,
  maxY: number,
  maxZ: number,
];

/**
 * Plane of all points p with normal · p = offset, in metres with Z up. `surface` is an index in the list of
 * surfaces.
 */
export type SurfacePlane = readonly [surface: number, x: number, y: number, z: number, offset: number];

/** Planes that contain the faces of an element. */
export interface SurfaceFaces {
  readonly guid: string;
  readonly box: SurfaceBox;
  readonly planes: readonly SurfacePlane[];
}

export const SURFACES_FILE = 'surfaces.json';

/**
 * Contents of the file that is stored beside the exported model of an Archicad project, because the model
 * itself has flat colours only.
 */
export interface SurfacesFile {
  readonly version: 1;
  readonly surfaces: readonly ArchicadSurface[];
  readonly objects?: readonly ObjectTexture[];
  readonly faces?: readonly SurfaceFaces[];
}
