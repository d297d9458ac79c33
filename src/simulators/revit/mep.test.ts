import { beforeEach, expect, test } from 'vitest';
import type { Document } from './Document';
import { connectorsOf, isTaken } from './mep';
import { runBatch } from './operations/runBatch';
import { seedDocument } from './seed';

let document: Document;
let level: number | undefined;
beforeEach(() => {
  document = seedDocument('/House.rvt', 'House', 1);
  level = document.levels()[0]?.id;
});

const make = (kind: string, data: object) => {
  const [result] = runBatch(document, { operations: [{ op: 'revit.create', key: 'a', kind, data }] }).results;
  return result?.created?.[0] ?? 0;
};
const pipe = (from: readonly number[], to: readonly number[], more: object = {}) =>
  make('Pipe', { level: { id: level }, diameter: 0.05, offset: 2, from, to, ...more });
const join = (...ends: readonly (readonly [element_id: number, connector: number])[]) =>
  make('Fitting', { connectors: ends.map(([element_id, connector]) => ({ element_id, connector })) });
const isFree = (id: number, index: number) => {
  const element = document.elements.get(id);
  return element !== undefined && !isTaken(document, element, index);
};

test('a fitting connects only free ends at the same point, and undo frees them again', () => {
  const first = pipe([0, 20], [3, 20]);
  const second = pipe([3, 20], [3, 25]);
  const far = pipe([3.02, 20], [9, 20]);
  const ends = [
    [first, 1],
    [second, 0],
  ] as const;
  expect(() => join([first, 1], [far, 0])).toThrow('can not be joined');
  join(...ends);
  expect(isFree(second, 0)).toBe(false);
  expect(() => join([second, 0], [far, 0])).toThrow('already connected');
  const undone = document.undo('revit');
  expect(undone?.modified).toEqual(expect.arrayContaining([first, second]));
  expect(isFree(second, 0)).toBe(true);
});

test('only a pipe at the lower end of a sloping pipe can be connected to it', () => {
  const falling = pipe([0, 20], [5, 20], { slope_deg: -1.1458 });
  expect(() => join([falling, 1], [pipe([5, 20], [9, 20]), 0])).toThrow('can not be joined');
  join([falling, 1], [pipe([5, 20, 1.9], [9, 20]), 0]);
});

test('an elbow connects runs that were drawn along their edges, although their centres are apart', () => {
  const justification = { horizontal: 'left' };
  const first = pipe([0, 20], [3, 20], { justification });
  const second = pipe([3, 20], [3, 25], { justification });
  const element = document.elements.get(first);
  expect(element && connectorsOf(document, element)[1]?.at).toMatchObject({ x: 3, y: 19.975 });
  join([first, 1], [second, 0]);
});
