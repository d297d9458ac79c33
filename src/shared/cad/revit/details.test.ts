import { expect, test } from 'vitest';
import { NO_DETAILS, readDetails, readPartialDetails } from './details';

test('details that are missing or invalid get their defaults', () => {
  const parameters = { ALL_MODEL_MARK: { name: 'Mark', value: 'A', read_only: 'no' }, WIDTH: 3 };
  const location = { kind: 'curve', a: [0, 0, 0], b: [4, 0] };
  expect(readDetails({ id: 7, pinned: 'yes', category: null, location, parameters })).toEqual({
    ...NO_DETAILS,
    id: 7,
    location: { kind: 'curve', a: [0, 0, 0], b: [4, 0, 0] },
    parameters: { ALL_MODEL_MARK: { name: 'Mark', value: 'A' } },
  });
});

test('an element without parameters has only some details', () => {
  const moved = { id: 7, location: { kind: 'point', point: [1, 2, 3] } };
  expect(readDetails(moved)).toBeUndefined();
  expect(readPartialDetails(moved)).toEqual(moved);
  expect(readPartialDetails({ location: moved.location })).toBeUndefined();
});
