/** How the picture of a surface covers what it lies on. */
export interface SurfaceTexture {
  readonly name: string;
  /** Beside the model, such as "textures/brick.jpg"; missing when no picture was found. */
  readonly file?: string;
  /** Metres that one repetition covers. */
  readonly xSize: number;
  readonly ySize: number;
  /** Radians. */
  readonly rotation: number;
  readonly mirrorX: boolean;
  readonly mirrorY: boolean;
  /** What shows through the picture: what lies behind it, or the surface's own colour. */
  readonly alpha: 'transparency' | 'color' | 'none';
  /** It begins at a corner of each body instead of at the project's origin. */
  readonly fromCorner?: boolean;
}

export interface ArchicadSurface {
  readonly name: string;
  /** From 0 to 1, as sRGB. */
  readonly color: readonly [red: number, green: number, blue: number];
  /** 1 can't be seen. */
  readonly transparency: number;
  readonly texture?: SurfaceTexture;
}

/** A material that a library part defines for itself. */
export interface ObjectTexture {
  /** The element. */
  readonly guid: string;
  /** As the IFC file names it. */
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

/** The points p with normal · p = offset, in metres with Z up; the surface by its place in the list. */
export type SurfacePlane = readonly [surface: number, x: number, y: number, z: number, offset: number];

/** An element and the planes that its faces lie on. */
export interface SurfaceFaces {
  readonly guid: string;
  readonly box: SurfaceBox;
  readonly planes: readonly SurfacePlane[];
}

export const SURFACES_FILE = 'surfaces.json';

/** What lies beside the exported model of an Archicad project, which itself has flat colours only. */
export interface SurfacesFile {
  readonly version: 1;
  readonly surfaces: readonly ArchicadSurface[];
  readonly objects?: readonly ObjectTexture[];
  readonly faces?: readonly SurfaceFaces[];
}
