import { expect, test } from 'vitest';
import {
  arcEndAfter,
  arcEndTangent,
  arcFromChord,
  arcOffsetBand,
  arcPoints,
  arcSegmentsOf,
  arcThroughSweep,
  arcToCircleArc,
  arcToPolyArc,
  circleThrough3,
  ellipseArcPoints,
  expandArcs,
  polylineWithArcs,
  strokeBands,
  tangentArc,
} from './arcs';
import { signedArea } from './rings';

const { PI } = Math;
const at = (x: number, y: number) => ({ x, y });
const near = (x: number, y: number) => ({ x: expect.closeTo(x), y: expect.closeTo(y) });

test('an arc with a positive angle bulges to the right of its chord, and keeps its ends', () => {
  const half = arcFromChord(at(0, 0), at(2, 0), PI);
  expect(half).toMatchObject({ c: near(1, 0), r: expect.closeTo(1) });
  expect(arcFromChord(at(0, 0), at(2, 0), -PI / 2)?.c).toEqual(near(1, -1));
  for (const angle of [0.3, PI / 2, 5, -0.3, -PI, -5]) {
    const arc = arcFromChord(at(1, 2), at(4, -1), angle);
    expect(arc && arcToPolyArc(arc)).toEqual({ p: near(1, 2), q: near(4, -1), arcAngle: angle });
  }
  for (const angle of [0, 2 * PI, -7]) expect(arcFromChord(at(0, 0), at(2, 0), angle)).toBeNull();
  expect(arcFromChord(at(1, 1), at(1, 1), 1)).toBeNull();
});

test('creates arcs from three points, from a tangent, and around a centre', () => {
  expect(circleThrough3(at(0, 0), at(1, 1), at(2, 0))).toEqual({
    c: near(1, 0),
    r: expect.closeTo(1),
    a0: expect.closeTo(PI),
    sweep: expect.closeTo(-PI),
  });
  expect(circleThrough3(at(0, 0), at(1, 1), at(2, 2))).toBeNull();

  const quarter = tangentArc(at(0, 0), at(1, 0), at(1, 1));
  expect(quarter).toMatchObject({ c: near(0, 1), sweep: expect.closeTo(PI / 2) });
  expect(quarter && arcEndTangent(quarter)).toEqual(near(0, 1));
  expect([tangentArc(at(0, 0), at(1, 0), at(2, 0)), tangentArc(at(0, 0), at(1, 0), at(-2, 0))]).toEqual([
    null,
    null,
  ]);

  const sweepTo = (preferred: number) => arcThroughSweep(at(0, 0), at(1, 0), at(0, -1), preferred).sweep;
  expect([sweepTo(0), sweepTo(4)]).toEqual([expect.closeTo(-PI / 2), expect.closeTo((3 * PI) / 2)]);
});

test('stored arcs run counter-clockwise, even if they cross angle 0', () => {
  const over = arcToCircleArc({ c: at(0, 0), r: 1, a0: PI / 2, sweep: -PI });
  expect(over).toMatchObject({ begAngle: expect.closeTo((3 * PI) / 2), endAngle: expect.closeTo(PI / 2) });
  expect(arcEndAfter(over.begAngle, over.endAngle)).toBeCloseTo((5 * PI) / 2);
  expect([arcEndAfter(0, 2 * PI), arcEndAfter(1, 2)]).toEqual([2 * PI, 2]);
});

test.each([
  [PI / 2, 11],
  [-PI, 23],
  [PI / 18, 3],
  [0, 0],
])('an edge with the angle %f gets %i points between its ends', (angle, inner) => {
  const line = expandArcs([at(0, 0), at(1, 0), at(2, 5)], [{ b: 0, e: 1, angle }], false);
  expect(line).toHaveLength(3 + inner);
  expect([line[0], line.at(-2)]).toEqual([at(0, 0), at(1, 0)]);
});

test('the last edge of an outline can be curved as well', () => {
  const ends = [at(0, 0), at(2, 0)];
  const circle = [
    { b: 0, e: 1, angle: PI },
    { b: 1, e: 0, angle: PI },
  ];
  expect(signedArea(expandArcs(ends, circle, true))).toBeCloseTo(PI, 1);
  expect(expandArcs(ends, circle, false)).toHaveLength(25);
  expect(signedArea(polylineWithArcs(ends, [PI, PI], true))).toBeCloseTo(PI, 1);
  expect(arcSegmentsOf([0, PI, PI])).toEqual([
    { begIndex: 1, endIndex: 2, arcAngle: PI },
    { begIndex: 2, endIndex: 3, arcAngle: PI },
  ]);
});

test('a line with arcs contains each of its corners once', () => {
  const line = polylineWithArcs([at(0, 0), at(1, 0), at(1, 1)], [0, PI / 2], false);
  expect(line.slice(0, 2)).toEqual([at(0, 0), at(1, 0)]);
  expect(line.at(-1)).toEqual(at(1, 1));
  expect(line).toHaveLength(2 + 12);
  expect(arcPoints({ c: at(0, 0), r: 1, a0: 0, sweep: PI / 2 }, PI / 4)).toHaveLength(3);
});

test.each([
  [1, 0.5, 0],
  [1, 0, 0.5],
  [-1, 0.5, 0],
])('a band with the angle %f extends %f to the left and %f to the right of its arc', (angle, left, right) => {
  const band = arcOffsetBand(at(0, 0), at(2, 0), angle, left, right);
  const arc = arcFromChord(at(0, 0), at(2, 0), angle);
  if (!arc) throw new Error('no arc');
  const distances = band.map(({ x, y }) => Math.hypot(x - arc.c.x, y - arc.c.y) - arc.r);
  // The centre of an arc that turns left is on its left side.
  const outwards = angle > 0 ? [-left, right] : [-right, left];
  expect([Math.min(...distances), Math.max(...distances)]).toEqual(
    outwards.map((value) => expect.closeTo(value)),
  );
  expect(band.at(-1)).toEqual(band[0]);
});

test('the ratio makes an ellipse narrower, and the rotation turns it', () => {
  const points = ellipseArcPoints(at(1, 1), 2, 2, PI / 2, 0, PI / 2);
  expect([points[0], points.at(-1)]).toEqual([near(1, 3), near(0, 1)]);
  expect(points).toHaveLength(9);
  expect(ellipseArcPoints(at(0, 0), 1, 1, 0, 0, 3_000_000)).toHaveLength(33);
});

test('the clickable bands of a line skip segments without length', () => {
  const bands = strokeBands([at(0, 0), at(0, 0), at(2, 0)], 0.5);
  expect(bands).toEqual([[at(0, 0.5), at(2, 0.5), at(2, -0.5), at(0, -0.5)]]);
});
