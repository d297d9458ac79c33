import { expect, test } from 'vitest';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import { PATH, rhinoObject, rhinoPackage } from '../testing/records';
import { handlesAnchor } from './handlesAnchor';
import { selectionAfter, withGroups } from './ViewPointer';

test.each([
  ['a click beside all objects clears the selection', { found: [] }, []],
  ['a click on a selected object selects only that one', { found: ['a'] }, ['a']],
  ['a click on another object clears the selection', { found: ['c'] }, []],
  ['a click with Shift adds an object', { found: ['c'], shiftKey: true }, ['a', 'b', 'c']],
  ['a click with Ctrl removes an object', { found: ['a'], ctrlKey: true }, ['b']],
  ['a rectangle replaces the selection', { found: ['c'], moved: true }, ['c']],
  [
    'a rectangle with Ctrl and Shift removes objects',
    { found: ['b', 'c'], moved: true, ctrlKey: true, shiftKey: true },
    ['a'],
  ],
])('%s', (_gesture, { found, ...keys }, selected) => {
  const none = { shiftKey: false, ctrlKey: false, metaKey: false, moved: false };
  expect(selectionAfter(new Set(['a', 'b']), found, { ...none, ...keys })).toEqual(selected);
});

test('objects are selected with their groups, unless they are locked', () => {
  const store = createRhinoDocStore(PATH);
  const objects = [
    rhinoObject('chair', { groups: [1, 2] }),
    rhinoObject('cushion', { groups: [1, 2] }),
    rhinoObject('table', { groups: [2] }),
    rhinoObject('lamp', { groups: [2], locked: true }),
    rhinoObject('wall', {}),
  ];
  store.getState().setPackage(rhinoPackage('live', objects));
  expect(withGroups(store.getState(), ['table'])).toEqual(['table', 'chair', 'cushion']);
  expect(withGroups(store.getState(), ['wall'])).toEqual(['wall']);
});

test('the handles are placed at the centre of the objects that can be moved', () => {
  const store = createRhinoDocStore(PATH);
  const state = () => store.getState();
  const at = (x: number) =>
    ({
      bounds: [
        [x, 0, 0],
        [x + 2, 4, 0],
      ],
    }) as const;
  const objects = [
    rhinoObject('a', at(0)),
    rhinoObject('b', at(8)),
    rhinoObject('locked', { ...at(90), locked: true }),
  ];
  state().setPackage(rhinoPackage('live', objects));
  state().setSelected(['a', 'b', 'locked']);
  expect(handlesAnchor(state())).toEqual([5, 2, 0]);
  state().setSelected(['locked']);
  expect(handlesAnchor(state())).toBeNull();
});
