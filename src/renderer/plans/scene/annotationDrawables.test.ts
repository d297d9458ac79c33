import { expect, test } from 'vitest';
import type { PlanAnnotation, PlanPrimitive } from '../../../shared/cad/plan';
import { hitTestPlan } from '../picking';
import { at, rectangle } from '../testing/house';
import { drawn, planElement, planOf, sceneOf } from '../testing/planOf';
import { cloudOutline, lineWeightOfStyle } from './annotationDrawables';
import { textAnchorOf, textBlockBox, textBlockCorners, wrapText } from './texts';

const near = (x: number, y: number) => ({ x: expect.closeTo(x), y: expect.closeTo(y) });
const note = (annotation: PlanAnnotation) => planElement('Note', 'note', { planRep: 'below', annotation });
const sketch = (type: string, primitives: readonly PlanPrimitive[]) =>
  planElement(type, 'sketch', { primitives });
const text = (mm: number, anchor: string, content = 'a') =>
  ({ k: 'text', at: at(0, 0), text: content, mm, angle: 0, anchor, pen: 1 }) as const;
const LINE = { k: 'line', a: at(0, 5), b: at(9, 5), pen: 1 } as const;

test('text on paper has a minimum size, and text anchored at the bottom stands on its position', () => {
  const [small] = drawn(sketch('Text', [text(0.3, 'TopLeft')]), 'text');
  expect(small).toMatchObject({ lines: [{ size: 0.05 }], align: 'left', anchor: 'top' });
  const [standing] = drawn(sketch('Text', [text(2, 'BottomRight', 'a\r\nb')]), 'text');
  expect(standing).toMatchObject({ position: near(0, 0.56), align: 'right', anchor: 'top' });
  expect(textAnchorOf('Center')).toEqual({ align: 'center', anchor: 'middle', bottom: false });
});

test('lines can be selected if there are no areas, and those of a dimension always', () => {
  const at5 = (type: string, primitives: readonly PlanPrimitive[]) =>
    hitTestPlan(sceneOf(planOf([sketch(type, primitives)])), at(4, 5.1));
  expect(at5('Object', [LINE])).toBe('sketch');
  expect(at5('Object', [LINE, text(2, 'Center')])).toBeNull();
  expect(at5('LinearDimension', [LINE, text(2, 'Center')])).toBe('sketch');
});

test('an arc that passes angle 0 is drawn and selected at the right place', () => {
  const arc = {
    k: 'arc',
    o: at(0, 0),
    r: 5,
    b0: 1.5 * Math.PI,
    b1: 0.5 * Math.PI,
    ratio: 1,
    angle: 0,
  } as const;
  const element = sketch('Arc', [{ ...arc, whole: false, pen: 1 }]);
  expect(drawn(element, 'arc')).toMatchObject([{ start: 1.5 * Math.PI, end: expect.closeTo(2.5 * Math.PI) }]);
  const scene = sceneOf(planOf([element]));
  expect([hitTestPlan(scene, at(5, 0)), hitTestPlan(scene, at(-5, 0))]).toEqual(['sketch', null]);
});

test('a transparent fill shows its background colour, and explicit colours replace those of pens', () => {
  const fill = { fill: null, pen: 1, background: 19, rgb: [1, 0, 0], opacity: 0.5 } as const;
  const area = { k: 'poly', rings: [rectangle(0, 0, 1, 1)], pen: 1, contour: false } as const;
  const [polygon] = drawn(sketch('Object', [{ ...area, fill }]), 'polygon');
  expect(polygon?.fill).toMatchObject({ alpha: 0.5, background: [1, 1, 1] });
  const [solid] = drawn(sketch('Object', [{ ...area, solid: { pen: 1, rgb: [0, 1, 0] } }]), 'polygon');
  expect(solid?.fill).toMatchObject({ kind: 'solid', color: [0, 1, 0] });
});

test('text wraps between words, and only if necessary', () => {
  expect(wrapText('a bb ccc', 1, 4)).toEqual(['a bb', 'ccc']);
  expect(wrapText('unbreakable a\n\nb', 1, 4)).toEqual(['unbreakable', 'a', '', 'b']);
  expect(wrapText('a bb ccc', 1)).toEqual(['a bb ccc']);
});

test('a block of text is anchored at its top or its centre, and rotated with its position', () => {
  expect(textBlockCorners(at(0, 0), ['ab', 'a'], 1, 'left', 'top', 0)).toEqual([
    near(0, -2.8),
    near(1.2, -2.8),
    near(1.2, 0),
    near(0, 0),
  ]);
  const place = {
    kind: 'text',
    element: '',
    position: at(0, 0),
    angle: Math.PI / 2,
    color: [0, 0, 0],
  } as const;
  const corners = textBlockBox({ ...place, lines: [{ text: 'ab', size: 1 }], align: 'center' });
  expect(corners[0]).toEqual(near(0.7, -0.6));
});

