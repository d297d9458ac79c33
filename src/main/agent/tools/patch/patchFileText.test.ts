import { expect, test } from 'vitest';
import { PatchFailure } from './envelope';
import { patchFileText } from './patchFileText';

const DOORS = 'D-01\nD-02\nD-03\n';

test.each<[what: string, before: string, diff: string, after: string]>([
  ['a line in place of another', DOORS, '@@\n D-01\n-D-02\n+D-02a\n D-03', 'D-01\nD-02a\nD-03\n'],
  ['each line break as it was', 'a\r\nb\nc\r\n', ' a\n-b\n+B\n c', 'a\r\nB\nc\r\n'],
  ['lines that end with CR alone', 'a\rb\r\rc\r', ' b\n+B\n', 'a\rb\rB\r\rc\r'],
  ['no final line break where there was none', 'a\nb', ' b\n+c', 'a\nb\nc'],
  ['only what lies before an empty line', 'a\n\n', '-a', '\n'],
  ['the end of a file without a last line break', 'a\r\nb', ' b\n+c', 'a\r\nb\r\nc'],
  ['an empty file, once all lines are gone', 'a\r\nb\r\n', '-a\n-b', ''],
  ['blanks outside the change', 'a  \n\tb\nc\n', ' a\n b\n-c\n+C', 'a  \n\tb\nC\n'],
  ['the exact place before a loose one', '  x\na\nx\na\n', ' x\n-a\n+b', '  x\na\nx\nb\n'],
  [
    'a line in which the agent writes plain characters',
    'Anna’s\u00a0room\n',
    "-Anna's room\n+Hall",
    'Hall\n',
  ],
  ['additions at the beginning', DOORS, '+D-00', `D-00\n${DOORS}`],
  ['additions at the end', DOORS, '+D-04\n*** End of File', `${DOORS}D-04\n`],
  ['the last of equal lines', 'a\nb\na\n', '-a\n+c\n*** End of File', 'a\nb\nc\n'],
  ['the lines behind an anchor', 'one\nx\ntwo\nx\n', '@@ two\n-x\n+y', 'one\nx\ntwo\ny\n'],
  ['the place without its anchor, if there is none', DOORS, '@@ -2,1 +2,1 @@\n-D-02', 'D-01\nD-03\n'],
  [
    'several places, in an envelope',
    DOORS,
    '*** Begin Patch\r\n*** Update File: a\r\n-D-01\r\n***\r\n@@\r\n D-02\r\n+new\r\n\r\n*** End Patch\r\n',
    'D-02\nnew\nD-03\n',
  ],
])('changes %s', (_what, before, diff, after) => {
  expect(patchFileText(before, diff).content).toBe(after);
});

test.each([
  ['', 'Empty diff in a.csv'],
  ['-D-09', 'Failed to find context for hunk 1 in a.csv: "D-09"'],
  ['-D-03\n@@\n-D-01', 'Failed to find context for hunk 2 in a.csv: "D-01"'],
  ['1\n2\n3\n4', 'Failed to find context for hunk 1 in a.csv: "1" "2" "3" … (4 lines)'],
  ['-x\n*** End of File', 'Failed to find end-of-file context for hunk 1 in a.csv: "x"'],
  ['@@ D-09\n+D-10', 'Failed to find anchor for hunk 1 in a.csv: "D-09"'],
  [' D-01\n*** Rename', 'Invalid patch line: *** Rename (hunk 1 in a.csv)'],
  ['*** End of File', 'Empty hunk (hunk 1 in a.csv)'],
  ['-D-02\n@@\n-D-03\n*** End of File\n-D-03\n*** End of File', 'Overlapping hunks at line 3 in a.csv'],
])('refuses %j', (diff, message) => {
  expect(() => patchFileText(DOORS, diff, ' in a.csv')).toThrow(new PatchFailure(message));
});
