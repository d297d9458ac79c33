import { expect, test } from 'vitest';
import type { OutlineArc, PlanElement, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { arcFromChord, expandArcs, pointOnCircle } from '../../../../shared/geometry/arcs';
import { pointDistance, pointInRing, pointSegmentDistance } from '../../../../shared/geometry/rings';
import { at } from '../../../plans/testing/house';
import { planElement, planWall } from '../../../plans/testing/planOf';
import { changedContour } from '../tools/nodes/contourEdits';
import { type PointPair, ringEdges } from './contours';
import { removeEdgeAt, splitPieceAt } from './edges';
import { offsetPolygon } from './offsetPolygon';
import { combineOutline } from './polygonBoolean';

/**
 * Compares changed shapes with plain references: sampled points, and lines that are followed in small steps.
 * The shapes are random, but the same in each run.
 */

const FINE = Math.PI / 360;

/** Returns a generator of numbers between two limits. */
function randomFrom(seed: number): (from: number, to: number) => number {
  // Neighbouring seeds would otherwise begin with similar numbers.
  let state = Math.imul(seed + 1, 2654435761) >>> 0;
  return (from, to) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return from + (state / 2 ** 32) * (to - from);
  };
}

type Random = ReturnType<typeof randomFrom>;

interface Floor {
  readonly pts: PlanRing;
  readonly arcs: readonly OutlineArc[];
}

/** Returns a floor with bays, notches and chamfers, in a straight or turned building. */
function randomFloor(random: Random, isCurved: boolean): Floor {
  const width = random(6, 16);
  const depth = random(6, 12);
  const sides = [at(0, 0), at(width, 0), at(width, depth), at(0, depth)];
  const pts: PlanPoint[] = [];
  const arcs: OutlineArc[] = [];
  const chamfers = sides.map(() => (random(0, 1) < 0.3 ? random(0.1, 1) : 0));
  for (const [index, [a, b]] of ringEdges(sides).entries()) {
    const length = pointDistance(a, b);
    const along = at((b.x - a.x) / length, (b.y - a.y) / length);
    const add = (s: number, out: number) =>
      pts.push(at(a.x + along.x * s + along.y * out, a.y + along.y * s - along.x * out));
    add(chamfers[index] ?? 0, 0);
    if (random(0, 1) < 0.6) {
      const start = random(1.2, length / 2);
      const end = start + random(0.3, length / 2 - 1.2);
      const out = random(0.2, 2) * (random(0, 1) < 0.5 ? 1 : -1);
      add(start, 0);
      add(start, out);
      add(end, out);
      add(end, 0);
    }
    if (isCurved && random(0, 1) < 0.4) arcs.push({ b: pts.length - 1, e: pts.length, angle: random(-1, 1) });
    const chamfer = chamfers[(index + 1) % 4] ?? 0;
    if (chamfer > 0) add(length - chamfer, 0);
  }
  const turn = random(0, 1) < 0.5 ? 0 : random(0, 6);
  const turned = pts.map(({ x, y }) =>
    at(
      Math.round((200 + x * Math.cos(turn) - y * Math.sin(turn)) * 1e9) / 1e9,
      Math.round((x * Math.sin(turn) + y * Math.cos(turn)) * 1e9) / 1e9,
    ),
  );
  return { pts: turned, arcs };
}

const drawn = ({ pts, arcs }: Floor) => expandArcs(pts, arcs, true, FINE);

const distanceTo = (point: PlanPoint, ring: PlanRing) =>
  Math.min(...ringEdges(ring).map(([a, b]) => pointSegmentDistance(point, a, b)));

/** Whether two segments cross, by the sides on which their ends lie. */
function segmentsCross([a, b]: PointPair, [c, d]: PointPair): boolean {
  const side = (from: PlanPoint, to: PlanPoint, point: PlanPoint) =>
    Math.sign((to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x));
  return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
}

function crossesItself(ring: PlanRing): boolean {
  const edges = ringEdges(ring);
  return edges.some((edge, index) => edges.slice(index + 1).some((other) => segmentsCross(edge, other)));
}