test('a tag without text can be selected', () => {
  const scene = sceneOf(planOf([note({ kind: 'tag', point: at(3, 3) })]));
  expect([hitTestPlan(scene, at(3.2, 3)), hitTestPlan(scene, at(3.3, 3))]).toEqual(['note', null]);
});

test('a text can be selected only at scales at which it is drawn, and its leader always', () => {
  const leader = { curves: [{ points: [at(0, 0), at(3, 0)] }] };
  const scene = sceneOf(
    planOf([
      note({ kind: 'tag', point: at(3, 3), text: 'Oak' }),
      { ...note({ kind: 'text', point: at(3, 0), text: 'Oak', ...leader }), guid: 'leader' },
    ]),
  );
  const size = 2.5 / 10;
  const found = (scale: number) => [at(3, 3), at(1, 0)].map((point) => hitTestPlan(scene, point, scale));
  expect(found(2.9 / size)).toEqual([null, 'leader']);
  expect(found(3.1 / size)).toEqual(['note', 'leader']);
});

test('a dimension has a tick and a slash at every measured point, and its text is never upside down', () => {
  const segments = [
    { a: at(0, 0), b: at(0, 2), point: at(-0.2, 1), text: '2000' },
    { a: at(0, 2), b: at(0, 5) },
  ];
  const dimension = note({ kind: 'dimension', segments, dimLine: [at(0, 5), at(0, 0)] });
  expect(drawn(dimension, 'path')).toHaveLength(1 + 3 * 2);
  expect(drawn(dimension, 'path')[0]?.points).toEqual([near(0, 5.15), near(0, -0.15)]);
  expect(drawn(dimension, 'text')[0]?.angle).toBeCloseTo(Math.PI / 2);

  const point = at(1, 1);
  const empty = note({ kind: 'dimension', segments: [{ a: point, b: point, point, text: '0' }] });
  expect([drawn(empty, 'path').length, drawn(empty, 'text').length]).toEqual([0, 1]);
});

test('filled regions are drawn below all other annotations, in their own order', () => {
  const region = (guid: string) =>
    planElement('FilledRegion', guid, {
      annotation: { kind: 'region', loops: [rectangle(0, 0, 1, 1)], solid: true },
    });
  const line = planElement('DetailLine', 'line', {
    annotation: { kind: 'line', curves: [{ points: [at(0, 0), at(1, 1)] }], lineStyle: 'Wide Lines' },
  });
  const { drawables } = sceneOf(planOf([line, region('a'), region('b')], { app: 'revit' }));
  expect(drawables.slice(0, 3).map(({ element }) => element)).toEqual(['a', 'b', 'line']);
  expect(drawables[2]).toMatchObject({ weight: 0.5 });
  expect([lineWeightOfStyle('<Medium Lines>'), lineWeightOfStyle(null)]).toEqual([0.25, 0.13]);
});

test.each([
  ['counter-clockwise', rectangle(0, 0, 1.2, 1.2)],
  ['clockwise', rectangle(0, 0, 1.2, 1.2).reverse()],
  ['closed', [...rectangle(0, 0, 1.2, 1.2), at(0, 0)]],
])('a cloud around a %s loop bulges outwards', (_, loop) => {
  const cloud = cloudOutline(loop, 0.6);
  // Two bumps on each of the four sides, with eight points each.
  expect(cloud).toHaveLength(4 * 2 * 8 + 1);
  expect(Math.min(...cloud.map(({ y }) => y))).toBeCloseTo(-0.3);
  expect(Math.max(...cloud.map(({ x }) => x))).toBeCloseTo(1.5);
});

test('a text note wraps to its width, and its leader ends with an arrow', () => {
  const element = note({
    kind: 'text',
    point: at(0, 0),
    text: 'one two three',
    widthMm: 12,
    leader: [at(0, 0), at(2, 0)],
  });
  expect(drawn(element, 'text')[0]?.lines.map((line) => line.text)).toEqual(['one two', 'three']);
  expect(drawn(element, 'polygon')[0]?.rings[0]).toEqual([at(2, 0), near(1.8, 0.05), near(1.8, -0.05)]);
});

test('a leader starts where the text of its tag ends', () => {
  const element = note({
    kind: 'tag',
    point: at(0, 0),
    text: 'D',
    leader: [at(0, 0), at(0, 0.1), at(0, -3)],
  });
  const [line] = drawn(element, 'path');
  expect(line?.points).toEqual([near(0, -0.175), at(0, -3)]);
});
