import { expect, test } from 'vitest';
import { safeAddress } from './elements';
import { parseOutputBlock } from './outputFiles';
import { markSpacedPaths, resolveRelativeLink } from './relativeLinks';

test.each([
  ['C:\\proj\\docs', '../img/a%20b.png?raw=1', 'C:\\proj\\img\\a b.png'],
  ['/p/docs/', './100%.md', '/p/docs/100%.md'],
  ['/p', '../../x', '/x'],
  ['/p', 'Plan%20EG.pdf#page=12', '/p/Plan EG.pdf#page=12'],
  ['/p', '/q/x.md#part', '/q/x.md'],
  ['/p', '/q/Gr%C3%B6%C3%9Fen%20EG.pdf', '/q/Größen EG.pdf'],
  ['/p', 'mailto:a@b.c', 'mailto:a@b.c'],
])('a link from %s leads to %s', (base, link, path) => {
  expect(resolveRelativeLink(base, link)).toBe(path);
});

test.each([
  ['[{"path":"/a/b.pdf"},{"path":"c.pdf"}]', [{ path: '/a/b.pdf', name: 'b.pdf' }]],
  ['- /x/plan.pdf\nnotes', [{ path: '/x/plan.pdf', name: 'plan.pdf' }]],
  ['{"path":" C:\\\\x\\\\a.ifc ","name":"Model"}\n{broken', [{ path: 'C:\\x\\a.ifc', name: 'Model' }]],
  ['null', []],
])('the output block %s', (body, files) => {
  expect(parseOutputBlock(body)).toEqual(files);
});

test.each([
  ['[a](/My House/Plan (rev B).pdf)', '[a](</My House/Plan (rev B).pdf>)'],
  [
    '![a](my plan.png "First floor"), [b](C:\\A b\\c.ifc)',
    '![a](<my plan.png> "First floor"), [b](<C:\\A b\\c.ifc>)',
  ],
  ['[a](/a.pdf "My plan.pdf") [1](as said above) `[a](/b c.pdf)` [a](</b c.pdf>)', null],
  ['```\n[a](/b c.pdf)\n```', null],
])('spaces in the path of %s', (text, marked) => {
  expect(markSpacedPaths(text)).toBe(marked ?? text);
});

test('a link never contains an address that a browser could execute', () => {
  const kept = ['C:\\a b.pdf', '/p/a.pdf', 'file:///a', 'https://x.org'];
  expect(kept.map((address) => safeAddress(address, 'href'))).toEqual(kept);
  expect(['javascript:alert(1)', 'data:text/html,x'].map((address) => safeAddress(address, 'href'))).toEqual([
    '',
    '',
  ]);
  expect(safeAddress('data:image/png;base64,AA', 'src')).toBe('data:image/png;base64,AA');
});

test.each([
  ['a/notes.txt:12', 'a/notes.txt'],
  ['notes.txt#L3-L9', 'notes.txt'],
  ['https://x.org/a.txt#L3', 'https://x.org/a.txt#L3'],
])('the link %s opens %s', (address, target) => {
  expect(safeAddress(address, 'href')).toBe(target);
});
