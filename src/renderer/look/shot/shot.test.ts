import { describe, expect, test } from 'vitest';
import { roundTo } from '../../../shared/geometry/roundTo';
import { matchesType, normaliseTypeName } from '../numbers';
import { niceScaleLength, placeTagLabels } from './drawShotOverlay';
import { chooseTags, type PickImage, untaggedNote, visibleElements } from './pickedElements';
import { typeColours } from './typeColours';

/**
 * Returns an image from rows of digits. Each digit is the index of an element, and a dot means that there is
 * none.
 */
function picture(...rows: readonly string[]): PickImage {
  const pixels = [...rows.join('')].map((digit) => (digit === '.' ? -1 : Number(digit)));
  return { width: rows[0]?.length ?? 0, height: rows.length, elements: Int32Array.from(pixels) };
}

const tagsOf = (image: PickImage, focus: readonly number[] = [], shot = {}) =>
  chooseTags(image, visibleElements(image), new Set(focus), shot, { part: 0, pixels: 3 });

describe('tags', () => {
  const image = picture('000..2', '0.0...', '000.11', '..1111');

  test('are given to the elements in focus first, then to the largest, at one of their own pixels', () => {
    expect(tagsOf(image, [2])).toEqual([
      { tag: 1, element: 2, focus: true, share: 4.17, at: [11, 1] },
      // The centre of the element is a hole, so the first of the surrounding pixels is used.
      { tag: 2, element: 0, focus: false, share: 33.33, at: [3, 1] },
      { tag: 3, element: 1, focus: false, share: 25, at: [9, 7] },
    ]);
    expect(untaggedNote(3, 2, {})).toEqual(['1 smaller visible elements carry no tag']);
    expect([tagsOf(image, [2], { labels: false }), untaggedNote(3, 0, { labels: false })]).toEqual([[], []]);
  });

  test('are placed next to texts if there is space', () => {
    const covering = Uint8Array.from([...'111111111111000000000000'].map(Number));
    expect(tagsOf({ ...image, covering }).map(({ at }) => at)).toEqual([
      [3, 5],
      [9, 7],
    ]);
    const isCovering = ([x]: readonly [number, number]) => x < 70;
    const [label] = placeTagLabels([[50, 50]], 10, 100, 100, isCovering);
    expect(label?.[0]).toBeGreaterThanOrEqual(70);
  });

  test('have positions counted from the top, even if the lowest row comes first', () => {
    const upwards = { ...picture('111', '...', '000'), upwards: true };
    expect(tagsOf(upwards).map(({ element, at }) => [element, at])).toEqual([
      [0, [3, 1]],
      [1, [3, 5]],
    ]);
  });

  test.each([
    [0, 1],
    [undefined, 30],
    [500, 80],
  ])('with max_labels %s, are limited to %i', (max_labels, most) => {
    const elements = Int32Array.from({ length: 400 }, (_, at) => Math.floor(at / 4));
    const tags = tagsOf({ width: 20, height: 20, elements }, [], { max_labels });
    expect(tags.map(({ element }) => element)).toEqual([...Array(most).keys()]);
  });
});

test('tags that would overlap or leave the image are moved', () => {
  const labels = placeTagLabels([[50, 50], [52, 50], [2, 2], ...Array(60).fill([50, 50])], 10, 100, 100);
  expect(labels[0]).toEqual([50, 50]);
  expect(Math.hypot((labels[1]?.[0] ?? 0) - 50, (labels[1]?.[1] ?? 0) - 50)).toBeGreaterThanOrEqual(21);
  for (const [x, y] of labels) {
    expect(Math.min(x, y)).toBeGreaterThanOrEqual(10);
    expect(Math.max(x, y)).toBeLessThanOrEqual(90);
  }
});

test.each([
  [0.3, 0.2],
  [7, 5],
  [23, 20],
  [0.11264, 0.1],
  [0, 1],
  [Number.NaN, 1],
])('a scale bar with a maximum of %d m is %d m long', (most, length) => {
  expect(niceScaleLength(most)).toBeCloseTo(length, 10);
});

test('the ten most frequent types have their own colours', () => {
  const types = [...'abcdefghijklk'].map((type) => ({ type }));
  const { colourOf, legend } = typeColours([...types, {}]);
  expect(legend.map(({ type }) => type).join()).toBe('k,a,b,c,d,e,f,g,h,i,other (3 types)');
  expect(new Set(legend.map(({ color }) => color)).size).toBe(11);
  expect([colourOf('a'), colourOf('l'), colourOf(undefined)]).toEqual([
    legend[1]?.color,
    legend[10]?.color,
    legend[10]?.color,
  ]);
});

test.each([
  ['walls', 'IfcWallStandardCase', true],
  ['WALL', 'Curtain Wall', false],
  ['wal', 'IfcWall', false],
  ['Furn', 'IfcFurnishingElement', true],
  ['OST_Doors', 'Door', true],
  ['', 'IfcWall', false],
])('the entry "%s" matches the type %s: %s', (entry, type, means) => {
  expect(matchesType(normaliseTypeName(entry, { revit: true }), normaliseTypeName(type))).toBe(means);
});

test('rounding never returns negative zero', () => expect(roundTo(-0.001, 2)).toBe(0));
