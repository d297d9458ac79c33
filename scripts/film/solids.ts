/** Point or direction in metres: x across the hall, y up, z along it. */
export type Vec = readonly [x: number, y: number, z: number];

/** Times in seconds at which an object appears and disappears. */
export interface Life {
  /**
   * Start of the growth. The object grows along its `axis`, from the lowest to the highest point in this
   * direction.
   */
  readonly from: number;
  readonly takes: number;
  readonly gone?: number;
}

export interface Solid {
  readonly outline: readonly Vec[];
  readonly depth: Vec;
  readonly axis: Vec;
  readonly life: Life;
  /** Brightness from 0 (black) to 1 (white). */
  readonly tone: number;
  /** Whether the solid is too thin to block the light of the sky. */
  readonly airy?: boolean;
}

export interface Line {
  readonly a: Vec;
  readonly b: Vec;
  readonly axis: Vec;
  /** Positions along the axis at which the growth starts and ends. */
  readonly span: readonly [number, number];
  readonly life: Life;
  /** Line width in pixels of the film. */
  readonly width: number;
  readonly light: number;
  /**
   * Whether the growth starts and ends slowly. This is used for edges, which must match their solid. Drawn
   * lines grow at constant speed.
   */
  readonly eased?: boolean;
}

export const add = (a: Vec, b: Vec, times = 1): Vec => [
  a[0] + b[0] * times,
  a[1] + b[1] * times,
  a[2] + b[2] * times,
];
export const dot = (a: Vec, b: Vec) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
export const cross = (a: Vec, b: Vec): Vec => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
export const unit = (a: Vec): Vec => add([0, 0, 0], a, 1 / Math.hypot(...a));

export function spanOf(points: readonly Vec[], axis: Vec): readonly [number, number] {
  const along = points.map((point) => dot(point, axis));
  return [Math.min(...along), Math.max(...along)];
}

/** Returns the faces of a solid, whose convex outline is extruded along `depth`. */
export function facesOf({ outline, depth }: Solid): readonly (readonly Vec[])[] {
  const far = outline.map((point) => add(point, depth));
  const sides = outline.map((point, i) => {
    const next = (i + 1) % outline.length;
    return [point, outline[next], far[next], far[i]] as readonly Vec[];
  });
  return [[...outline], [...far].reverse(), ...sides];
}

export function edgesOf(solid: Solid, width: number, light: number): readonly Line[] {
  const { outline, depth, axis, life } = solid;
  const far = outline.map((point) => add(point, depth));
  const span = spanOf([...outline, ...far], axis);
  return outline.flatMap((a, i) => {
    const next = (i + 1) % outline.length;
    const pairs = [
      [a, outline[next]],
      [far[i], far[next]],
      [a, far[i]],
    ] as readonly (readonly [Vec, Vec])[];
    return pairs.map(([from, to]) => ({ a: from, b: to, axis, span, life, width, light, eased: true }));
  });
}

export function box(min: Vec, max: Vec, look: Pick<Solid, 'axis' | 'life' | 'tone'>): Solid {
  const [x, y, z] = min;
  const outline: readonly Vec[] = [
    [x, y, z],
    [max[0], y, z],
    [max[0], max[1], z],
    [x, max[1], z],
  ];
  return { outline, depth: [0, 0, max[2] - z], ...look };
}

/** Returns a line that is drawn from its first point to its last at constant speed. */
export function drawn(points: readonly Vec[], life: Life, width = 2, light = 0.5): readonly Line[] {
  const pieces = points.slice(1).map((b, i) => ({ a: points[i] as Vec, b }));
  const lengths = pieces.map(({ a, b }) => Math.hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2]));
  const whole = lengths.reduce((sum, length) => sum + length, 0);
  let before = 0;
  return pieces.flatMap(({ a, b }, i) => {
    const length = lengths[i] ?? 0;
    if (length === 0) return [];
    const axis = unit(add(b, a, -1));
    const from = life.from + (life.takes * before) / whole;
    before += length;
    const own = { ...life, from, takes: (life.takes * length) / whole };
    return [{ a, b, axis, span: [dot(a, axis), dot(b, axis)], life: own, width, light }];
  });
}
