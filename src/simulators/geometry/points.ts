/** A point in metres, with x to the east and y to the north. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export type Ring = readonly Point[];

export const point = (x: number, y: number): Point => ({ x, y });

export const plus = (a: Point, b: Point, times = 1): Point => ({
  x: a.x + b.x * times,
  y: a.y + b.y * times,
});
export const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });
export const cross = (a: Point, b: Point): number => a.x * b.y - a.y * b.x;
export const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;
export const length = (a: Point): number => Math.hypot(a.x, a.y);
export const distance = (a: Point, b: Point): number => length(minus(a, b));
export const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
export const leftOf = (direction: Point): Point => ({ x: -direction.y, y: direction.x });

export function unit(a: Point): Point {
  const by = length(a) || 1;
  return { x: a.x / by, y: a.y / by };
}

export const polar = (center: Point, radius: number, angle: number): Point => ({
  x: center.x + radius * Math.cos(angle),
  y: center.y + radius * Math.sin(angle),
});

export function turned(a: Point, angle: number, around: Point = { x: 0, y: 0 }): Point {
  const { x, y } = minus(a, around);
  const c = Math.cos(angle);
  const s = Math.sin(angle);
  return { x: around.x + x * c - y * s, y: around.y + x * s + y * c };
}

export function rectangle(xMin: number, yMin: number, xMax: number, yMax: number): Ring {
  return [point(xMin, yMin), point(xMax, yMin), point(xMax, yMax), point(xMin, yMax)];
}

/** Returns the corners of a rotated rectangle around a centre. */
export function turnedRectangle(center: Point, width: number, depth: number, angle: number): Ring {
  return rectangle(-width / 2, -depth / 2, width / 2, depth / 2).map((corner) =>
    plus(center, turned(corner, angle)),
  );
}

/** Returns the area of a ring: positive if the ring runs counter-clockwise, otherwise negative. */
export function signedArea(ring: Ring): number {
  return ring.reduce((sum, at, index) => sum + cross(at, ring[(index + 1) % ring.length] ?? at), 0) / 2;
}

export function contains(ring: Ring, { x, y }: Point): boolean {
  let inside = false;
  ring.forEach((a, index) => {
    const b = ring[(index + 1) % ring.length] ?? a;
    if (a.y > y !== b.y > y && x < a.x + ((y - a.y) / (b.y - a.y)) * (b.x - a.x)) inside = !inside;
  });
  return inside;
}

export interface Rectangle {
  readonly xMin: number;
  readonly yMin: number;
  readonly xMax: number;
  readonly yMax: number;
}

export function boundsOf(points: Iterable<Point>): Rectangle | null {
  let xMin = Infinity;
  let yMin = Infinity;
  let xMax = -Infinity;
  let yMax = -Infinity;
  for (const { x, y } of points) {
    xMin = Math.min(xMin, x);
    yMin = Math.min(yMin, y);
    xMax = Math.max(xMax, x);
    yMax = Math.max(yMax, y);
  }
  return xMin <= xMax ? { xMin, yMin, xMax, yMax } : null;
}

/** Returns the outline of a band of the given width along a line with corners. */
export function band(line: Ring, width: number): Ring {
  const side = (sign: 1 | -1) =>
    line.map((at, index) => {
      const before = line[index - 1];
      const after = line[index + 1];
      const ways = [...(before ? [unit(minus(at, before))] : []), ...(after ? [unit(minus(after, at))] : [])];
      const way = unit(ways.reduce((sum, next) => plus(sum, next), { x: 0, y: 0 }));
      const [first = way] = ways;
      const stretch = 1 / Math.max(0.2, way.x * first.x + way.y * first.y);
      return plus(at, leftOf(way), (sign * width * stretch) / 2);
    });
  return [...side(1), ...side(-1).toReversed()];
}