test.each<[shape: string, isCurved: boolean, reach: number, maxRefusals: number]>([
  ['straight edges', false, 1.5, 3],
  // No edge is so short that it could vanish.
  ['curved edges', true, 0.09, 0],
  ['curved edges that can vanish', true, 1.5, 130],
])('an outline with %s keeps its distance when it is offset', (_, isCurved, reach, maxRefusals) => {
  let refusals = 0;
  for (let round = 0; round < 300; round++) {
    // Each round has its own numbers, so that a refusal doesn't change the following shapes.
    const random = randomFrom(round);
    const floor = randomFloor(random, isCurved);
    const before = drawn(floor);
    const distance = random(-reach, reach);
    const moved = offsetPolygon(floor.pts, floor.arcs, distance, 0);
    if (!moved) {
      refusals++;
      continue;
    }
    const after = drawn(moved);
    expect(crossesItself(after), `round ${round}`).toBe(false);
    for (let sample = 0; sample < 60; sample++) {
      const corner = before[Math.floor(random(0, before.length))] ?? at(0, 0);
      const point = at(corner.x + random(-3, 3), corner.y + random(-3, 3));
      const isOutside = !pointInRing(point, before);
      const isBetween = isOutside === pointInRing(point, after);
      const away = distanceTo(point, before);
      // At a right angle, the new corner is √2 times as far away as the new edges. Curves make sharper corners.
      const toCorner = Math.abs(distance) * (isCurved ? 2 : Math.SQRT2);
      if (isBetween) expect(away, `round ${round}`).toBeLessThan(toCorner + 0.001);
      else if (isOutside === distance > 0) {
        expect(away, `round ${round}`).toBeGreaterThan(Math.abs(distance) - 0.001);
      }
    }
  }
  expect(refusals).toBeLessThanOrEqual(maxRefusals);
});

test('after an edge is deleted, its neighbours meet ahead and nothing else changes', () => {
  const random = randomFrom(2);
  let removed = 0;
  for (let round = 0; round < 600; round++) {
    const { pts, arcs } = randomFloor(random, round % 2 === 1);
    const edge = Math.floor(random(0, pts.length));
    const point = (index: number) => pts[(index + pts.length) % pts.length] ?? at(0, 0);
    const [before, from, to, after] = [point(edge - 1), point(edge), point(edge + 1), point(edge + 2)];
    const directionOf = (a: PlanPoint, b: PlanPoint) => Math.atan2(b.y - a.y, b.x - a.x);
    const changed = removeEdgeAt(pts, arcs, edge);
    if (!changed) continue;
    removed++;
    const corner = changed.pts.find((other) => !pts.includes(other)) ?? at(0, 0);
    expect(changed.pts.filter((other) => other !== corner)).toEqual(
      pts.filter((other) => other !== from && other !== to),
    );
    const turns = [
      directionOf(before, corner) - directionOf(before, from),
      directionOf(corner, after) - directionOf(to, after),
    ];
    for (const turn of turns) expect(Math.cos(turn), `round ${round}`).toBeCloseTo(1, 9);
    expect(pointDistance(corner, from), `round ${round}`).toBeLessThan(100);
    expect(crossesItself(drawn(changed)), `round ${round}`).toBe(false);
  }
  expect(removed).toBeGreaterThan(100);
});

test('an outline keeps its curves when a polygon is added or subtracted', () => {
  const random = randomFrom(5);
  let combined = 0;
  for (let round = 0; round < 300; round++) {
    const floor = randomFloor(random, true);
    const before = drawn(floor);
    const corner = before[Math.floor(random(0, before.length))] ?? at(0, 0);
    const turn = random(0, 3);
    const polygon = [0, 1, 2, 3].map((side) =>
      pointOnCircle(corner, random(0.5, 3), turn + (side * Math.PI) / 2),
    );
    const op = round % 2 ? 'union' : 'difference';
    const changed = combineOutline(floor, polygon, op);
    if (!changed) continue;
    combined++;
    expect(changed.pts.length, `round ${round}`).toBeLessThan(floor.pts.length + 12);
    const after = drawn(changed);
    for (let sample = 0; sample < 40; sample++) {
      const point = at(corner.x + random(-3, 3), corner.y + random(-3, 3));
      if (Math.min(distanceTo(point, before), distanceTo(point, polygon)) < 0.002) continue;
      const isInside = pointInRing(point, before);
      const isDrawn = pointInRing(point, polygon);
      const expected = op === 'union' ? isInside || isDrawn : isInside && !isDrawn;
      expect(pointInRing(point, after), `round ${round}`).toBe(expected);
    }
  }
  expect(combined).toBeGreaterThan(100);
});

