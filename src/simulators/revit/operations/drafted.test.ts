import { beforeEach, expect, test } from 'vitest';
import type { Document } from '../Document';
import { planRecord } from '../planRecords';
import { planOf } from '../routes/plans';
import { seedDocument } from '../seed';
import { runBatch } from './runBatch';

let document: Document;
beforeEach(() => {
  document = seedDocument('/house.rvt', 'House', 1);
});

const fail = (): never => {
  throw new Error('There is none');
};

/** Creates elements and returns their records in the plan. */
function create(kind: string, data: Readonly<Record<string, unknown>>) {
  const plan = planOf(document, document.levels()[0] ?? fail(), {});
  const operation = { op: 'revit.create', key: 'a', kind, data: { view: { id: plan.view?.id }, ...data } };
  const [done] = runBatch(document, { operations: [operation] }).results;
  return (done?.created ?? []).map((id) => planRecord(document, document.elements.get(id) ?? fail(), plan));
}

const marked = (mark: string): number =>
  [...document.elements.values()].find(({ values }) => values.ALL_MODEL_MARK === mark)?.id ?? fail();

function wall(a: readonly [number, number], b: readonly [number, number]): number {
  const [level] = document.levels();
  const data = { level: { id: level?.id }, line: { a, b } };
  const operation = { op: 'revit.create', key: 'w', kind: 'Wall', data };
  return runBatch(document, { operations: [operation] }).results[0]?.created?.[0] ?? fail();
}

test('creates one line for each side, in the requested style', () => {
  const points = [
    [0, 0],
    [4, 0],
    [4, 3],
  ];
  const made = create('DetailLine', { points, closed: true, line_style: { name: 'Wide Lines' } });
  expect(made).toHaveLength(3);
  expect(made[2]).toMatchObject({
    kind: 'line',
    line_style: 'Wide Lines',
    symbol: [
      [
        [4, 3],
        [0, 0],
      ],
    ],
  });
});

test.each([
  [{}, [1, 2]],
  [{ align: 'center' }, [1, 2]],
  [{ align: 'center', width_mm: 40 }, [3, 2]],
  [{ align: 'right', width_mm: 40 }, [5, 2]],
])('a text with %j is aligned to %j', (data, point) => {
  const [note] = create('Text', { point: [1, 2], text: 'Two\nlines', ...data });
  expect(note).toMatchObject({ kind: 'text', text: 'Two\nlines', point, ...data });
});

test('a dimension measures between faces, in whichever order they were selected', () => {
  const lower = wall([20, 0], [26, 0]);
  const upper = wall([26, 4], [20, 4]);
  const [made] = create('Dimension', {
    references: [
      { element: upper, face: 'exterior' },
      { element: lower, face: 'exterior' },
    ],
    line: { a: [22, 4], b: [22, 0] },
  });
  const width = document.typeOf(document.elements.get(lower) ?? fail())?.dims.width_m ?? 0;
  expect(made?.segments).toMatchObject([{ value_m: 4 - width, a: [22, width / 2], b: [22, 4 - width / 2] }]);
});

test('a dimension follows its walls, and is deleted when only one of them is left', () => {
  const walls = [wall([20, 0], [26, 0]), wall([20, 2], [26, 2]), wall([20, 5], [26, 5])];
  const references = walls.map((element) => ({ element, face: 'exterior' }));
  const [made] = create('Dimension', { references, line: { a: [22, 0], b: [22, 5] } });
  const id = Number(made?.id);
  const run = (operation: object) => runBatch(document, { operations: [operation] }).set;
  const measured = () => {
    const plan = planOf(document, document.levels()[0] ?? fail(), {});
    const { segments } = planRecord(document, document.elements.get(id) ?? fail(), plan);
    return (segments as readonly { readonly text: string }[]).map(({ text }) => text);
  };
  expect(measured()).toEqual(['2000', '3000']);
  const moved = run({ op: 'revit.update', element_ids: [walls[1]], changes: { move: { by: [0, 1, 0] } } });
  expect(moved?.modified).toContain(id);
  expect(measured()).toEqual(['3000', '2000']);
  run({ op: 'revit.delete', element_ids: [walls[1]], cascade: 'refuse' });
  expect(measured()).toEqual(['5000']);
  expect(() => run({ op: 'revit.delete', element_ids: [walls[0]], cascade: 'refuse' })).toThrow('hang on');
});

test.each([
  ['Text', { point: [0, 0], text: ' ' }, 'needs a text'],
  ['DetailLine', { line: { a: [0, 0], b: [1, 0] }, line_style: { name: 'Dotted' } }, 'no line style'],
  ['DetailLine', { line: { a: [0, 0], b: [0, 0] } }, 'too short'],
])('refuses to create a %s from %j', (kind, data, reason) => {
  expect(() => create(kind, data)).toThrow(reason);
});

test('refuses dimensions between references that are missing or not parallel', () => {
  const one = wall([20, 0], [26, 0]);
  const across = wall([20, 0], [20, 4]);
  const line = { a: [22, 0], b: [22, 4] };
  const of = (...references: readonly object[]) => create.bind(null, 'Dimension', { line, references });
  const face = { element: one, face: 'exterior' };
  expect(of(face)).toThrow('two references');
  expect(of(face, { element: across, face: 'exterior' })).toThrow('parallel');
  expect(of(face, { element: marked('D-01'), face: 'exterior' })).toThrow('no reference');
});
