import { expect, test } from 'vitest';
import { selectionAfterClick } from './selectionAfterClick';

test.each([
  [[], 'a', false, ['a']],
  [['a'], 'b', false, []],
  [['a', 'b'], 'a', false, ['a']],
  [['a'], null, false, []],
  [['a'], 'b', true, ['a', 'b']],
  [['a', 'b'], 'a', true, ['b']],
  [['a'], null, true, ['a']],
])('with %j selected, a click on %s (added: %s) leaves %j', (selection, clicked, additive, left) => {
  expect(selectionAfterClick(selection, clicked, additive)).toEqual(left);
});