test('a node that is inserted on a curved edge keeps the curve', () => {
  const random = randomFrom(3);
  for (let round = 0; round < 300; round++) {
    const a = at(random(-9, 9), random(-9, 9));
    const b = at(random(-9, 9), random(-9, 9));
    const angle = random(0.1, 6) * (round % 2 ? 1 : -1);
    const arc = arcFromChord(a, b, angle);
    if (!arc) continue;
    const node = pointOnCircle(arc.c, arc.r, arc.a0 + angle * random(0.05, 0.95));
    const contour = { pts: [a, b, at(20, 20)], arcs: [{ b: 0, e: 1, angle }], closed: true };
    const changed = changedContour(contour, 'insertNode', { contour: 0, index: 0 }, node);
    const curve = changed ? drawn(changed).slice(0, -2) : [];
    expect(curve.length).toBeGreaterThan(8);
    for (const point of curve) expect(pointDistance(point, arc.c)).toBeCloseTo(arc.r, 6);
  }
});

test('a line is trimmed at the nearest crossings, also with curves', () => {
  const random = randomFrom(4);
  const somewhere = () => at(random(-8, 8), random(-8, 8));
  let curvedCuts = 0;
  for (let round = 0; round < 100; round++) {
    const line = { a: at(-10, random(-3, 3)), b: at(10, random(-3, 3)) };
    const angle = random(-3, 3);
    const pts = [somewhere(), somewhere(), somewhere()];
    const outline = { pts, arcs: [{ b: 1, e: 2, angle }] };
    const wall = { a: somewhere(), b: somewhere() };
    const circle = { c: somewhere(), r: random(0.5, 4) };
    const others: readonly [PlanElement, PlanRing][] = [
      [
        planElement('Slab', 'slab', {
          slab: { outline: pts, holes: [], arcs: outline.arcs, level: 0, thickness: 0.2 },
        }),
        drawn(outline),
      ],
      [
        planWall('curved', wall.a, wall.b, { arc: true, arcAngle: angle }),
        // Runs back along itself, because rings are closed.
        [wall.a, wall.b].flatMap((_, way) => {
          const there = expandArcs([wall.a, wall.b], [{ b: 0, e: 1, angle }], false, FINE);
          return way === 0 ? there : [...there].reverse();
        }),
      ],
      [
        planElement('Circle', 'circle', {
          arc: {
            pen: 1,
            origin: circle.c,
            radius: circle.r,
            ratio: 1,
            angle: 0,
            begAngle: 0,
            endAngle: 0,
            reflected: false,
            whole: true,
          },
        }),
        Array.from({ length: 720 }, (_, step) => pointOnCircle(circle.c, circle.r, step * FINE)),
      ],
    ];
    const length = pointDistance(line.a, line.b);
    const pointAt = (along: number) =>
      at(
        line.a.x + ((line.b.x - line.a.x) * along) / length,
        line.a.y + ((line.b.y - line.a.y) * along) / length,
      );
    const clicked = random(2, length - 2);
    const edges = others.flatMap(([, ring]) => ringEdges(ring));
    /** Follows the line from the click until it crosses something. */
    const follow = (step: number) => {
      let along = clicked;
      while (along > 0 && along < length) {
        const piece = [pointAt(along), pointAt(along + step)] as const;
        if (edges.some((edge) => segmentsCross(piece, edge))) break;
        along += step;
      }
      return pointAt(Math.min(length, Math.max(0, along)));
    };
    const target = planElement('Line', 'line', { line: { pen: 1, begin: line.a, end: line.b } });
    const found = splitPieceAt(target, [target, ...others.map(([element]) => element)], pointAt(clicked));
    const ends = found?.piece ?? [line.a, line.b];
    for (const [index, end] of [follow(-0.05), follow(0.05)].entries()) {
      expect(pointDistance(ends[index] ?? at(99, 99), end), `round ${round}`).toBeLessThan(0.06);
    }
    for (const [a, b] of found?.cuts ?? []) {
      expect(segmentsCross([line.a, line.b], [a, b]), `round ${round}`).toBe(true);
      if (pointDistance(a, b) < 0.21) curvedCuts++;
    }
  }
  expect(curvedCuts).toBeGreaterThan(50);
});
