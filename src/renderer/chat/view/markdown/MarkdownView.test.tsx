import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { MarkdownView } from './MarkdownView';

const draw = (text: string) => renderToStaticMarkup(<MarkdownView content={text} />);

test.each(['- ', '> ', '1. ', '*a **b ', '> - ', '![', '[a'])(
  '%s repeated endlessly can be rendered',
  (unit) => {
    const began = performance.now();
    expect(draw(`${unit.repeat(5000)}door 12`)).toContain('door 12');
    expect(performance.now() - began).toBeLessThan(10_000);
  },
);

const rows = (columns: number, count: number, row: string) =>
  `${'a|'.repeat(columns)}\n${'-|'.repeat(columns)}\n${`${row}\n`.repeat(count)}`;

test.each([
  ['a schedule of 2000 doors', rows(3, 2000, 'Door|3|oak'), '<td>oak</td>'],
  ['a table whose short rows stand for millions of cells', rows(5000, 4000, 'a'), 'a|a|a|a'],
  ['a line of many links', '[a](b)'.repeat(10_000), '[a](b)[a](b)'],
  ['a block of many short lines', 'a\n'.repeat(500_000), 'a\na\na'],
])('%s is shown as Markdown or as it was written', (_name, text, drawn) => {
  expect(draw(text)).toContain(drawn);
});

test('ordinary text is unchanged', () => {
  const rule = '- '.repeat(60);
  expect(draw(rule)).toContain('<hr');
  const code = `\`\`\`\n${rule}x\n\`\`\``;
  expect(draw(code)).toContain(`${rule}x`);
  expect(draw('- a\n  - b\n    > c')).toMatch(/<ul.*<ul.*<blockquote/s);
  expect(draw('2~3 m wide, 5~6 m ~~high~~ long')).toContain('2~3 m wide, 5~6 m <del>high</del>');
});

test('an answer keeps the line breaks within its paragraphs', () => {
  const text = '**Area:** 120 m²\n*Height:\n3 m*  \nFloors: 2\n\n- a\n- b';
  const drawn = renderToStaticMarkup(<MarkdownView content={text} keepsLines />);
  expect(drawn.replaceAll('\n', '')).toContain(
    '<p><strong>Area:</strong> 120 m²<br/><em>Height:<br/>3 m</em><br/>Floors: 2</p><ul dir="auto"><li>a</li><li>b</li></ul>',
  );
});

test('tags for line breaks and raised text are read, comments are left out, and other HTML is shown as text', () => {
  const drawn = draw(
    '<!-- Sizes -->\n| Room |\n|---|\n| Hall<br>12 m<sup>2</sup> |\n\nH<SUB>2</SUB>O<!-- or\nice --><br/>\n<b>x</b> </sup> <sub>',
  );
  expect(drawn).toContain('<td>Hall<br/>\n12 m<sup>2</sup></td>');
  expect(drawn).toContain('<p>H<sub>2</sub>O<br/>\n&lt;b&gt;x&lt;/b&gt; &lt;/sup&gt; &lt;sub&gt;</p>');
  expect(draw('<!-- a --> Doors <!-- b -->')).toContain('Doors');
  expect(draw('<details>\nMore')).toContain('<p>&lt;details&gt;\nMore</p>');
});
