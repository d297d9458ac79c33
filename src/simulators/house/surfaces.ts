export interface Surface {
  readonly red: number;
  readonly green: number;
  readonly blue: number;
  /** Transparency from 0 to 1. */
  readonly transparency: number;
}

const surface = (red: number, green: number, blue: number, transparency = 0): Surface => ({
  red,
  green,
  blue,
  transparency,
});

/** Surfaces of the house, keyed by name. */
export const surfaces = {
  'White Render': surface(0.95, 0.94, 0.91),
  Brick: surface(0.72, 0.42, 0.32),
  Oak: surface(0.74, 0.57, 0.38),
  'Clay Tiles': surface(0.55, 0.31, 0.25),
  Concrete: surface(0.7, 0.7, 0.68),
  Glass: surface(0.7, 0.85, 0.9, 0.7),
  Leaves: surface(0.42, 0.58, 0.36),
  White: surface(0.93, 0.93, 0.92),
  Textile: surface(0.45, 0.52, 0.56),
  Steel: surface(0.55, 0.57, 0.6),
} as const;

export const surfaceNamed = (name: string): Surface =>
  Object.hasOwn(surfaces, name) ? surfaces[name as keyof typeof surfaces] : surfaces.White;
