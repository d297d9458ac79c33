import { withArcs } from '../geometry/curves';
import { band, dot, minus, point, polar, type Ring, turnedRectangle, unit } from '../geometry/points';
import type { Solid } from '../geometry/solids';
import {
  type Gap,
  openingRing,
  type PlaceInWall,
  type WallBody,
  WallNet,
  wallRings,
} from '../geometry/walls';
import { openingFilling, stairSteps } from './fittings';
import type { House, HousePart, Opening, Wall, WallBuild } from './records';

const widths: Readonly<Record<WallBuild, number>> = { outer: 0.365, bearing: 0.175, light: 0.115 };

/**
 * Returns the body of a wall. The faces of outer walls are on one side of their line, and those of other
 * walls on both sides.
 */
function bodyOfWall({ id, a, b, angle = 0, build, isFlipped }: Wall): WallBody {
  const width = widths[build];
  const left = build === 'outer' ? (isFlipped ? width : 0) : width / 2;
  return { id, course: { a, b, angle }, left, right: width - left };
}

/**
 * Returns a function that gives the solids of each part of the house, for programs that have no element types
 * such as walls and doors. Furniture isn't included: `furnitureOf` returns its solids.
 */
export function bodiesOf({ stories, parts }: House): (part: HousePart) => readonly Solid[] {
  const walls = parts.filter((part) => part.kind === 'wall');
  const wallOf = new Map(walls.map((wall) => [wall.id, wall]));
  const openingsOf = new Map<string, Opening[]>();
  for (const part of parts) {
    if (part.kind !== 'door' && part.kind !== 'window') continue;
    openingsOf.set(part.wall, [...(openingsOf.get(part.wall) ?? []), part]);
  }
  const nets = stories.map(
    ({ index }) => new WallNet(walls.filter(({ story }) => story === index).map(bodyOfWall)),
  );

  const wallSolids = (wall: Wall, base: number): readonly Solid[] => {
    const body = bodyOfWall(wall);
    const openings = openingsOf.get(wall.id) ?? [];
    const gaps = openings.map(({ along, width }): Gap => [along - width / 2, along + width / 2]);
    const piece = (outline: Ring, from: number, to: number): Solid => ({
      kind: 'prism',
      surface: 'White Render',
      outline,
      bottom: base + from,
      top: base + to,
    });
    const rings = wallRings(body, nets[wall.story] ?? new WallNet([]), gaps, [body.left + body.right]);
    return [
      ...rings.map((ring) => piece(ring, 0, wall.height)),
      ...openings.flatMap(({ along, width, sill, height }) => {
        const ring = openingRing({ wall: body, along, width });
        return [
          ...(sill > 0.001 ? [piece(ring, 0, sill)] : []),
          ...(sill + height < wall.height - 0.001 ? [piece(ring, sill + height, wall.height)] : []),
        ];
      }),
    ];
  };

  return (part) => {
    const base = stories[part.story]?.level ?? 0;
    const prism = (surface: string, outline: Ring, from: number, to: number): Solid => ({
      kind: 'prism',
      surface,
      outline,
      bottom: base + from,
      top: base + to,
    });
    switch (part.kind) {
      case 'wall':
        return wallSolids(part, base);
      case 'door':
      case 'window': {
        const wall = wallOf.get(part.wall);
        if (!wall) return [];
        const place: PlaceInWall = { wall: bodyOfWall(wall), along: part.along, width: part.width };
        const bottom = base + part.sill;
        return openingFilling(place, part.kind === 'door', bottom, bottom + part.height);
      }
      case 'slab': {
        const { holes = [], top, thickness } = part;
        const outline = withArcs(part.outline, part.arcs ?? []);
        const bottom = base + top - thickness;
        const surface = 'Concrete';
        return [{ kind: 'prism', surface, outline, holes, bottom, top: base + top }];
      }
      case 'roof': {
        const { outline, eaves, pitch, thickness } = part;
        const [a = point(0, 0), b = a] = outline;
        const way = unit(minus(b, a));
        const up = { x: -way.y, y: way.x };
        const corners = outline.map((at) => ({
          ...at,
          z: base + eaves + thickness + Math.abs(dot(minus(at, a), up)) * Math.tan(pitch),
        }));
        return [{ kind: 'plate', surface: 'Clay Tiles', corners, thickness }];
      }
      case 'column': {
        const { at, width, round, bottom, height } = part;
        const outline = round
          ? Array.from({ length: 24 }, (_, step) => polar(at, width / 2, (step * Math.PI) / 12))
          : turnedRectangle(at, width, width, 0);
        return [prism('Oak', outline, bottom, bottom + height)];
      }
      case 'beam':
        return [prism('Oak', band([part.a, part.b], part.width), part.top - part.depth, part.top)];
      case 'stair': {
        const [from = point(0, 0), to = from] = part.line;
        return stairSteps({ ...part, from, to }, base, base + part.rise);
      }
      case 'railing':
        return [
          prism('Steel', band(part.line, 0.05), part.height - 0.05, part.height),
          prism('Glass', band(part.line, 0.015), 0.05, part.height - 0.05),
        ];
      default:
        return [];
    }
  };
}
