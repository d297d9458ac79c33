import { expect, test } from 'vitest';
import { globToRegExp } from './patterns';

test.each([
  ['*.TXT', 'a b.txt', 'a.txt.bak'],
  ['plans/*.dxf', 'plans/a.dxf', 'plans/level 1/a.dxf'],
  ['plans/**/*.dxf', 'plans/a.dxf', 'old plans/a.dxf'],
  ['plans/**/*.dxf', 'plans/1/2/a.dxf', 'plans/1/a.dwg'],
  ['**/door.csv', 'door.csv', 'trapdoor.csv'],
  ['plans/**', 'plans/1/a.dxf', 'plans'],
  ['D-0?.{csv,t{x,s}t}', 'D-01.tst', 'D-01,csv'],
  ['a,b}.{md', 'a,b}.md', 'a'],
  ['a+(1)[2].md', 'a+(1)[2].md', 'aa12.md'],
])('%s finds %s, but not %s', (glob, found, missed) => {
  const pattern = globToRegExp(glob);
  expect([found, missed].map((name) => pattern.test(name))).toEqual([true, false]);
});
