import { expect, test } from 'vitest';
import type { EditSpec } from '../editorTypes';
import { editLabel } from './labels';
import { emptyBatchSpec, mergeEditSpecs, operationsOf } from './operations';

const move = (by: readonly [number, number, number], copy?: boolean): EditSpec => ({
  op: 'ac.move',
  by,
  ...(copy && { copy }),
});

test.each<[EditSpec, number, string]>([
  [move([0, 0, 0.5]), 1, 'Elevate element by 500 mm'],
  [move([0, 0, -0.25]), 3, 'Elevate 3 elements by -250 mm'],
  [move([0.3, 0, 0.5]), 1, 'Drag element'],
  [move([1, 0, 0], true), 2, 'Drag a copy of 2 elements'],
  [
    {
      op: 'ac.mirror',
      axis: [
        [0, 0],
        [1, 0],
      ],
      label: 'Flip',
    },
    1,
    'Mirror element',
  ],
  [{ op: 'ac.header', set: { id: 'W-1', floorIndex: 1 } }, 2, 'Move 2 elements to another story'],
  [{ op: 'modify', fields: { Hatch: { fillId: 1 } } }, 2, 'Change Fill'],
  [
    { op: 'ac.category', type: 'RenovationStatus', valueId: 'x', named: 'New' },
    1,
    'Set renovation status to New of element',
  ],
  [{ op: 'batch', specs: [move([1, 0, 0])] }, 1, 'Drag element'],
  [emptyBatchSpec(), 2, 'Change the settings of 2 elements'],
  [{ op: 'ac.geom', command: 'offsetEdge', edges: [] }, 2, 'Offset edge 2 elements'],
])('the edit %j of %i elements has the label "%s"', (spec, count, label) => {
  expect(editLabel(spec, Array.from({ length: count }, String))).toBe(label);
});

test('an edit of settings is sent only for the elements that have these settings', () => {
  const types = new Map([
    ['a', 'Wall'],
    ['b', 'Door'],
    ['c', 'Wall'],
  ]);
  const spec: EditSpec = { op: 'modify', fields: { Wall: { height: 3 }, Slab: { thickness: 1 }, Door: {} } };
  expect(operationsOf(spec, ['a', 'b', 'c'], types)).toEqual([
    { op: 'ac.modify', elementType: 'Wall', ids: ['a', 'c'], fields: { height: 3 } },
  ]);
  expect(operationsOf(spec, ['b'], types)).toEqual([]);
});

test('the operation that creates elements omits empty hosts and is followed by the additional operations', () => {
  const spec = { op: 'create', key: 'k', label: 'Draw a wall', kind: 'Wall', story: 0, ghost: [] } as const;
  const then = [{ op: 'ac.delete', ids: ['x'] }] as const;
  expect(operationsOf({ ...spec, items: [{}], hostIds: [], then }, [], new Map())).toEqual([
    { op: 'ac.create', kind: 'Wall', items: [{}] },
    ...then,
  ]);
});

test('edits of fields are merged, and later values replace earlier ones', () => {
  const gdl = (name: string, value: number): EditSpec => ({ op: 'ac.gdl', params: [{ name, value }] });
  const wall = (fields: Record<string, unknown>, label?: string): EditSpec => ({
    op: 'modify',
    fields: { Wall: fields },
    ...(label !== undefined && { label }),
  });
  expect(
    mergeEditSpecs([
      wall({ height: 3, sideMaterial: { a: 1 } }, 'Height'),
      gdl('A', 1),
      wall({ thickness: 0.2, sideMaterial: { b: 2 } }),
      gdl('B', 2),
      gdl('A', 3),
    ]),
  ).toEqual([
    wall({ height: 3, thickness: 0.2, sideMaterial: { a: 1, b: 2 } }),
    {
      op: 'ac.gdl',
      params: [
        { name: 'B', value: 2 },
        { name: 'A', value: 3 },
      ],
    },
  ]);
});
