import { expect, test } from 'vitest';
import { globFilter, searchPattern } from './patterns';

test.each([
  ['*.TXT', 'a b.txt', 'a.txt.bak'],
  ['plans/*.dxf', 'plans/a.dxf', 'plans/level 1/a.dxf'],
  ['plans/**/*.dxf', 'plans/a.dxf', 'old plans/a.dxf'],
  ['plans/**/*.dxf', 'plans/1/2/a.dxf', 'plans/1/a.dwg'],
  ['**/door.csv', 'door.csv', 'trapdoor.csv'],
  ['plans/**', 'plans/1/a.dxf', 'plans'],
  ['D-0?.{csv,t{x,s}t}', 'D-01.tst', 'D-01,csv'],
  ['a,b}.{md', 'a,b}.md', 'a'],
  ['./*.csv', 'lists/a.csv', 'a.txt'],
  ['[a-c]?.csv', 'b1.csv', 'd1.csv'],
  ['plans/*.csv, *.txt', 'lists/a.txt', 'lists/a.csv'],
  ['T\u00fcr.txt', 'Tu\u0308r.txt', 'Tor.txt'],
  ['a+(1)[2].md', 'a+(1)[2].md', 'aa12.md'],
])('%s finds %s, but not %s', (glob, found, missed) => {
  expect([found, missed].map(globFilter(glob))).toEqual([true, false]);
});

test('on Windows, a glob may have the separator of the paths there', () => {
  const found = (platform: NodeJS.Platform) => globFilter('plans\\**\\*.csv', platform)('plans/1/doors.csv');
  expect([found('win32'), found('linux')]).toEqual([true, false]);
});

test.each([
  ['\\bÖffnung\\b', 'die Öffnung (2)', 'Türöffnungen'],
  ['T\\w+r', 'Tür 900', 'T-r'],
  ['^\\W+$', '–––', 'ü'],
  ['(?i)walnut', 'Walnut', 'wal nut'],
  ['(?P<wood>oak|pine) (?P=wood)', 'oak oak', 'oak pine'],
  ['a[[:space:]]+b', 'a \tb', 'a:b'],
  ['[[:alpha:]]{3} 12', 'Tür 12', '123 12'],
  ['\\<oak\\>', 'an oak.', 'soaked'],
  ['\\<b\\>', 'a <b> c', 'abc'],
  ['\\p{Lu}\\d', 'Ä4', '44'],
  ['[^\\p{L}]x', '4x', 'äx'],
  ['Küche', 'Ku\u0308che', 'Kuche'],
  ['Ku\u0308che', 'KÜCHE', 'Kuche'],
  ['10 m', 'Länge: 10\u00a0m', '10m'],
  ["Anna's", 'Anna’s Büro', 'Annas'],
  ['“oak”', 'the "oak"', 'the oak'],
  ['D-01 [oak', 'D-01 [oak]', 'D-01 oak'],
  ['[ -~]ü', 'xü', '\x07ü'],
])('the pattern %s finds “%s”, but not “%s”', (text, found, missed) => {
  const { find } = searchPattern(text);
  expect([found, missed].map((line) => find(line) >= 0)).toEqual([true, false]);
});
